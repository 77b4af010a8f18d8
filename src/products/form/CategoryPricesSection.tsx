import { type ReactNode, useId, useSyncExternalStore } from 'react';
import { toNumber } from '../../kit/cents';
import { NumberField } from '../../kit/fields/NumberField';
import { Name, Num } from '../../kit/Num';
import { BandeauReessayer } from '../../kit/reads/BandeauReessayer';
import { type Read, useRead } from '../../kit/reads/useRead';
import type { PackagingCategoryPrice, PricingCategory, ProductCategoryPrice, ProductPackaging } from '../productRecord';
import { readList } from '../readList';
import { ProductFormSection, SectionRead } from './ProductFormSection';
import {
  forgetStoredPrices,
  type Price,
  type PriceOwner,
  priceKey,
  sendOwedPrices,
  storedPrices,
  typedPrices,
  writePrice,
} from './priceWriter';

interface CategoryPricesSectionProps {
  productId: string;
  packagings: Read<ProductPackaging[]>;
  /** Of one unit, for customers whose tariff has no price of its own. */
  baseSalePrice?: number;
  baseUnitLabel?: string;
}

/** What the product and its packages cost the customers of each tariff. Every price is stored as it is typed. */
export function CategoryPricesSection({
  productId,
  packagings,
  baseSalePrice = 0,
  baseUnitLabel = 'Unité',
}: CategoryPricesSectionProps) {
  const prices = useRead({ of: productId, read: () => readPrices(productId) });
  const failure = useSyncExternalStore(typedPrices.subscribe, () => typedPrices.read().failure);
  return (
    <ProductFormSection
      title="Prix par catégorie tarifaire"
      count={prices.data?.categories.length}
      productId={productId}
    >
      <SectionRead read={prices}>
        {({ categories, stored }) => (
          <SectionRead read={packagings}>
            {(rows) =>
              categories.length === 0 ? (
                <p className="is-muted">Aucune catégorie tarifaire configurée.</p>
              ) : (
                <>
                  <p className="field__help">Laisser à 0 pour utiliser le prix par défaut.</p>
                  {failure !== undefined && (
                    <BandeauReessayer
                      titre="Erreur lors de l’enregistrement"
                      erreur={failure}
                      onRetry={sendOwedPrices}
                    />
                  )}
                  {categories.map(({ id: categoryId, name }) => (
                    <section key={categoryId} className="tariff stack" aria-labelledby={`tariff-${categoryId}`}>
                      <h4 id={`tariff-${categoryId}`}>
                        <Name>{name}</Name>
                      </h4>
                      <PriceRow
                        label={`${baseUnitLabel} (base)`}
                        owner={{ categoryId, productId }}
                        stored={stored}
                        ownPrice={baseSalePrice}
                      />
                      {rows.map(({ id: packagingId, label, unitsPerPackage, salePrice }) => (
                        <PriceRow
                          key={packagingId}
                          label={
                            <>
                              <Name>{label}</Name> <Num>({unitsPerPackage})</Num>
                            </>
                          }
                          owner={{ categoryId, packagingId }}
                          stored={stored}
                          ownPrice={toNumber(salePrice)}
                        />
                      ))}
                    </section>
                  ))}
                </>
              )
            }
          </SectionRead>
        )}
      </SectionRead>
    </ProductFormSection>
  );
}

type StoredPrices = ReadonlyMap<string, ProductCategoryPrice | PackagingCategoryPrice>;

interface PriceRowProps {
  label: ReactNode;
  owner: PriceOwner;
  stored: StoredPrices;
  /** What holds without a price for the tariff. */
  ownPrice: number;
}

function PriceRow({ label, owner, stored, ownPrice }: PriceRowProps) {
  const key = priceKey(owner);
  const record = stored.get(key);
  const typed = useSyncExternalStore(typedPrices.subscribe, () => typedPrices.read().typed.get(key));
  const field = (name: keyof Price) => ({
    value: typed?.[name] ?? record?.[name] ?? '',
    onChange: (value: number | '') => writePrice(owner, record?.id, name, value),
  });
  const labelId = useId();
  return (
    <fieldset className="price-row" aria-labelledby={labelId}>
      <p className="price-row__label" id={labelId}>
        {label}
      </p>
      <NumberField
        ariaLabel="Prix de vente"
        unit="Ar"
        allowNegative={false}
        placeholder={String(ownPrice)}
        {...field('salePrice')}
      />
      <NumberField ariaLabel="Remise (%)" decimals={1} placeholder="0%" {...field('discount')} />
    </fieldset>
  );
}

/** Without all of them, a price typed anew would become a second record, and change nothing. */
async function readPrices(productId: string): Promise<{ categories: PricingCategory[]; stored: StoredPrices }> {
  forgetStoredPrices();
  const [categories, ofProducts, ofPackagings] = await Promise.all([
    readList<PricingCategory>('/pricing_categories'),
    readList<ProductCategoryPrice>('/product_category_prices'),
    readList<PackagingCategoryPrice>('/packaging_category_prices'),
  ]);
  const ofProduct = ofProducts.filter((price) => price.productId === productId);
  return { categories, stored: storedPrices([...ofProduct, ...ofPackagings]) };
}
