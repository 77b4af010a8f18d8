import { Note, NoteButton } from '../kit/Note';
import { inParentheses, libelleEnvoyeLe } from './sentences';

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
  /** The next entry is another one, whatever became of this. */
  onNouvelle: () => void;
  onFermer: () => void;
}

/** Blocks nothing: the next send checks again by itself before it leaves. */
export function BandeauSaisieEnDoute({ saisie, libelle, onReprendre, onReverifier, onNouvelle, onFermer }: Props) {
  const title = `Saisie précédente : ${libelle}${inParentheses(libelleEnvoyeLe(saisie.envoyeLe))}`;
  switch (saisie.etat) {
    case 'verification':
      return <Note icon="waiting" title={title} text="Vérification au serveur : a-t-elle été enregistrée ?" />;
    case 'enregistree':
      return (
        <Note
          tone="success"
          icon="success"
          title={title}
          text="Vérifiée au serveur : elle est bien enregistrée. Rien à refaire."
        >
          <NoteButton action={onFermer}>Compris</NoteButton>
        </Note>
      );
    case 'absente':
      return (
        <Note
          tone="warning"
          icon="refusal"
          title={title}
          text="Vérifiée au serveur : il ne l’a pas reçue, rien n’est enregistré."
        >
          {onReprendre && <NoteButton action={onReprendre}>Reprendre ces valeurs</NoteButton>}
          <NoteButton action={onFermer}>Nouvelle saisie</NoteButton>
        </Note>
      );
    default:
      return (
        <Note
          tone="warning"
          icon="question"
          title={title}
          text="Peut-être enregistrée : le serveur ne répond pas, impossible de vérifier. Regardez le journal de la caisse avant de recommencer ; un nouvel envoi vérifiera encore et ne partira pas à l’aveugle."
        >
          <NoteButton action={onReverifier}>Vérifier à nouveau</NoteButton>
          <NoteButton action={onNouvelle}>Nouvelle saisie</NoteButton>
        </Note>
      );
  }
}
