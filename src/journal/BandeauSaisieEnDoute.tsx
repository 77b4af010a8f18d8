import { BoutonNote, Note } from '../kit/Note';
import { entreParentheses, libelleEnvoyeLe } from './sentences';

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
