import { formatAriary } from '../../kit/formats';
import type { RefusalReason, VerdictFacture } from './invoiceRules';

type Sentences = Partial<Record<RefusalReason, (verdict: VerdictFacture) => string>>;

export const TITLE_REMOVAL = 'Retirer du bordereau';
export const TITLE_MOVE = 'Déplacer la facture vers un autre bordereau';

/** The end of the sentence for a move that failed without a reason. */
export const MSG_MOVE_FAILED = 'Erreur lors du déplacement de la facture';
export const MSG_NO_TARGET = 'Aucun bordereau en cours disponible pour ce fournisseur.';
export const MSG_OTHER_CURRENCY =
  'Les bordereaux en cours dans une autre devise ne sont pas proposés : une facture ne change pas de devise.';

const REMOVAL: Sentences = {
  soldeImport: () => "Retrait impossible : c'est le solde d'import du fournisseur, il reste dans le bordereau.",
  annulee: () =>
    "Retrait impossible : cette facture est annulée, elle reste dans le bordereau avec son avoir d'annulation.",
  derniereFacture: () =>
    "Retrait impossible : c'est la dernière facture du bordereau. Un bordereau garde au moins une facture.",
  baseOrigine: (verdict) =>
    `Retrait impossible : c'est la facture de base de son bordereau d'origine ${baseRef(verdict)} (celle du bon qui l'a créé), fusionné dans cette fiche. Elle reste sur la fiche.`,
  ristourne: () => "Retrait impossible : cette facture est comptée dans une ristourne. Supprimez d'abord la ristourne.",
  avoirRetour: ({ avoirs = [] }) =>
    `Retrait impossible : des articles de cette facture ont été rendus au fournisseur (avoir de retour ${avoirs.join(', ')}) et les autres factures du bordereau ne les couvrent pas. La facture reste avec ce retour.`,
  soldeNegatif: ({ soldeApres }) =>
    `Retrait impossible : sans cette facture, le bordereau passerait à ${formatAriary(soldeApres)}, sous zéro (avoirs et paiements plus grands que les autres factures).`,
  lecture: () =>
    "Retrait pas encore possible : la fiche lit encore ce dont dépend cette facture (bons et bordereaux d'origine). Réessayez dans un instant.",
};

const MOVE: Sentences = {
  soldeImport: () => "Déplacement impossible : c'est le solde d'import du fournisseur, il reste dans son bordereau.",
  annulee: () =>
    "Déplacement impossible : cette facture est annulée, elle reste dans le bordereau avec son avoir d'annulation.",
  derniereFacture: () =>
    "Déplacement impossible : c'est la dernière facture du bordereau. Un bordereau garde au moins une facture.",
  base: () =>
    "Déplacement impossible : c'est la facture de base du bordereau (celle du bon qui l'a créé). Elle ne le quitte pas.",
  baseOrigine: (verdict) =>
    `Déplacement impossible : c'est la facture de base de son bordereau d'origine ${baseRef(verdict)} (celle du bon qui l'a créé), fusionné dans cette fiche. Elle ne le quitte pas.`,
  ristourne: () =>
    "Déplacement impossible : cette facture est comptée dans une ristourne. Supprimez d'abord la ristourne.",
  avoirRetour: ({ avoirs = [] }) =>
    `Déplacement impossible : des articles de cette facture ont été rendus au fournisseur (avoir de retour ${avoirs.join(', ')}) et les autres factures du bordereau ne les couvrent pas. La facture reste avec ce retour.`,
  lecture: () =>
    "Déplacement pas encore possible : la fiche lit encore ce dont dépend cette facture (bons, bordereaux d'origine, bordereaux en cours du fournisseur). Réessayez dans un instant.",
  aucuneCible: ({ autreDevise }) =>
    autreDevise
      ? 'Aucun bordereau en cours disponible pour ce fournisseur. Les bordereaux en cours dans une autre devise ne sont pas proposés : une facture ne change pas de devise.'
      : MSG_NO_TARGET,
};

export const msgRetraitImpossible = (verdict: VerdictFacture): string => say(REMOVAL, verdict) ?? '';

export const msgDeplacementImpossible = (verdict: VerdictFacture): string => say(MOVE, verdict) ?? MSG_MOVE_FAILED;

const say = (sentences: Sentences, verdict: VerdictFacture) => verdict.raison && sentences[verdict.raison]?.(verdict);

/** A reference reads from left to right in every language. */
const baseRef = ({ origineBaseRef }: VerdictFacture) => `\u2066${origineBaseRef || '—'}\u2069`;
