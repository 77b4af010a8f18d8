/** Sale packages as orders use them. The quantities beside them are stepped and checked by `quantity` of the kit. */
import { toNumber } from '../kit/cents';
import { listOf } from '../kit/reads/reads';
import { isTrue } from '../kit/reads/recordValues';
import type { PackageChoice } from '../products/article-search/PackageChips';
import type { ProductPackaging } from '../products/productRecord';
import { colisDefautEnVente, estPlusVendu } from '../products/sale-packages/salePackageStates';

/** By product id. A product without packages has no entry. */
export type ColisByProduct = ReadonlyMap<string, readonly ProductPackaging[]>;

type Packagings = readonly ProductPackaging[] | undefined;

/** Reads the packages of all products, each product's in their order. */
export async function chargerColisDeVente(request: (path: string) => Promise<unknown>): Promise<ColisByProduct> {
  const byProduct = new Map<string, ProductPackaging[]>();
  for (const row of listOf<ProductPackaging>(await request('/product_packagings'))) {
    if (!row.id || !row.productId || row.deletedAt) continue;
    // Without a readable size and price nobody can tell how much of the product leaves, nor for how much.
    const unitsPerPackage = toNumber(row.unitsPerPackage ?? 1);
    if (unitsPerPackage < 1 || !(Number(row.salePrice ?? 0) >= 0)) continue;
    const packaging = { ...row, unitsPerPackage };
    const others = byProduct.get(row.productId);
    if (others) others.push(packaging);
    else byProduct.set(row.productId, [packaging]);
  }
  for (const packagings of byProduct.values()) packagings.sort((a, b) => (a.sortOrder ?? 0) - (b.sortOrder ?? 0));
  return byProduct;
}

const COLIS_LIFE_MS = 300_000;

/** Whether the packages have to be read again. */
export const colisPerime = (readAt: number | null | undefined, now: number): boolean =>
  readAt == null || now - readAt > COLIS_LIFE_MS;

export const colisParDefaut = (packagings: Packagings): ProductPackaging | null => colisDefautEnVente(packagings);

/** What a line may be sold in. The packages to keep are offered even when they are no longer sold. */
export function colisSelectionnables(
  packagings: Packagings,
  ...keptIds: (string | null | undefined)[]
): ProductPackaging[] {
  const kept = new Set(keptIds.filter(Boolean).map(String));
  return (packagings ?? []).filter(
    (packaging) => !packaging.deletedAt && (!estPlusVendu(packaging) || kept.has(String(packaging.id))),
  );
}

export const trouverColis = (packagings: Packagings, id: string | null | undefined): ProductPackaging | null =>
  (id && packagings?.find((packaging) => String(packaging.id) === String(id) && !packaging.deletedAt)) || null;

const estColisParDefaut = ({ isDefaultSale }: Pick<ProductPackaging, 'isDefaultSale'>): boolean =>
  isTrue(isDefaultSale);

/** A package as it is offered. */
export const packageChoice = (packaging: ProductPackaging): PackageChoice => ({
  id: packaging.id,
  label: packaging.label,
  unitsPerPackage: packaging.unitsPerPackage,
  hasStar: estColisParDefaut(packaging),
  note: estPlusVendu(packaging) ? 'Plus vendu' : undefined,
});

export const unitesEffectives = (
  quantity: number,
  packaging: Pick<ProductPackaging, 'unitsPerPackage'> | null | undefined,
): number => (packaging ? quantity * packaging.unitsPerPackage : quantity);

// ---------- Texts ----------

export const msgColisIllisibles = (reason: string): string =>
  `La liste des colis de vente n'a pas pu être lue (${reason}) : impossible de choisir le colis, rien ne peut être ajouté tant qu'elle n'est pas lue. Vérifiez la connexion puis appuyez sur « Réessayer ».`;

export const msgColisRelectureImpossible = (reason: string): string =>
  `Colis de vente : relecture impossible (${reason}). La liste lue plus tôt reste utilisée.`;

export const msgConditionnementSupprime = (lines: number): string =>
  lines > 1
    ? `Conditionnement supprimé sur ${lines} lignes : leur prix est gardé. Ouvrez chaque ligne pour en choisir un autre.`
    : 'Conditionnement supprimé sur 1 ligne : son prix est gardé. Ouvrez la ligne pour en choisir un autre.';

export const MSG_CONDITIONNEMENT_INDISPONIBLE = 'Ce conditionnement n’est plus disponible. Choisissez-en un autre.';

export const msgArticlesAjoutes = (articles: number): string =>
  articles > 1 ? `✓ ${articles} articles ajoutés` : `✓ ${articles} article ajouté`;
