import {
  cleDeRangement,
  conclureEcriture,
  ecritureAEnvoyer,
  estInchangee,
  type FormeEcriture,
  formeOuverte,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  marquerEnvoyee,
  memeJson,
  reinitialiserEcriture,
  suivreEnvoi,
  verifierMarque,
} from './ecriture';
import type { RepereCompte, ResultatVerification } from './verifierEnregistrement';

export const MSG_VERIFICATION_IMPOSSIBLE =
  'Impossible de vérifier si la saisie précédente a été enregistrée (serveur injoignable). Rien n’est renvoyé, pour ne pas l’enregistrer deux fois : réessayez quand la connexion revient.';
export const MSG_ETAT_SERVEUR_ILLISIBLE =
  'Impossible de lire l’état du serveur avant l’envoi (serveur injoignable). Rien n’a été envoyé : réessayez quand la connexion revient.';
export const MSG_DEJA_ENREGISTREE =
  'Cette saisie était déjà enregistrée (l’envoi précédent avait abouti, seule la réponse s’était perdue) : rien n’a été renvoyé.';

export type SuiteVerification<C> =
  | { suite: 'envoyer'; precedenteEcrite?: undefined }
  /** The earlier entry was recorded and the current one is another: it waits for a press of its own. */
  | { suite: 'envoyer'; precedenteEcrite: true; contenu?: C; envoyeLe: string }
  | { suite: 'impossible'; message: string }
  | { suite: 'deja-ecrite'; message: string; contenu?: C; envoyeLe: string };

interface OptionsVerification<C> {
  /** What is about to be sent. */
  courant: C;
  /** Whether two contents are the same entry. */
  identique?: (precedent: C, courant: C) => boolean;
  verifier: (contenu: C, marque: MarqueEcriture) => Promise<ResultatVerification>;
}

/** Whether a new send may go out, given what became of an earlier one. */
export async function verifierEnvoiPrecedent<C>(
  type: string,
  id: string,
  { courant, identique = memeJson, verifier }: OptionsVerification<C>,
): Promise<SuiteVerification<C>> {
  const forme = formeOuverte(type, id);
  const marque = lireEcriture(type, id);
  if (!marque?.envoye) return { suite: 'envoyer' };

  const contenu = (marque.extra?.contenu ?? undefined) as C | undefined;
  const enregistree = await verifierMarque(type, id, marque, () => verifier(contenu ?? courant, marque));
  if (enregistree === null) return { suite: 'impossible', message: MSG_VERIFICATION_IMPOSSIBLE };
  if (!enregistree) {
    reinitialiserEcriture(type, id);
    return { suite: 'envoyer' };
  }
  if (estInchangee(type, id, marque)) conclureEcriture(type, id, forme);
  const precedent = { contenu, envoyeLe: marque.date };
  if (contenu === undefined || identique(contenu, courant)) {
    return { suite: 'deja-ecrite', message: MSG_DEJA_ENREGISTREE, ...precedent };
  }
  ecritureAEnvoyer(type, id);
  return { suite: 'envoyer', precedenteEcrite: true, ...precedent };
}

/** For documents: a `signature` says whether two contents are the same entry. */
export const verifierEnvoiPrecedentSigne = <C extends { signature?: string }>(
  type: string,
  id: string,
  { courant, verifier }: { courant: C; verifier: (marque: MarqueEcriture) => Promise<ResultatVerification> },
): Promise<SuiteVerification<C>> =>
  verifierEnvoiPrecedent(type, id, {
    courant,
    identique: (precedent, actuel) => precedent.signature === actuel?.signature,
    verifier: (_contenu, marque) => verifier(marque),
  });

// ---------- One request, once ----------

export type IssueEnvoi<C> =
  | { issue: 'envoye' }
  | { issue: 'impossible'; message: string }
  | { issue: 'deja-ecrite'; message: string; contenu?: C; envoyeLe: string }
  /** Nothing was sent; the next press sends the current entry. */
  | { issue: 'precedente-ecrite'; contenu?: C; envoyeLe: string };

interface OptionsEnvoi<C> extends Omit<OptionsVerification<C>, 'courant'> {
  contenu: C;
  /** Counts the matching records just before the send; null when it cannot. */
  repere?: () => Promise<RepereCompte | null>;
  envoyer: (cle: string) => Promise<unknown>;
}

/** The forms whose entry waits for its count; the marker's name stands for a form that holds none. */
const enPreparation = new Set<FormeEcriture | string>();

/** Its failure is that of `envoyer`; the marker then stays, and the next press checks first. */
export async function envoyerUneFois<C extends object>(
  type: string,
  id: string,
  { contenu: saisie, identique, verifier, repere: compter, envoyer }: OptionsEnvoi<C>,
): Promise<IssueEnvoi<C>> {
  const forme = formeOuverte(type, id);
  const contenu = { ...saisie };
  const precedent = await verifierEnvoiPrecedent(type, id, { courant: contenu, identique, verifier });
  if (precedent.suite === 'impossible') return { issue: 'impossible', message: precedent.message };
  if (precedent.suite === 'deja-ecrite') {
    const { suite: issue, ...faits } = precedent;
    return { issue, ...faits };
  }
  if (precedent.precedenteEcrite) {
    return { issue: 'precedente-ecrite', contenu: precedent.contenu, envoyeLe: precedent.envoyeLe };
  }

  let repere: RepereCompte | null | undefined;
  if (compter) {
    const ouverte = majEcriture(type, id, {});
    const presse = forme ?? cleDeRangement(type, id);
    // An earlier press still counts, and sends as soon as it can: this one could not say that nothing leaves.
    if (enPreparation.has(presse)) return { issue: 'impossible', message: MSG_VERIFICATION_IMPOSSIBLE };
    enPreparation.add(presse);
    try {
      repere = await compter();
    } finally {
      enPreparation.delete(presse);
    }
    if (!repere) return { issue: 'impossible', message: MSG_ETAT_SERVEUR_ILLISIBLE };
    // The user closed the form meanwhile.
    if (!estInchangee(type, id, ouverte)) return { issue: 'impossible', message: MSG_VERIFICATION_IMPOSSIBLE };
  }

  const { extra } = marquerEnvoyee(type, id);
  const marque = majEcriture(type, id, { extra: { ...extra, contenu, ...(repere ? { repere } : {}) } });
  await suivreEnvoi(type, id, () => envoyer(marque.cle));
  if (estInchangee(type, id, marque)) conclureEcriture(type, id, forme);
  return { issue: 'envoye' };
}

/** Closes a sheet, as after a success when a check found the earlier send. Gives false while the sheet has to stay. */
export function fermerApresVerification({
  busy,
  trouve,
  onSuccess,
  onClose,
}: {
  busy: boolean;
  trouve: boolean;
  onSuccess: () => void;
  onClose: () => void;
}): boolean {
  if (busy) return false;
  if (trouve) onSuccess();
  else onClose();
  return true;
}
