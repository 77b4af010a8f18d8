/** What users are told about articles that may not be bought. `entrepot`: the name of the warehouse; empty for none. */
import type { EtatRepriseAchats } from './colisAchatParDefaut';

type Entrepot = string | null | undefined;

/** Refuses to save an order with new closed lines. */
export function msgLignesFermees(names: readonly string[], entrepot: Entrepot): string {
  const articles = names.map((name) => `« ${name} »`).join(', ');
  if (names.length > 1) {
    return entrepot
      ? `${articles} ne sont pas ouverts à l’achat pour l’entrepôt « ${entrepot} » (fiche produit : case « BC (achat) » de cet entrepôt, ou bouton « Achats » sur le téléphone) : ils ne peuvent pas être ajoutés à ce bon de commande. Retirez ces lignes ou cochez la case dans la fiche produit. Rien n’a été enregistré.`
      : `${articles} ne sont ouverts à l’achat dans aucun entrepôt (fiche produit : case « BC (achat) » d’un entrepôt, ou bouton « Achats » sur le téléphone) : ils ne peuvent pas être ajoutés à ce bon de commande sans entrepôt. Retirez ces lignes ou cochez la case dans la fiche produit. Rien n’a été enregistré.`;
  }
  return entrepot
    ? `${articles} n’est pas ouvert à l’achat pour l’entrepôt « ${entrepot} » (fiche produit : case « BC (achat) » de cet entrepôt, ou bouton « Achats » sur le téléphone) : il ne peut pas être ajouté à ce bon de commande. Retirez cette ligne ou cochez la case dans la fiche produit. Rien n’a été enregistré.`
    : `${articles} n’est ouvert à l’achat dans aucun entrepôt (fiche produit : case « BC (achat) » d’un entrepôt, ou bouton « Achats » sur le téléphone) : il ne peut pas être ajouté à ce bon de commande sans entrepôt. Retirez cette ligne ou cochez la case dans la fiche produit. Rien n’a été enregistré.`;
}

/** Stands under the name of a closed article. */
export const texteAchatFerme = (entrepot: Entrepot): string =>
  entrepot
    ? `n’est pas ouvert à l’achat pour l’entrepôt « ${entrepot} » (fiche produit : case « BC (achat) » de cet entrepôt, ou bouton « Achats » sur le téléphone) : il n’est pas proposé dans les bons de commande de cet entrepôt.`
    : 'n’est ouvert à l’achat dans aucun entrepôt (fiche produit : case « BC (achat) » d’un entrepôt, ou bouton « Achats » sur le téléphone) : il n’est pas proposé dans un bon de commande sans entrepôt.';

interface WhyNotProposed {
  /** The warehouse holds nothing but empties. */
  emptyOnly?: boolean;
  inactive?: boolean;
  /** The articles are not those of one supplier. */
  noCatalog?: boolean;
}

export function msgArticlesNonProposes(
  count: number,
  entrepot: Entrepot,
  { emptyOnly, inactive, noCatalog }: WhyNotProposed = {},
): string | null {
  if (!(count > 0)) return null;
  const isOne = count === 1;
  if (emptyOnly && entrepot) {
    return isOne
      ? `1 article n’est pas proposé : l’entrepôt « ${entrepot} » est réservé aux emballages vides. Choisissez un entrepôt de marchandise pour le commander.`
      : `${count} articles ne sont pas proposés : l’entrepôt « ${entrepot} » est réservé aux emballages vides. Choisissez un entrepôt de marchandise pour les commander.`;
  }
  if (inactive && entrepot) {
    return isOne
      ? `1 article n’est pas proposé : l’entrepôt « ${entrepot} » est inactif. Réactivez-le, ou choisissez un autre entrepôt pour le commander.`
      : `${count} articles ne sont pas proposés : l’entrepôt « ${entrepot} » est inactif. Réactivez-le, ou choisissez un autre entrepôt pour les commander.`;
  }
  if (noCatalog && entrepot) {
    return isOne
      ? `1 article n’est pas proposé : son achat n’est pas ouvert pour l’entrepôt « ${entrepot} ». Pour l’ouvrir : dans sa fiche produit, cochez « BC (achat) » pour cet entrepôt (bouton « Achats » sur le téléphone).`
      : `${count} articles ne sont pas proposés : leur achat n’est pas ouvert pour l’entrepôt « ${entrepot} ». Pour en ouvrir un : dans sa fiche produit, cochez « BC (achat) » pour cet entrepôt (bouton « Achats » sur le téléphone).`;
  }
  if (noCatalog) {
    return isOne
      ? '1 article n’est pas proposé : son achat n’est ouvert dans aucun entrepôt. Pour l’ouvrir : dans sa fiche produit, cochez « BC (achat) » pour un entrepôt (bouton « Achats » sur le téléphone).'
      : `${count} articles ne sont pas proposés : leur achat n’est ouvert dans aucun entrepôt. Pour en ouvrir un : dans sa fiche produit, cochez « BC (achat) » pour un entrepôt (bouton « Achats » sur le téléphone).`;
  }
  if (entrepot) {
    return isOne
      ? `1 article du fournisseur n’est pas proposé : son achat n’est pas ouvert pour l’entrepôt « ${entrepot} ». Pour l’ouvrir : dans sa fiche produit, cochez « BC (achat) » pour cet entrepôt (bouton « Achats » sur le téléphone).`
      : `${count} articles du fournisseur ne sont pas proposés : leur achat n’est pas ouvert pour l’entrepôt « ${entrepot} ». Pour en ouvrir un : dans sa fiche produit, cochez « BC (achat) » pour cet entrepôt (bouton « Achats » sur le téléphone).`;
  }
  return isOne
    ? '1 article du fournisseur n’est pas proposé : son achat n’est ouvert dans aucun entrepôt. Pour l’ouvrir : dans sa fiche produit, cochez « BC (achat) » pour un entrepôt (bouton « Achats » sur le téléphone).'
    : `${count} articles du fournisseur ne sont pas proposés : leur achat n’est ouvert dans aucun entrepôt. Pour en ouvrir un : dans sa fiche produit, cochez « BC (achat) » pour un entrepôt (bouton « Achats » sur le téléphone).`;
}

export function msgReapproFermes(count: number, entrepot: string): string | null {
  if (!(count > 0)) return null;
  return count === 1
    ? `1 article à réapprovisionner n’est pas proposé : son achat n’est pas ouvert pour l’entrepôt du bon « ${entrepot} » (fiche produit : case « BC (achat) » de cet entrepôt, ou bouton « Achats » sur le téléphone).`
    : `${count} articles à réapprovisionner ne sont pas proposés : leur achat n’est pas ouvert pour l’entrepôt du bon « ${entrepot} » (fiche produit : case « BC (achat) » de cet entrepôt, ou bouton « Achats » sur le téléphone).`;
}

/** Under a closed line that was added since the order was saved. */
export const texteLigneARetirer = (entrepot: Entrepot): string =>
  entrepot
    ? `Achat non ouvert pour l’entrepôt « ${entrepot} » : retirez cette ligne (ou cochez « BC (achat) », « Achats » sur le téléphone, dans la fiche produit) — le bon ne peut pas être enregistré avec elle.`
    : 'Achat non ouvert dans aucun entrepôt : retirez cette ligne (ou cochez « BC (achat) », « Achats » sur le téléphone, dans la fiche produit) — le bon ne peut pas être enregistré avec elle.';

/** Under a closed line that the order had already. */
export const texteLigneGardee = (entrepot: Entrepot): string =>
  entrepot
    ? `Achat non ouvert pour l’entrepôt « ${entrepot} » : ligne gardée sur ce bon, l’article n’est plus proposé à l’ajout.`
    : 'Achat non ouvert dans aucun entrepôt : ligne gardée sur ce bon, l’article n’est plus proposé à l’ajout.';

export const msgAchatFermeFournisseur = (count: number, entrepot: string): string =>
  `${count} article(s) de ce fournisseur : leur achat est fermé pour l’entrepôt « ${entrepot} ». Ouvrez l’achat de cet entrepôt dans la fiche produit (bouton « Achats »), ou choisissez un autre entrepôt.`;

export const msgCasesIllisibles = (reason: string): string =>
  `Les cases « BC (achat) » des fiches produit (bouton « Achats » sur le téléphone) n’ont pas pu être lues (${reason}) : aucun article n’est proposé tant qu’elles ne sont pas lues. Vérifiez la connexion, puis réessayez.`;

export function msgRepriseAchats(state: EtatRepriseAchats): string {
  switch (state) {
    case 'serveur_ancien':
      return 'Le poste serveur n’est pas encore en 2.0.28 : la reprise des achats n’a pas eu lieu, et aucun article n’est écarté des bons de commande. Mettez-le à jour, puis redémarrez ZUVI sur le poste serveur (ou ce poste lui-même, si le « Service en arrière-plan » est installé). Ne cochez aucune case « BC (achat) » (bouton « Achats » sur le téléphone) d’ici là.';
    case 'disque_plein':
      return 'La reprise des achats n’a pas pu se faire (plus de place sur le disque du poste serveur) : libérez de la place, puis redémarrez ZUVI sur le poste serveur (ou ce poste lui-même, si le « Service en arrière-plan » est installé). Tant qu’elle n’est pas faite, certains articles restent fermés ; après elle, ceux dont la case reste décochée se rouvrent dans leur fiche produit.';
    case 'copie_bloquee':
      return 'La reprise des achats n’a pas pu se faire (copie de sécurité bloquée : droits du dossier des sauvegardes, ou antivirus) : vérifiez-les, puis redémarrez ZUVI sur le poste serveur (ou ce poste lui-même, si le « Service en arrière-plan » est installé). Tant qu’elle n’est pas faite, certains articles restent fermés ; après elle, ceux dont la case reste décochée se rouvrent dans leur fiche produit.';
    default:
      return 'La reprise des achats n’a pas pu se faire (mise à niveau de la base en échec) : redémarrez ZUVI sur le poste serveur (ou ce poste lui-même, si le « Service en arrière-plan » est installé) ; si ce message revient, contactez le support. Tant qu’elle n’est pas faite, certains articles restent fermés ; après elle, ceux dont la case reste décochée se rouvrent dans leur fiche produit.';
  }
}
