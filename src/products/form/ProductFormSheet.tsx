import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { NewEntry } from '../../journal/storeOnce';
import { useRecordForm } from '../../journal/useRecordForm';
import { TabBar } from '../../kit/lists/TabBar';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { type Read, useRead } from '../../kit/reads/useRead';
import { editTitle, FormSheet } from '../../kit/sheets/FormSheet';
import { afficherErreurImpression } from '../../kit/toast';
import { useLatest } from '../../kit/useLatest';
import type { Supplier } from '../../purchasing/supplierRecord';
import type { Bottle, Crate, Product, ProductPackaging, ProductSupplier } from '../productRecord';
import { readList } from '../readList';
import { SalePackagingsSection } from '../sale-packages/SalePackagingsSection';
import { ProductSuppliersSection } from '../suppliers/ProductSuppliersSection';
import { useProductFamilies } from '../useProductFamilies';
import { WarehouseThresholdsSection } from '../warehouses/WarehouseThresholdsSection';
import { CategoryPricesSection } from './CategoryPricesSection';
import { GeneralFields, type ProductChoices } from './GeneralFields';
import { openPrices } from './priceWriter';
import { checkProduct, productEntries } from './productEntries';
import { useProductPackagings, useProductSuppliers } from './productLists';
import type { RecordFormProps } from './ReturnableFormSheet';
import { checkNameIsFree, msgPurchaseNotOpened, openPurchase, openPurchaseInDoubt, saveProduct } from './saveProduct';

/** What the sections know of the form around them. */
interface CurrentProduct {
  id: string;
  salePrice: number;
  packagings: Read<ProductPackaging[]>;
  links: Read<ProductSupplier[]>;
}

/** Their records are stored at once, each by itself: they need a product that exists. */
const SECTIONS = {
  packaging: {
    label: 'Colisage',
    show: ({ id, packagings, salePrice }) => (
      <>
        <SalePackagingsSection productId={id} packagings={packagings} />
        <CategoryPricesSection productId={id} packagings={packagings} baseSalePrice={salePrice} />
      </>
    ),
  },
  suppliers: {
    label: 'Fournisseurs',
    show: ({ id, links }) => <ProductSuppliersSection productId={id} links={links} />,
  },
  storage: { label: 'Stockage', show: ({ id }) => <WarehouseThresholdsSection productId={id} /> },
} satisfies Record<string, { label: string; show: (product: CurrentProduct) => ReactNode }>;

type Section = keyof typeof SECTIONS;
type Tab = 'general' | Section;

/** Creates a product, or corrects one, with all that belongs to it. */
export function ProductFormSheet({ record: product, reading, ...sheet }: RecordFormProps<Product>) {
  const { data: choices } = useRead({ of: 'choices', read: readProductChoices });
  const families = useProductFamilies();

  // A new product stays in the form, so that its packages and prices can follow.
  const [createdId, setCreatedId] = useState<string>();
  const id = createdId ?? product?.id;
  const packagings = useProductPackagings(id);
  const links = useProductSuppliers(id);
  const { tab, setTab, body, onTouch } = useTab(packagings.data?.length);
  useEffect(openPrices, []);

  const entry = useRef<NewEntry>({});
  const form = useRecordForm({
    ...sheet,
    opening: productEntries(product),
    check: checkProduct,
    checkStored: ({ name }) => checkNameIsFree(name, product?.id ?? entry.current.id),
    async save(entries, goOn) {
      const saved = await saveProduct(entries, product, entry.current);
      if (product) return saved;
      goOn();
      // An earlier press has opened the purchase, and that may have been changed since.
      const reason =
        saved.id === createdId
          ? undefined
          : await openPurchase(saved.id, goOn).then(() => undefined, texteErreurLecture);
      goOn();
      sheet.onSaved(saved);
      // The next "Créer" makes another product, unless this one was corrected meanwhile.
      if (latestTyped.current === form.typed) entry.current = {};
      setCreatedId(saved.id);
      setTab('packaging');
      if (reason) throw new Error(msgPurchaseNotOpened(reason));
      return false;
    },
    onDoubt() {
      const { id: sentId } = entry.current;
      if (sentId && sentId !== createdId) {
        void openPurchaseInDoubt(sentId).then((text) => text && afficherErreurImpression(text));
      }
      sheet.onDoubt();
    },
    failure: "Erreur lors de l'enregistrement",
  });
  const latestTyped = useLatest(form.typed);

  const badges: Partial<Record<Section, number>> = {
    packaging: packagings.data?.length,
    suppliers: links.data?.length,
  };
  return (
    <FormSheet
      title={product ? editTitle(product.name) : 'Nouveau produit'}
      initialHeightPct={92}
      scrollRef={body}
      form={form}
      action={product ? 'Enregistrer' : 'Créer'}
      reading={reading || !choices}
      header={
        <TabBar<Tab>
          label="Produit"
          options={[
            { value: 'general', label: 'Général' },
            ...Object.entries(SECTIONS).map(([section, { label }]) => ({
              value: section as Section,
              label,
              badge: badges[section as Section] || undefined,
              closedBy: id ? undefined : "Enregistre d'abord le produit",
            })),
          ]}
          value={tab}
          onChange={setTab}
        />
      }
    >
      <div className="product-form" onPointerDownCapture={onTouch}>
        {tab === 'general' || !id ? (
          <GeneralFields form={form} choices={choices ?? NO_CHOICES} families={families} isNew={!product} />
        ) : (
          SECTIONS[tab].show({ id, packagings, links, salePrice: Number(form.entries.salePrice) })
        )}
      </div>
    </FormSheet>
  );
}

/** The open tab. A product with packages opens on them, unless the user has begun elsewhere before they were read. */
function useTab(packagingCount: number | undefined) {
  const [tab, setTab] = useState<Tab>('general');
  const isTouched = useRef(false);
  const opensOnPackagings = packagingCount !== undefined && packagingCount > 0;
  useEffect(() => {
    if (opensOnPackagings && !isTouched.current) setTab('packaging');
  }, [opensOnPackagings]);

  const body = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new tab starts at its top
  useLayoutEffect(() => {
    if (body.current) body.current.scrollTop = 0;
  }, [tab]);

  const onTouch = () => {
    isTouched.current = true;
  };
  return {
    tab,
    body,
    onTouch,
    setTab(next: Tab) {
      onTouch();
      setTab(next);
    },
  };
}

const NO_CHOICES: ProductChoices = { crates: [], bottles: [], suppliers: [] };

/** Never fails: of what cannot be read there is nothing to choose. */
async function readProductChoices(): Promise<ProductChoices> {
  const readOrNone = <Row extends object>(path: string) => readList<Row>(path).catch((): Row[] => []);
  const [crates, bottles, suppliers] = await Promise.all([
    readOrNone<Crate>('/crates'),
    readOrNone<Bottle>('/bottles'),
    readOrNone<Supplier>('/suppliers'),
  ]);
  return { crates, bottles, suppliers };
}
