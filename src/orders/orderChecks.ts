/** The checks before an order is sent: it must land with the deposits and the fee that its user saw. */
import type { Client, DeliveryZone } from '../client-records/clientRecord';
import { enumerate } from '../kit/enumerate';
import { formatNombre } from '../kit/formats';
import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import type { Bottle, Crate } from '../products/productRecord';
import { fraisLivraison } from './deliveryFee';
import { lignesConsigne } from './deposits';
import { type DocumentLine, depositTotal } from './orderRecord';
import {
  CHEMINS_REFERENCES,
  damagedList,
  type References,
  reasonOfFailure,
  referencesById,
  UNEXPECTED_ANSWER,
} from './references';

/** Why the lists that an order's amounts come from could not be read; absent when they were. `pricing`: the tariffs. */
export type ReferencesIllisibles = Partial<Record<keyof References | 'pricing', string>>;

type Cart = readonly DocumentLine[];

/** Why the order cannot be sent with what was read for it, or null. */
export function controleReferences(
  { bottles, crates, zones, pricing }: ReferencesIllisibles,
  cart: Cart,
  client: Client,
): string | null {
  const isUsed = usedIn(cart);
  const lists = listUnreadable({ bottles: isUsed.bottles && bottles, crates: isUsed.crates && crates });
  if (lists) {
    return `Les emballages consignés n'ont pas pu être calculés (${lists}) : rien n'a été enregistré. Vérifiez la connexion, touchez « Recharger » puis réessayez.`;
  }
  if (zones && paysForDelivery(client)) {
    return `Les frais de livraison n'ont pas pu être calculés (liste des zones de livraison illisible : ${zones}) : rien n'a été enregistré. Vérifiez la connexion, touchez « Recharger » puis réessayez.`;
  }
  if (pricing && client.pricingCategoryId && cart.length > 0) {
    return `Les prix de la catégorie tarifaire du client n'ont pas pu être appliqués (liste des prix par catégorie illisible : ${pricing}) : rien n'a été enregistré. Vérifiez la connexion, touchez « Recharger » puis réessayez.`;
  }
  if (pricing && cart.some(({ linePricingCategoryId }) => linePricingCategoryId)) {
    return `Les prix du tarif choisi pour une ligne n'ont pas pu être appliqués (liste des prix par catégorie illisible : ${pricing}) : rien n'a été enregistré. Vérifiez la connexion, touchez « Recharger » puis réessayez.`;
  }
  return null;
}

/** The customer, and the lists that the cart needs, as they are now. Fails with the sentence to show. */
export async function relireAvantEnregistrement(
  { id }: Pick<Client, 'id'>,
  cart: Cart,
): Promise<{ client: Client } & Partial<References>> {
  const isUsed = usedIn(cart);
  const reasons: Reasons = {};
  const read = async <T>(name: keyof Reasons, path: string, accept: (answer: unknown) => T) => {
    try {
      return accept(await apiRequest<unknown>(path));
    } catch (error) {
      reasons[name] = reasonOfFailure(error);
      return undefined;
    }
  };
  const [client, bottles, crates, zones] = await Promise.all([
    read('client', recordPath('clients', id), acceptClient),
    isUsed.bottles ? read('bottles', CHEMINS_REFERENCES.bottles, referencesById<Bottle>) : undefined,
    isUsed.crates ? read('crates', CHEMINS_REFERENCES.crates, referencesById<Crate>) : undefined,
    read('zones', CHEMINS_REFERENCES.zones, referencesById<DeliveryZone>),
  ]);
  const damaged = damagedList(cart, client, { bottles, crates, zones });
  if (damaged) reasons[damaged] = UNEXPECTED_ANSWER;
  if (!client || !paysForDelivery(client)) reasons.zones = undefined;
  const unreadable = listUnreadable(reasons);
  if (!client || unreadable) {
    throw new Error(
      `La consigne et les frais de livraison n'ont pas pu être vérifiés au moment d'enregistrer (${unreadable}) : rien n'a été enregistré. Vérifiez la connexion puis réessayez.`,
    );
  }
  // A list that was not read has no field at all: laid over the lists of the sheet, it leaves theirs in place.
  return { client, ...(bottles && { bottles }), ...(crates && { crates }), ...(zones && { zones }) };
}

function acceptClient(answer: unknown): Client {
  const client = answer as Client | null;
  if (typeof client !== 'object' || !client?.id) throw new Error(UNEXPECTED_ANSWER);
  return client;
}

/** Works the deposits and the fee out anew, and says what differs from those on the sheet. */
export function recalculerConsigneEtFrais(
  entry: References & {
    client: Client;
    cart: Cart;
    /** As the sheet shows them. */
    packagingLines: Cart;
    deliveryFee: number;
    newLineId?: () => string;
  },
): { packagingLines: DocumentLine[]; deliveryFee: number; message: string | null } {
  const { client, cart, bottles, crates, zones, newLineId } = entry;
  const packagingLines = lignesConsigne(cart, bottles, crates, newLineId);
  const deliveryFee = fraisLivraison(client, zones, cart, crates)?.fee ?? 0;
  const sameDeposits = signature(packagingLines) === signature(entry.packagingLines);
  const sameFee = deliveryFee === entry.deliveryFee;

  const deposit = amount(depositTotal(packagingLines));
  const shownDeposit = amount(depositTotal(entry.packagingLines));
  const detail = packagingLines.map(describe).join(' ; ') || 'aucun emballage consigné';
  const fee = amount(deliveryFee);
  const shownFee = amount(entry.deliveryFee);
  let message: string | null = null;
  if (!sameDeposits && !sameFee) {
    message = `La consigne a changé depuis l'affichage (${deposit} au lieu de ${shownDeposit} : prix d'une bouteille ou d'un casier modifié entre-temps — consigne recalculée : ${detail}) ; les frais de livraison ont changé depuis l'affichage (${fee} au lieu de ${shownFee} : zone ou mode de livraison du client modifié entre-temps) : rien n'a été enregistré. Les montants affichés viennent d'être recalculés : vérifiez-les, puis enregistrez à nouveau.`;
  } else if (!sameDeposits) {
    message = `La consigne a changé depuis l'affichage (${deposit} au lieu de ${shownDeposit} : prix d'une bouteille ou d'un casier modifié entre-temps — consigne recalculée : ${detail}) : rien n'a été enregistré. Les montants affichés viennent d'être recalculés : vérifiez-les, puis enregistrez à nouveau.`;
  } else if (!sameFee) {
    message = `Les frais de livraison ont changé depuis l'affichage (${fee} au lieu de ${shownFee} : zone ou mode de livraison du client modifié entre-temps) : rien n'a été enregistré. Les montants affichés viennent d'être recalculés : vérifiez-les, puis enregistrez à nouveau.`;
  }
  return { packagingLines, deliveryFee, message };
}

const signature = (lines: Cart): string =>
  lines
    .map(({ bottleId, crateId, quantity, unitPrice, totalPrice }) =>
      [bottleId ? `b:${bottleId}` : `c:${crateId}`, quantity, unitPrice, totalPrice].join('|'),
    )
    .join('\n');

function describe({ bottle, bottleId, crate, crateId, quantity, unitPrice }: DocumentLine): string {
  const price = amount(unitPrice);
  return bottleId
    ? `${bottle?.designation || bottleId} (bouteille) ${quantity} × ${price}`
    : `${crate?.designation || crateId} (casier) ${quantity} × ${price}`;
}

const amount = (value: number): string => formatNombre(value, 2);

const usedIn = (cart: Cart) => ({
  bottles: cart.some(({ product }) => product?.bottleId),
  crates: cart.some(({ product }) => product?.saleCrateId),
});

/** The customer pays for deliveries, so his zone has to be known. */
const paysForDelivery = ({ deliveryFeeMode, deliveryZoneId }: Client): boolean =>
  (deliveryFeeMode || 'none') !== 'none' && Boolean(deliveryZoneId);

// ---------- Unreadable lists in words: the translation knows sentences with holes, but no lists ----------

type Reasons = Partial<Record<'client' | keyof References, string | false>>;

/** Each reason stands in a sentence with those before it. */
function listUnreadable({ client, bottles, crates, zones }: Reasons): string {
  let list = client ? `fiche du client illisible : ${client}` : '';
  if (bottles) {
    list = list
      ? `${list} ; liste des bouteilles illisible : ${bottles}`
      : `liste des bouteilles illisible : ${bottles}`;
  }
  if (crates) {
    list = list ? `${list} ; liste des casiers illisible : ${crates}` : `liste des casiers illisible : ${crates}`;
  }
  if (zones) {
    list = list
      ? `${list} ; liste des zones de livraison illisible : ${zones}`
      : `liste des zones de livraison illisible : ${zones}`;
  }
  return list;
}

/** What the sheet says as long as a list is missing, or null. */
export function avisReferencesIllisibles({ bottles, crates, zones, pricing }: ReferencesIllisibles): string | null {
  const lists = enumerate([
    bottles && { alone: 'Bouteilles' },
    crates && { alone: 'Casiers', next: (list) => `${list}, casiers`, last: (list) => `${list} et casiers` },
    zones && {
      alone: 'Zones de livraison',
      next: (list) => `${list}, zones de livraison`,
      last: (list) => `${list} et zones de livraison`,
    },
    pricing && { alone: 'Prix par catégorie tarifaire', last: (list) => `${list} et prix par catégorie tarifaire` },
  ]);
  if (!lists) return null;
  const missing = enumerate([
    (bottles || crates) && { alone: 'la consigne des emballages' },
    zones && {
      alone: 'les frais de livraison',
      next: (list) => `${list}, les frais de livraison`,
      last: (list) => `${list} et les frais de livraison`,
    },
    pricing && {
      alone: 'les prix des clients à catégorie tarifaire',
      last: (list) => `${list} et les prix des clients à catégorie tarifaire`,
    },
  ]);
  return `${lists} illisibles : impossible de calculer ${missing}. Un bon de commande qui en a besoin sera refusé (rien d'enregistré) — touchez « Recharger ».`;
}
