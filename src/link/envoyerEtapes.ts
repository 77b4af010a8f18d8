import { cleEtape } from './cles';
import {
  erreurPeutEtreEnregistree,
  formeOuverte,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  marquerEnvoyee,
  messageErreurEcriture,
  oublierEcriture,
  reinitialiserEcriture,
  suivreEnvoi,
  verifierMarque,
} from './ecriture';
import { ErreurApi } from './erreurs';
import { plateforme } from './plateforme';
import { numeroConnexion } from './session';
import type { ResultatVerification } from './verifierEnregistrement';

const MSG_ETAPE_INVERIFIABLE =
  'Impossible de vérifier ce qui a été enregistré (serveur injoignable). Rien n’est renvoyé : réessayez quand la connexion revient.';

export interface EtapeEcriture {
  /** Unique within the write. */
  nom: string;
  /** Sends the step's request with this key; done when the server recorded it. */
  executer: (cle: string) => Promise<unknown>;
  /** Asks whether the step was recorded. Without it, an uncertain step is sent again under the same key. */
  verifier?: () => Promise<ResultatVerification>;
}

export class ErreurEtapes extends Error {
  readonly peutEtreEnregistre: boolean;

  constructor(
    readonly causeOriginale: unknown,
    /** Steps recorded so far. */
    readonly faites: number,
    readonly total: number,
  ) {
    const progres = faites > 0 && faites < total ? ` — ${texteEtapesFaites(faites, total)}.` : '';
    super(messageErreurEcriture(causeOriginale) + progres);
    this.name = 'ErreurEtapes';
    this.peutEtreEnregistre = erreurPeutEtreEnregistree(causeOriginale);
  }
}

/** Sends the steps in order and resumes after an interruption; fails with `ErreurEtapes`. */
export async function envoyerEtapes(
  type: string,
  id: string,
  etapes: EtapeEcriture[],
  empreinte?: string,
): Promise<{ dejaEcrites: string[]; envoyees: string[] }> {
  const forme = formeOuverte(type, id);
  const connexion = numeroConnexion();
  const depart = marquerEnvoyee(type, id, empreinte);
  const plan = [...new Set([...(depart.plan ?? []), ...etapes.map(({ nom }) => nom)])];
  majEcriture(type, id, { plan });
  const total = plan.filter((nom) => depart.etapes.includes(nom) || etapes.some((etape) => etape.nom === nom)).length;

  const dejaEcrites: string[] = [];
  const envoyees: string[] = [];
  for (const [index, nom] of plan.entries()) {
    const etape = etapes.find((candidate) => candidate.nom === nom);
    if (!etape || lireEcriture(type, id)?.etapes.includes(nom)) continue;
    try {
      // Another user may have signed in while an answer travelled: the rest is not recorded in his name.
      if (numeroConnexion() !== connexion) throw etapeInverifiable();
      const trouvee = await passerEtape(type, id, depart.cle, etape, index + 1);
      (trouvee ? dejaEcrites : envoyees).push(nom);
    } catch (erreur) {
      throw new ErreurEtapes(erreur, lireEcriture(type, id)?.etapes.length ?? 0, total);
    }
  }
  const marque = lireEcriture(type, id);
  if (marque?.cle === depart.cle) {
    // A marker whose steps are all recorded would pass the next entry off as sent: the next form asks about the last one.
    const [derniere] = marque.etapes.slice(-1);
    const verifiable = etapes.some(({ nom, verifier }) => nom === derniere && verifier);
    if (formeOuverte(type, id) !== forme && verifiable) {
      majEcriture(type, id, { etapes: marque.etapes.slice(0, -1), incertaine: derniere });
    } else {
      oublierEcriture(type, id);
    }
  }
  return { dejaEcrites, envoyees };
}

/** Gives true when the step was found recorded, and not sent. `cle` tells whose run this is. */
async function passerEtape(
  type: string,
  id: string,
  cle: string,
  { nom, executer, verifier }: EtapeEcriture,
  position: number,
): Promise<boolean> {
  // The marker may be another one by the time an answer comes: the user gave the entry up, or another press settled it.
  const conclure = (issue: (marque: MarqueEcriture) => Partial<MarqueEcriture>) => {
    const marque = lireEcriture(type, id);
    if (marque?.cle !== cle) return;
    const incertaine = marque.incertaine === nom ? undefined : marque.incertaine;
    majEcriture(type, id, { incertaine, ...issue(marque) });
  };

  const marque = lireEcriture(type, id);
  if (marque?.cle !== cle) throw etapeInverifiable();
  const enDoute = marque.incertaine === nom && verifier !== undefined;
  const trouvee = enDoute && (await verifierMarque(type, id, marque, verifier));
  if (trouvee === null) throw etapeInverifiable();

  if (!trouvee) {
    const refus = marque.refusNets?.[nom] ?? 0;
    let suffixe = String(position);
    // The server computer answers a key that it knows with its first answer: a new attempt needs a new key.
    if (enDoute) suffixe += `r${plateforme.maintenant().toString(36)}`;
    else if (refus > 0) suffixe += `f${refus}`;
    majEcriture(type, id, { incertaine: nom });
    try {
      await suivreEnvoi(type, id, () => executer(cleEtape(cle, suffixe)));
    } catch (erreur) {
      if (!erreurPeutEtreEnregistree(erreur)) {
        conclure(({ refusNets }) => ({ refusNets: { ...refusNets, [nom]: refus + 1 } }));
      }
      throw erreur;
    }
  }
  conclure(({ etapes }) => ({ etapes: [...new Set([...etapes, nom])] }));
  return trouvee;
}

const etapeInverifiable = () => new ErreurApi(0, MSG_ETAPE_INVERIFIABLE, { peutEtreEnregistre: true });

/** After a failed write: the next one starts anew, unless something was or may have been recorded. */
export function apresEchecEtapes(type: string, id: string, erreur: unknown): void {
  // A failure before the first step says nothing about the step that an earlier press left in doubt.
  if (lireEcriture(type, id)?.incertaine || erreurPeutEtreEnregistree(erreur)) return;
  reinitialiserEcriture(type, id);
}

/** The marker of a write of several steps that waits to be resumed. */
export function repriseEnAttente(type: string, id: string): MarqueEcriture | null {
  const marque = lireEcriture(type, id);
  return marque?.envoye && (marque.etapes.length > 0 || marque.incertaine) ? marque : null;
}

export function texteEtapesFaites(faites: number, total: number): string {
  return faites > 1
    ? `${faites} étapes sur ${total} enregistrées : appuyez sur Reprendre pour finir`
    : `${faites} étape sur ${total} enregistrée : appuyez sur Reprendre pour finir`;
}
