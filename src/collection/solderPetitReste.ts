import { NothingSent } from '../journal/record';
import { erreurPeutEtreEnregistree } from '../journal/sendRequest';
import { sameAmount } from '../kit/cents';
import { formatAriaryCentimes as money, roundTo } from '../kit/formats';
import { vibrate } from '../kit/gestures';
import { type CompanySettings, readCompany, readHealth, readSoon, type ServerHealth } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { messageErreurChargement } from '../link/errors';
import { noteRecorded } from '../slips/recordedSinceRead';
import { MSG_LECTURE_REGLAGE, seuilArrondi } from '../slips/restesArrondi';
import { roundingTerms } from '../slips/roundingTerms';
import { type RoundedBreakdown, SEUIL_PETIT_SOLDE, type SettlementSlip } from '../slips/slipRecord';
import type { SlipFlow } from './slipFlow';

export interface RemainderNotice {
  ton: 'succes' | 'info';
  texte: string;
}

/**
 * Settles the last few Ariary of a slip as a rounding loss, without a payment. Gives what the page has to say; nothing
 * when the user changed his mind.
 */
export async function solderPetitReste(
  slip: SettlementSlip,
  balance: RoundedBreakdown,
  { confirm, setBusy, refresh, can, lostAnswers }: SlipFlow,
): Promise<RemainderNotice | undefined> {
  const number = slip.number || slip.id;
  const { totalBalance: total } = balance;
  const sayFailure = (error: unknown): RemainderNotice => ({
    ton: 'info',
    texte: messageErreurChargement(lostAnswers.worded(error)),
  });

  setBusy(MSG_LECTURE_REGLAGE);
  // The page is covered meanwhile: a silent link must not hold its user up for minutes.
  const [company, health] = await Promise.all([readSoon(readCompany), readSoon(readHealth)]);
  setBusy();
  const refusal = remainderRefusal(balance, { company, health, mayPay: can('settlements:payment') });
  if (refusal) return sayFailure(company && health ? new Error(refusal) : new NothingSent(refusal));

  const confirmed = await confirm({
    title: 'Solder le petit reste ?',
    message: msgSolderPetitReste(number, total, {
      produit: balance.productBalance,
      emballage: balance.packagingBalance,
    }),
    detail: 'Sans paiement et sans mouvement de caisse : l’écart est un ajustement d’arrondi, tracé au journal.',
    confirmLabel: `Solder ${money(total)}`,
    cancelLabel: 'Annuler',
  });
  if (!confirmed) return undefined;

  setBusy('Enregistrement…');
  try {
    const answer = await apiRequest<{ idempotent?: unknown } | null>('/_operations/settlement-rounding-adjust', {
      method: 'POST',
      body: { slipId: slip.id, soldeReste: true, total },
    });
    vibrate(50);
    lostAnswers.settled();
    noteRecorded(slip.id);
    await refresh();
    return {
      ton: 'succes',
      texte:
        answer?.idempotent === true
          ? `Le petit reste du bordereau ${number} était déjà soldé : rien n’a été ajouté.`
          : `Bordereau ${number} : petit reste de ${money(total)} soldé en perte d’arrondi (sans paiement, tracé au journal).`,
    };
  } catch (error) {
    vibrate(80);
    if (erreurPeutEtreEnregistree(error)) {
      // Nobody pays the remainder either, until the slip shows whether it is still due.
      noteRecorded(slip.id);
      void refresh();
    }
    return sayFailure(error);
  } finally {
    setBusy();
  }
}

interface Conditions {
  /** Each is null when it could not be read. */
  company: CompanySettings | null;
  health: ServerHealth | null;
  mayPay: boolean;
}

/** Why the remainder cannot be settled, or undefined when it can. */
export function remainderRefusal(
  { totalBalance, productBalance, packagingBalance }: RoundedBreakdown,
  { company, health, mayPay }: Conditions,
): string | undefined {
  const { reading, setting, settlesOnePart } = roundingTerms(company, health);
  if (reading === 'illisible') {
    return 'Le réglage « Arrondi des règlements » n’a pas pu être lu : le petit reste n’est pas soldé. Réessayez avec une connexion stable.';
  }
  if (!setting.enabled) {
    return 'L’« Arrondi des règlements » n’est pas activé (Paramètres › Préférences) : le petit reste ne peut pas être soldé.';
  }
  if (!mayPay) {
    return 'Solder le petit reste demande l’autorisation « Enregistrer un paiement NU (marchandise) » (Bordereaux).';
  }
  if (settlesOnePart === false) {
    return 'Le poste serveur est d’une version d’avant la 2.0.36, qui ne sait pas solder un petit reste. Mettez d’abord le poste serveur à jour.';
  }
  if (settlesOnePart === null) {
    return 'La version du poste serveur n’a pas pu être lue : le petit reste n’est pas soldé. Réessayez avec une connexion stable.';
  }
  if (roundTo(productBalance) < 0 || roundTo(packagingBalance) < 0) {
    return 'Ce bordereau porte un trop-perçu sur une part (NU ou Emballage) : le petit reste n’est pas soldé tout seul.';
  }
  const threshold = seuilArrondi(setting);
  if (totalBalance < SEUIL_PETIT_SOLDE || totalBalance >= threshold) {
    return `Le reste de ${money(totalBalance)} n’est pas un petit reste : sans paiement, seul un reste de ${money(SEUIL_PETIT_SOLDE)} à moins de ${money(threshold)} se solde.`;
  }
  return undefined;
}

function msgSolderPetitReste(
  number: string,
  total: number,
  { produit, emballage }: { produit: number; emballage: number },
): string {
  if (sameAmount(emballage, 0)) {
    return `Le reste de ${money(total)} du bordereau ${number} sera soldé en perte d’arrondi (NU ${money(produit)}).`;
  }
  if (sameAmount(produit, 0)) {
    return `Le reste de ${money(total)} du bordereau ${number} sera soldé en perte d’arrondi (Emballage ${money(emballage)}).`;
  }
  return `Le reste de ${money(total)} du bordereau ${number} sera soldé en perte d’arrondi (NU ${money(produit)} ; Emballage ${money(emballage)}).`;
}
