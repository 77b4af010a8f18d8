import { randomUUID } from 'node:crypto';
import { roundToCent, toNumber } from '../../src/kit/cents';
import { parseList } from '../../src/kit/reads/recordValues';
import { lignesConsigne } from '../../src/orders/deposits';
import { type DocumentLine, effectiveUnits } from '../../src/orders/orderRecord';
import type { Bottle, Crate, Product } from '../../src/products/productRecord';
import type { Office, User } from '../area';
import { refuse } from '../refusal';
import { checkRight, holdsRight } from '../rights';
import type { Row } from '../table';
import type { Warehouse } from './company';
import { creditBook } from './credit';
import type { DeliveryNote } from './deliveryNotes';
import type { Order } from './orders';
import { type StockLine, stockAt, stockBook } from './stock';

interface Conversion {
  orderId: string;
  idempotencyKey: string;
  /** Only asks whether the key has made a note. */
  verifierCle?: boolean;
  /** Goods, then deposits. */
  lines?: readonly DocumentLine[];
  /** Where each line of goods leaves from. */
  lineWarehouseMap?: Readonly<Record<string, string>>;
  deliveryFee?: number;
}

/** Turns a customer's order into a delivery note: the goods leave their warehouses. */
export function deliveries(office: Office) {
  const { collection, call, stamp } = office;
  const orders = collection<Order>('orders');
  const notes = collection<DeliveryNote>('delivery_notes');
  const warehouses = collection<Warehouse>('warehouses');
  const products = collection<Product & Row>('products');
  const credit = creditBook(office);
  const moveStock = stockBook(office);
  /** The note that each key has made. They are never forgotten. */
  const madeBy = new Map<string, string>();
  const controls = {
    /** Off: a server computer that knows a conversion by its key alone. */
    checksStatus: true,
  };

  const rowsById = <T extends Row>(name: string) =>
    new Map(
      collection<T>(name)
        .rows({ includeDeleted: true })
        .map((row) => [row.id, row]),
    );

  const checkTariffs = (order: Order, lines: readonly DocumentLine[], user: User) => {
    const ordered = parseList<DocumentLine>(order.lines);
    const isNew = ({ id, linePricingCategoryId: tariff }: DocumentLine) =>
      tariff && tariff !== ordered.find((line) => line.id === id)?.linePricingCategoryId;
    if (!lines.some(isNew) || holdsRight(user, 'deliveries:line_pricing_category')) return;
    const error = 'Le tarif choisi pour une ligne n’est pas permis : rien n’a été enregistré.';
    refuse(403, error, { code: 'TARIF_LIGNE_REFUSE', motif: 'droit' });
  };

  const checkCeilings = (clientId: string, goods: number, packaging: number) => {
    const question = { clientId, orderMerchandiseAmount: goods, orderPackagingAmount: packaging };
    const answer = credit.ceilings(question);
    const code = 'PLAFOND_CLIENT_DEPASSE';
    const plafonds = {
      nu: { encours: answer.merchandiseOutstanding, plafond: answer.merchandiseCeiling },
      emballage: { encours: answer.packagingOutstanding, plafond: answer.packagingCeiling },
    };
    if (answer.merchandiseExceeded)
      refuse(409, 'Plafond marchandise du client dépassé : rien n’a été enregistré.', { code, plafonds });
    if (answer.packagingExceeded)
      refuse(409, 'Plafond emballage du client dépassé : rien n’a été enregistré.', { code, plafonds });
    if (answer.bordereauLimitExceeded)
      refuse(409, 'Limite de bordereaux du client atteinte : rien n’a été enregistré.', { code, plafonds });
  };

  const checkStock = (lines: readonly DocumentLine[]) => {
    const needs = new Map<string, { warehouseId: string; productId: string; units: number }>();
    for (const { warehouseId, productId, ...line } of lines) {
      if (!warehouseId || !productId) continue;
      const key = `${warehouseId} ${productId}`;
      const units = (needs.get(key)?.units ?? 0) + effectiveUnits(line);
      needs.set(key, { warehouseId, productId, units });
    }
    for (const { warehouseId, productId, units } of needs.values()) {
      const held = stockAt(office, warehouseId, 'product', productId);
      if (held >= units) continue;
      const [place, name] = [warehouses.get(warehouseId)?.name, products.get(productId)?.name];
      refuse(409, `Stock entrepôt « ${place} » insuffisant pour ${name} : ${units} demandé(s), ${held} disponible(s).`);
    }
  };

  /** The deposits on the goods that a phone did not know of: its line held a shortened copy of the product. */
  const missingDeposits = (goods: readonly DocumentLine[], deposits: readonly DocumentLine[]) => {
    const whole = goods.map((line) => ({ ...line, product: products.get(line.productId ?? '') ?? line.product }));
    const isSent = ({ bottleId, crateId }: DocumentLine) =>
      deposits.some((line) => (bottleId ? line.bottleId === bottleId : line.crateId === crateId));
    const due = lignesConsigne(whole, rowsById<Bottle & Row>('bottles'), rowsById<Crate & Row>('crates'), randomUUID);
    return due.filter((line) => !isSent(line));
  };

  /** Goods leave their own warehouse, and crates that of the first goods sold in them. Bottles leave with the goods. */
  const takeOut = (
    goods: readonly DocumentLine[],
    deposits: readonly DocumentLine[],
    { id }: DeliveryNote,
    user: User,
  ) => {
    const by = { documentType: 'delivery_note', documentId: id, userName: user.fullName };
    const soldIn = (crateId: string) =>
      goods.find(({ productId }) => products.get(productId ?? '')?.saleCrateId === crateId)?.warehouseId;
    for (const line of goods) moveStock([line as StockLine], line.warehouseId ?? '', -1, by);
    for (const line of deposits) {
      if (line.crateId) moveStock([line as StockLine], soldIn(line.crateId) ?? '', -1, by);
    }
  };

  const nextNumber = () => {
    const last = Math.max(...notes.rows({ includeDeleted: true }).map(({ number }) => toNumber(number.slice(2))));
    return `BL${String(last + 1).padStart(6, '0')}`;
  };

  call<Conversion>('POST /_operations/delivery-convert', ({ body, user }) => {
    const { orderId, idempotencyKey: key, verifierCle, lines = [], lineWarehouseMap = {} } = body;
    const known = notes.get(madeBy.get(key) ?? '');
    if (known) return { dejaCree: true, deliveryNoteId: known.id, deliveryNoteNumber: known.number };
    if (verifierCle) return { dejaCree: false };

    checkRight(user, 'deliveries:convert_to_bl');
    const order = orders.find(orderId, 'Bon de commande introuvable.');
    if (controls.checksStatus && (order.status !== 'pending' || order.deletedAt)) {
      const error = 'Ce bon de commande est déjà transformé : aucun second BL n’a été créé.';
      refuse(409, error, { code: 'COMMANDE_DEJA_TRANSFORMEE' });
    }
    if (!lines.every(({ quantity }) => typeof quantity === 'number' && quantity > 0)) {
      const error = 'Une ligne a une quantité de 0 ou illisible : rien n’a été enregistré.';
      refuse(409, error, { code: 'QUANTITE_INVALIDE' });
    }
    checkTariffs(order, lines, user);

    const goods = lines
      .filter(({ type }) => type !== 'packaging')
      .map((line) => {
        const productId = line.productId ?? line.product?.id;
        return { ...line, productId, warehouseId: lineWarehouseMap[line.id ?? ''] ?? order.warehouseId };
      });
    const sent = lines.filter(({ type }) => type === 'packaging');
    const added = missingDeposits(goods, sent);
    const deposits = [...sent, ...added];
    const deliveryFee = toNumber(body.deliveryFee);
    const subtotal = sum(goods, ({ totalPrice }) => totalPrice);
    const vatAmount = sum(goods, ({ totalPrice, vatRate }) => (totalPrice * toNumber(vatRate)) / 100);
    const packagingDeposit = sum(deposits, ({ totalPrice }) => totalPrice);
    checkCeilings(order.clientId, roundToCent(subtotal + deliveryFee), packagingDeposit);
    checkStock(goods);

    const now = stamp();
    const { clientId, clientName, warehouseId } = order;
    const note = notes.insert({
      id: `DN-${randomUUID()}`,
      number: nextNumber(),
      status: 'pending',
      orderId,
      invoiceId: null,
      clientId,
      clientName,
      warehouseId,
      date: now,
      createdAt: now,
      updatedAt: now,
      subtotal,
      vatAmount,
      packagingDeposit,
      deliveryFee,
      discount: 0,
      returnsTotal: 0,
      totalAmount: roundToCent(subtotal + vatAmount + packagingDeposit + deliveryFee),
      lines: [...goods, ...deposits],
      returns: [],
    });
    takeOut(goods, deposits, note, user);
    const [total, netTotal] = [order.total, order.netTotal].map((sum) =>
      roundToCent(sum - order.deliveryFee + deliveryFee),
    );
    orders.update(orderId, { status: 'delivered', deliveryFee, total, netTotal, updatedAt: now });
    madeBy.set(key, note.id);
    return { deliveryNoteId: note.id, deliveryNoteNumber: note.number, packagingInjectedCount: added.length };
  });

  return controls;
}

const sum = (lines: readonly DocumentLine[], amount: (line: DocumentLine) => number): number =>
  roundToCent(lines.reduce((total, line) => total + amount(line), 0));
