import { jourLocal } from '../kit/jours';
import { BoutonNote, Note } from '../kit/Note';
import { plateforme } from './plateforme';

/** An earlier cash entry whose answer was lost, as the sheet shows it. */
export interface SaisieEnDoute<C = unknown> {
  etat: 'verification' | 'enregistree' | 'absente' | 'inconnue';
  /** What was entered then. */
  contenu: C;
  /** ISO time of the first send. */
  envoyeLe: string;
}

interface Props {
  saisie: SaisieEnDoute;
  /** The earlier entry in words. */
  libelle: string;
  /** Fills the form with the earlier values. */
  onReprendre?: () => void;
  onReverifier: () => void;
  onFermer: () => void;
}

/** Blocks nothing: the next send checks again by itself before it leaves. */
export function BandeauSaisieEnDoute({ saisie, libelle, onReprendre, onReverifier, onFermer }: Props) {
  const titre = `Saisie précédente : ${libelle}${entreParentheses(libelleEnvoyeLe(saisie.envoyeLe))}`;
  switch (saisie.etat) {
    case 'verification':
      return <Note icone="attente" titre={titre} texte="Vérification au serveur : a-t-elle été enregistrée ?" />;
    case 'enregistree':
      return (
        <Note
          ton="success"
          icone="succes"
          titre={titre}
          texte="Vérifiée au serveur : elle est bien enregistrée. Rien à refaire."
        >
          <BoutonNote action={onFermer}>Compris</BoutonNote>
        </Note>
      );
    case 'absente':
      return (
        <Note
          ton="warning"
          icone="refus"
          titre={titre}
          texte="Vérifiée au serveur : il ne l’a pas reçue, rien n’est enregistré."
        >
          {onReprendre && <BoutonNote action={onReprendre}>Reprendre ces valeurs</BoutonNote>}
          <BoutonNote action={onFermer}>Nouvelle saisie</BoutonNote>
        </Note>
      );
    default:
      return (
        <Note
          ton="warning"
          icone="question"
          titre={titre}
          texte="Peut-être enregistrée : le serveur ne répond pas, impossible de vérifier. Regardez le journal de la caisse avant de recommencer ; un nouvel envoi vérifiera encore et ne partira pas à l’aveugle."
        >
          <BoutonNote action={onReverifier}>Vérifier à nouveau</BoutonNote>
        </Note>
      );
  }
}

/** "aujourd’hui à 09 h 05" or "le 03/03 à 14 h 30", in the phone's time; empty when the time cannot be read. */
export function libelleEnvoyeLe(iso: string, reference: string | number | Date = plateforme.maintenant()): string {
  const instant = new Date(iso);
  if (Number.isNaN(instant.getTime())) return '';
  const jour = jourLocal(instant);
  const [, mois, quantieme] = jour.split('-');
  const [heures, minutes] = [instant.getHours(), instant.getMinutes()].map((n) => String(n).padStart(2, '0'));
  return jour === jourLocal(new Date(reference))
    ? `aujourd’hui à ${heures} h ${minutes}`
    : `le ${quantieme}/${mois} à ${heures} h ${minutes}`;
}

/** An optional addition to a title. */
export const entreParentheses = (texte: string) => (texte ? ` (${texte})` : '');

export function texteSaisieDejaEnregistree(libelle: string, envoyeLe: string): string {
  const quand = libelleEnvoyeLe(envoyeLe);
  return `Cette saisie était déjà enregistrée : « ${libelle} »${quand && `, envoyée ${quand}`}. L’envoi avait abouti, seule la réponse s’était perdue : rien n’a été renvoyé. S’il s’agit d’une nouvelle opération identique, saisissez-la de nouveau.`;
}

export function texteSaisieDifferente(libellePrecedent: string, envoyeLe: string, libelle: string): string {
  const quand = libelleEnvoyeLe(envoyeLe);
  const precedente = libellePrecedent && ` « ${libellePrecedent} »${quand && ` (envoyée ${quand})`}`;
  return `La saisie précédente${precedente} est déjà enregistrée : l’envoi avait abouti, seule la réponse s’était perdue. Ce que vous venez de saisir (« ${libelle} ») est une AUTRE opération : elle n’a PAS été envoyée. Pour l’enregistrer AUSSI, appuyez de nouveau sur le bouton ; sinon fermez la fenêtre : rien d’autre ne sera écrit.`;
}
