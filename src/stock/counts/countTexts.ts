/** What a count tells its user, in whole sentences. Numbers stand in them as they came. */
import { erreurPeutEtreEnregistree } from '../../journal/sendRequest';
import { roundToCent, toNumber } from '../../kit/cents';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import type { MouvementPendant, OuvertureLigne, PaniersEnAttente, ResultatComptage } from './comptageApi';
import { ligneComptee } from './countLines';

export const messageComptageHorsLigne = (): string =>
  'Pas de connexion : la saisie est impossible. Rien n’est gardé sur le téléphone. Reconnectez-vous au Wi-Fi du dépôt ou à Internet.';

export const messageJetonPerdu = (): string =>
  'Je ne peux plus savoir si le stock a bougé depuis l’ouverture de cette ligne. Recomptez, ou confirmez que cette quantité est celle de maintenant.';

/** Why an entry failed, before "press again": a lost answer's own advice, to check first, would contradict that. */
export const reasonToRepeat = (failure: unknown): string =>
  erreurPeutEtreEnregistree(failure) ? "La réponse s'est perdue en route" : texteErreurLecture(failure);

/** "9 h 05". What is no time is given back. */
export function formatHeureComptage(time: string | null | undefined): string {
  const date = new Date(time || Number.NaN);
  if (Number.isNaN(date.getTime())) return time ?? '';
  return `${date.getHours()} h ${String(date.getMinutes()).padStart(2, '0')}`;
}

/** What lies in baskets, and whether it is to be counted. */
export function avertissementsPaniers(baskets: PaniersEnAttente | null | undefined): string[] {
  const { articles: units, casiers: crates, vides: empties } = baskets ?? {};
  return [
    sentenceFor(
      units,
      (n) => `${n} unité est dans un panier en attente. Si elle est encore sur place, ne la comptez pas.`,
      (n) => `${n} unités sont dans des paniers en attente. Si elles sont encore sur place, ne les comptez pas.`,
    ),
    sentenceFor(
      crates,
      (n) => `${n} casier est dans un panier pas encore validé. S’il est encore là, comptez-le.`,
      (n) => `${n} casiers sont dans des paniers pas encore validés. S’ils sont encore là, comptez-les.`,
    ),
    sentenceFor(
      empties,
      (n) => `${n} vide arrive avec des paniers pas encore validés. Ne le comptez pas.`,
      (n) => `${n} vides arrivent avec des paniers pas encore validés. Ne les comptez pas.`,
    ),
  ].filter((sentence) => sentence !== undefined);
}

export function transferWarnings(transfers: OuvertureLigne['transferts']): string[] {
  return [
    sentenceFor(
      transfers?.entrants,
      (n) => `${n} transfert en route vers cet entrepôt : ne comptez que ce qui est déjà rangé.`,
      (n) => `${n} transferts en route vers cet entrepôt : ne comptez que ce qui est déjà rangé.`,
    ),
    sentenceFor(
      transfers?.sortants,
      (n) => `${n} transfert en route depuis cet entrepôt : ne comptez que ce qui est encore là.`,
      (n) => `${n} transferts en route depuis cet entrepôt : ne comptez que ce qui est encore là.`,
    ),
  ].filter((sentence) => sentence !== undefined);
}

type Sentence = (count: number) => string;

const sentenceFor = (count: number | null | undefined, one: Sentence, many: Sentence): string | undefined =>
  !count || count <= 0 ? undefined : count > 1 ? many(count) : one(count);

/** Above the field of a line that was counted before; nothing for one that was not. */
export function alreadyCounted(line: OuvertureLigne['ligne']): string | undefined {
  if (!line || !ligneComptee(line)) return undefined;
  const { parNom, a } = line.comptage ?? {};
  const time = formatHeureComptage(a);
  if (parNom && time) return `Déjà compté par ${parNom} à ${time}. Votre saisie remplacera ce comptage.`;
  if (parNom) return `Déjà compté par ${parNom}. Votre saisie remplacera ce comptage.`;
  if (time) return `Déjà compté à ${time}. Votre saisie remplacera ce comptage.`;
  return 'Déjà compté. Votre saisie remplacera ce comptage.';
}

/** The words in the question about a movement. The history of the stock has others. */
const LIBELLES_DOCUMENTS_MOUVEMENT: Record<string, string> = {
  sale: 'vente',
  pos: 'vente',
  order: 'vente',
  delivery_note: 'bon de livraison',
  delivery: 'livraison',
  purchase: 'achat',
  transfer: 'transfert',
  inventory: 'inventaire',
  casse: 'casse',
  supplier_return: 'retour fournisseur',
  credit_note: 'avoir',
  avoir: 'avoir',
};

export function decrireMouvement({ sens, quantite, document, heure }: MouvementPendant): string {
  const word =
    LIBELLES_DOCUMENTS_MOUVEMENT[String(document ?? '').toLowerCase()] ?? (document || 'mouvement').replace(/_/g, ' ');
  const time = formatHeureComptage(heure);
  return sens === 'entree' ? `Entrée de ${quantite}, ${word}, à ${time}` : `Sortie de ${quantite}, ${word}, à ${time}`;
}

export function titreMouvementPendant(movements: readonly MouvementPendant[]): string {
  if (movements.length === 0) return 'Le stock a changé pendant que vous comptiez';
  const entries = movements.filter(({ sens }) => sens === 'entree');
  const exits = movements.filter(({ sens }) => sens === 'sortie');
  if (entries.length > 0 && exits.length > 0) return 'Des mouvements pendant votre comptage';
  const moved = entries.length > 0 ? entries : exits;
  const total = roundToCent(moved.reduce((sum, { quantite }) => sum + toNumber(quantite), 0));
  if (entries.length > 0) {
    return total > 1 ? `${total} entrées pendant votre comptage` : `${total} entrée pendant votre comptage`;
  }
  return total > 1 ? `${total} sorties pendant votre comptage` : `${total} sortie pendant votre comptage`;
}

/** What the two answers to the question mean for the goods. */
export function textesQuestionMouvement(movements: readonly MouvementPendant[]): { avant: string; apres: string } {
  const all = (wanted: string) => movements.length > 0 && movements.every(({ sens }) => sens === wanted);
  if (all('entree')) {
    return {
      avant: 'La marchandise n’était pas encore arrivée quand j’ai compté.',
      apres: 'La marchandise était déjà arrivée quand j’ai compté.',
    };
  }
  if (all('sortie')) {
    return {
      avant: 'La marchandise était encore là quand j’ai compté.',
      apres: 'La marchandise était déjà partie quand j’ai compté.',
    };
  }
  return { avant: 'J’ai compté avant ces mouvements.', apres: 'J’ai compté après ces mouvements.' };
}

/** Somebody else counted the line since it was opened. */
export function alreadyCountedMessage({ parNom, a, ecartSaisi, compte }: ResultatComptage): string {
  const detail =
    ecartSaisi !== null && ecartSaisi !== undefined
      ? ` Écart saisi : ${ecartSaisi}.`
      : compte !== null && compte !== undefined
        ? ` Quantité comptée : ${compte}.`
        : '';
  return `${parNom || 'Un autre compteur'} a déjà compté cet article${atTime(a)}.${detail} Remplacer ce comptage par le vôtre ? L’ancien reste dans l’historique de la fiche.`;
}

/** Somebody else counted the line after this entry had been recorded. */
export const replacedEntryMessage = ({ parNom, a }: ResultatComptage): string =>
  `${parNom || 'Un autre compteur'} a remplacé cette saisie${atTime(a)}. Rien n’a été enregistré. Rouvrez la ligne pour voir le comptage actuel.`;

const atTime = (time: string | null | undefined): string => (time ? ` à ${formatHeureComptage(time)}` : '');
