/** Takes a package of a product off sale, brings it back, or removes it. Documents that use it stay readable. */

import { timeNow } from '../../journal/saveRecord';
import { confirmerSuppression } from '../../kit/controleSuppression';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { recordPath } from '../../kit/reads/reads';
import { isTrue } from '../../kit/reads/recordValues';
import type { Confirm } from '../../kit/sheets/ConfirmProvider';
import { apiRequest } from '../../link/apiRequest';
import { ErreurApi, isMissing } from '../../link/errors';
import { nouvelIdPrefixe } from '../../link/keys';
import type { ProductPackaging } from '../productRecord';
import { controlerConditionnement } from '../productReferences';
import { type PackagingState, texteUsages, withState } from './packagingRules';
import { COLIS_CITE, estPlusVendu, lireUsagesColis, type UsagesColis } from './salePackageStates';

type StateAction = 'stop-selling' | 'resume-selling' | 'archive';

/** Waiting for the user, for the check, or for the write. */
export type Phase = 'attente' | 'verification' | 'ecriture';

/** What takes the place of a default package: another one, or null for the single unit. */
export interface Replacement {
  newDefaultId: string | null;
}

/** How an action talks with the user. */
export interface ActionDialogs {
  confirm: Confirm;
  /** Nothing when the user gives up. */
  chooseReplacement: (
    packaging: ProductPackaging,
    action: 'stop-selling' | 'archive',
  ) => Promise<Replacement | undefined>;
  setPhase: (phase: Phase) => void;
}

type Rows = ProductPackaging[];
/** How the list changes by what was done; nothing when nothing was. */
type Change = ((rows: Rows) => Rows) | undefined;

export async function switchSale(packaging: ProductPackaging, dialogs: ActionDialogs): Promise<Change> {
  if (estPlusVendu(packaging)) return changeState(packaging, dialogs, 'resume-selling');
  if (!isTrue(packaging.isDefaultSale)) {
    const isSure = await dialogs.confirm({
      title: `Ne plus vendre « ${packaging.label} » ?`,
      message: MSG_NO_LONGER_OFFERED,
      confirmLabel: 'Ne plus vendre',
    });
    if (!isSure) return undefined;
  }
  return stopSelling(packaging, dialogs);
}

/** An older server computer can neither tell who uses a package nor choose another default one. */
export async function removePackaging(
  packaging: ProductPackaging,
  isOldServer: boolean,
  dialogs: ActionDialogs,
): Promise<Change> {
  for (;;) {
    dialogs.setPhase('verification');
    if (isOldServer) return removeDirectly(packaging, dialogs);
    const check = await verifierUsagesColis(packaging.id);
    if (check.cas === 'ancien') return removeDirectly(packaging, dialogs);
    if (check.cas === 'cite') return tellUses(packaging, texteUsages(check.usages), dialogs);
    if (check.cas === 'libre') break;
    const again = await dialogs.confirm({
      title: 'Suppression impossible',
      message: 'Vérification impossible. Rien n’a été supprimé. Vérifiez la connexion, puis réessayez.',
      deniesAll: true,
      detail: check.raison,
      confirmLabel: 'Réessayer',
      cancelLabel: 'Fermer',
    });
    if (!again) return undefined;
  }
  if (isTrue(packaging.isDefaultSale)) return replaceDefault(packaging, dialogs, 'archive');
  const isSure = await dialogs.confirm({
    title: 'Supprimer ce conditionnement ?',
    message: msgUnused(packaging.label),
    confirmLabel: 'Supprimer',
    danger: true,
  });
  return isSure ? changeState(packaging, dialogs, 'archive') : undefined;
}

export const MSG_NO_LONGER_OFFERED =
  'Il n’est plus proposé dans les nouveaux documents. Les documents déjà faits ne changent pas.';

export const msgUnused = (label: string): string => `Supprimer « ${label} » ? Aucun document ne l’utilise.`;

const stopSelling = (packaging: ProductPackaging, dialogs: ActionDialogs): Promise<Change> =>
  isTrue(packaging.isDefaultSale)
    ? replaceDefault(packaging, dialogs, 'stop-selling')
    : changeState(packaging, dialogs, 'stop-selling');

async function replaceDefault(
  packaging: ProductPackaging,
  dialogs: ActionDialogs,
  action: 'stop-selling' | 'archive',
): Promise<Change> {
  const replacement = await dialogs.chooseReplacement(packaging, action);
  return replacement && changeState(packaging, dialogs, action, replacement);
}

async function changeState(
  packaging: ProductPackaging,
  dialogs: ActionDialogs,
  action: StateAction,
  replacement?: Replacement,
): Promise<Change> {
  dialogs.setPhase('ecriture');
  try {
    const state = await changerEtatColis({ id: packaging.id, action, ...replacement });
    return (rows) => withState(rows, state);
  } catch (error) {
    const { code, usages = {} } = error as Partial<ErreurApi>;
    if (code !== COLIS_CITE) throw error;
    return tellUses(packaging, texteUsages(usages), dialogs);
  }
}

/** What documents use is never removed; it can be taken off sale instead. */
async function tellUses(packaging: ProductPackaging, usages: string, dialogs: ActionDialogs): Promise<Change> {
  const title = 'Suppression impossible';
  if (estPlusVendu(packaging)) {
    await dialogs.confirm({
      title,
      message: `« ${packaging.label} » est utilisé dans : ${usages}. Ces documents doivent rester lisibles. Il n’est déjà plus proposé dans les nouveaux documents.`,
      confirmLabel: 'Compris',
      hideCancel: true,
    });
    return undefined;
  }
  const stops = await dialogs.confirm({
    title,
    message: `« ${packaging.label} » est utilisé dans : ${usages}. Ces documents doivent rester lisibles. Vous pouvez ne plus le vendre : il ne sera plus proposé dans les nouveaux documents.`,
    confirmLabel: 'Ne plus vendre ce conditionnement',
    cancelLabel: 'Compris',
  });
  return stops ? stopSelling(packaging, dialogs) : undefined;
}

async function removeDirectly(packaging: ProductPackaging, { confirm, setPhase }: ActionDialogs): Promise<Change> {
  const { id, label, unitsPerPackage } = packaging;
  const isPossible = await confirmerSuppression({
    controler: () => controlerConditionnement(id),
    confirmer: confirm,
    texteLiens: (references) => `Ce conditionnement est lié à : ${references.join(', ')}.`,
  });
  const isSure =
    isPossible &&
    (await confirm({
      title: 'Supprimer ce conditionnement ?',
      message: `${label} (${unitsPerPackage} u.) sera supprimé.`,
      confirmLabel: 'Supprimer',
      danger: true,
    }));
  if (!isSure) return undefined;
  setPhase('ecriture');
  await apiRequest(recordPath('product_packagings', id), { method: 'PATCH', body: { deletedAt: timeNow() } });
  return (rows) => rows.filter((row) => row.id !== id);
}

// ---------- Requests ----------

type UsageCheck =
  | { cas: 'libre' }
  | { cas: 'ancien' }
  | { cas: 'cite'; usages: UsagesColis }
  /** Nobody can tell. */
  | { cas: 'verification'; raison: string };

/** Asks whether documents use a package. Only a clear answer lets it be removed. */
async function verifierUsagesColis(id: string): Promise<UsageCheck> {
  try {
    const body = { entity: 'packaging', id };
    const reading = lireUsagesColis(await apiRequest('/_operations/check-references', { method: 'POST', body }));
    if (reading.etat === 'cite') return { cas: 'cite', usages: reading.usages };
    if (reading.etat === 'libre') return { cas: 'libre' };
    if (reading.etat === 'serveurAncien') return { cas: 'ancien' };
    return { cas: 'verification', raison: 'réponse du serveur illisible' };
  } catch (error) {
    return { cas: 'verification', raison: texteErreurLecture(error) };
  }
}

interface StateChange {
  id: string;
  action: StateAction;
  /** Only for the default package. */
  newDefaultId?: string | null;
}

async function changerEtatColis(change: StateChange): Promise<PackagingState> {
  const answer = await apiRequest<(Partial<PackagingState> & { success?: unknown }) | null>(
    '/_operations/product-packaging-state',
    { method: 'POST', body: { ...change, requestId: nouvelIdPrefixe('PS', 5) } },
  ).catch((error) => {
    if (!isMissing(error)) throw error;
    throw new Error('L’ordinateur serveur doit d’abord être mis à jour en 2.0.49. Rien n’a été modifié.');
  });
  const { success, packaging, defaultId } = answer ?? {};
  if (success !== true || typeof packaging?.id !== 'string') {
    throw new ErreurApi(200, 'Réponse du serveur illisible : vérifiez la fiche, puis recommencez si besoin.', {
      peutEtreEnregistre: true,
    });
  }
  return { packaging, defaultId: typeof defaultId === 'string' && defaultId ? defaultId : null };
}
