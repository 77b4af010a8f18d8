import { BoutonNote, Note } from '../kit/Note';
import { entreParentheses, libelleEnvoyeLe } from './sentences';
import type { EnvoiPrecedent } from './useEnvoiPrecedent';

interface Props {
  precedent: EnvoiPrecedent;
  /** Where the user should look, such as "le bordereau". */
  ou: string;
  onReverifier: () => void;
  onNouveau: () => void;
  onFermer: () => void;
}

/** An earlier document whose answer was lost. Once found, the sheet shows its message in `MessageEnvoi` instead. */
export function BandeauEnvoiPrecedent({ precedent, ou, onReverifier, onNouveau, onFermer }: Props) {
  const { etat, libelle, envoyeLe } = precedent;
  const suite = `${libelle && ` : ${libelle}`}${entreParentheses(libelleEnvoyeLe(envoyeLe))}`;
  switch (etat) {
    case 'retrouve':
      return null;
    case 'verification':
      return (
        <Note
          icone="attente"
          titre={`Envoi précédent${suite}`}
          texte="Vérification au serveur : a-t-il été enregistré ?"
        />
      );
    case 'absent':
      return (
        <Note
          ton="warning"
          icone="refus"
          titre={`Envoi précédent${suite}`}
          texte="Vérifié au serveur : il ne l’a pas reçu, rien n’est enregistré. Vous pouvez saisir normalement."
        >
          <BoutonNote action={onFermer}>Compris</BoutonNote>
        </Note>
      );
    case 'inconnu':
      return (
        <Note
          ton="warning"
          icone="question"
          titre={`Envoi précédent à vérifier${suite}`}
          texte={`Peut-être enregistré : le serveur ne répond pas, impossible de vérifier. Regardez ${ou} avant de recommencer. L’envoi est bloqué tant que la vérification n’a pas pu se faire, pour ne pas écrire deux fois.`}
        >
          <BoutonNote action={onReverifier}>Vérifier à nouveau</BoutonNote>
          <BoutonNote action={onNouveau}>Ce n’est pas la suite : saisir un nouveau</BoutonNote>
        </Note>
      );
  }
}

/** The outcome of a send or of a check; with `attention` when the user has something to look at. */
export const MessageEnvoi = ({ texte, attention }: { texte: string; attention: boolean }) => (
  <Note ton={attention ? 'warning' : 'success'} icone={attention ? 'alerte' : 'succes'} texte={texte} />
);
