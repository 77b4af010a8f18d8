import { formatAriaryCentimes as money } from '../kit/formats';
import { getWarehouseId, type MobileUser } from '../link/session';
import { offlinePaymentsOfUser } from './receiptChanges';
import {
  bilanClassement,
  bilanPetitsRestes,
  type LigneBilan,
  resumePetitsRestes,
  sortCountedRemainders,
} from './remainderReports';
import { classerRestesComptes, solderPetitsRestes, verifierPetitsRestesAuServeur } from './settleRemainders';
import {
  petitsRestesEligibles,
  planPetitsRestes,
  raisonBlocagePetitsRestes,
  remainderOf,
  restesComptesAClasser,
  type SmallRemainderContext,
  totalOf,
} from './smallRemainders';

/** What the user is asked before his small remainders are settled. */
export interface SettlingPlan {
  lignes: string[];
  confirmLabel: string;
  /** Gives the reports. */
  settle: () => Promise<LigneBilan[]>;
}

const MSG_NOTHING_TO_SETTLE = 'Aucun petit reste ne peut être soldé : rien n’a été envoyé.';

/** Works out what becomes of the user's small remainders, or why nothing does, in sentences. */
export async function planSettling(user: MobileUser, context: SmallRemainderContext): Promise<SettlingPlan | string[]> {
  const blocked = raisonBlocagePetitsRestes(context);
  if (blocked || !context.caisses) return [blocked ?? MSG_NOTHING_TO_SETTLE];
  const receipts = () => offlinePaymentsOfUser(user.id);
  const canClassify = context.classement;
  const wanted = planPetitsRestes(petitsRestesEligibles(receipts()), context.caisses, user, getWarehouseId());
  const checked = await verifierPetitsRestesAuServeur(wanted, canClassify === true);
  if (!checked) {
    return [
      'Les clôtures des caisses n’ont pas pu être relues au serveur : rien n’a été envoyé. Réessayez avec une connexion stable.',
    ];
  }

  const { plan } = checked;
  const counted = sortCountedRemainders(restesComptesAClasser(receipts()), canClassify);
  const { aClasser } = counted;
  if (plan.lignes.length === 0 && aClasser.length === 0) {
    return [MSG_NOTHING_TO_SETTLE, ...counted.lignes, ...plan.exclus];
  }
  const settles = plan.lignes.length > 0;
  return {
    lignes: settles ? [...resumePetitsRestes(plan), ...counted.lignes] : [...counted.lignes, ...plan.exclus],
    confirmLabel: settles ? `Solder ${money(plan.total)}` : `Classer ${money(totalOf(aClasser.map(remainderOf)))}`,
    async settle() {
      const settled = await solderPetitsRestes(plan, user.id);
      return [...bilanPetitsRestes(settled), ...bilanClassement(await classerRestesComptes(aClasser))];
    },
  };
}
