import type { StockTransfer, StockTransferLine } from '../../src/deliveries/transfers/stockTransfer';
import type { Calendar } from './calendar';
import { PRODUCTS } from './catalogue';

/** Three wait for the goods depot, one for the depot of empties; the others are done with. */
export const sampleStockTransfers = ({ day }: Calendar): StockTransfer[] => [
  transfer('TR1', day(1), { number: 'TR000001', totalAmount: 211_250, totalNU: 131_250 }, [
    { ...GOODS, itemId: 'P1', itemName: 'Limonade Ranomamy', quantity: 10, ...OF_12, totalPrice: 125_000 },
    { ...GOODS, itemType: 'crate', itemId: 'K1', itemName: 'Casier 12', quantity: 10, isAutoPackaging: 1 },
    // Its package has no name.
    { ...GOODS, itemId: 'P2', itemName: 'Cidre Manjavolo', quantity: 5, unitsPerPackage: 24, totalPrice: 6_250 },
    { ...GOODS, itemId: 'P3', itemName: 'Sirop Voasary', quantity: 3, isInfoOnly: true },
  ]),
  transfer('TR2', day(2), { number: 'TR000002' }, [
    { ...GOODS, itemId: 'P3', itemName: 'Sirop Voasary', quantity: 3, isInfoOnly: 1 },
  ]),
  transfer(
    'TR3',
    day(3),
    {
      number: 'TR000003',
      fromWarehouseName: 'Hangar Ivato, ancien magasin central de la route d’Antsirabolo',
      totalAmount: 112_450_000,
      totalNU: 108_000_000,
      notes: 'Deux palettes filmées.\nÀ décharger avant midi, le camion repart.',
    },
    Array.from({ length: 25 }, (_, n) => {
      const { id, name } = PRODUCTS[n % PRODUCTS.length]!;
      return { ...GOODS, itemId: id, itemName: name, quantity: n + 1, ...OF_12, totalPrice: 4_498_000 };
    }),
  ),
  transfer(
    'TR4',
    day(1, 15),
    { number: 'TR000004', docType: 'empty_packaging', toWarehouseId: '5', toWarehouseName: 'Vides Anosizato' },
    [
      { ...GOODS, itemType: 'crate', itemId: 'K1', itemName: 'Casier 12', quantity: 8, totalPrice: 64_000 },
      { ...GOODS, itemType: 'bottle', itemId: 'B1', itemName: 'Bouteille 65 cl', quantity: 96, totalPrice: 67_200 },
    ],
  ),
  transfer('TR5', day(9), { number: 'TR000005', status: 'received' }, []),
  transfer('TR6', day(8), { number: 'TR000006', status: 'cancelled' }, []),
  transfer('TR7', day(7), { number: 'TR000007', deletedAt: day(6) }, []),
];

const GOODS = { itemType: 'product', isAutoPackaging: false, isInfoOnly: false, totalPrice: 0 };
const OF_12 = { packagingLabel: 'Casier de 12', unitsPerPackage: 12 };

const transfer = (
  id: string,
  validatedAt: string,
  fields: Pick<StockTransfer, 'number'> & Partial<StockTransfer>,
  lines: readonly Omit<StockTransferLine, 'id'>[],
): StockTransfer => ({
  id,
  docType: 'merchandise',
  status: 'validated',
  fromWarehouseName: 'PDV Tsarafandry',
  toWarehouseId: '3',
  toWarehouseName: 'Dépôt Ambatofisaka',
  validatedAt,
  validatedByName: 'Fara Rivotsoa',
  totalAmount: 0,
  totalNU: 0,
  notes: null,
  lines: lines.map((line, index) => ({ id: `${id}-${index + 1}`, ...line })),
  ...fields,
});
