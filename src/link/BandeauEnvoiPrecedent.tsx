import { BoutonNote, Note } from '../kit/Note';
import { entreParentheses, libelleEnvoyeLe } from './BandeauSaisieEnDoute';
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

/** The earlier document was recorded, and the new one is another. `sujet`: such as "La facture précédente". */
export function texteAutreSaisie(sujet: string, libelle: string, envoyeLe: string, suffixe = ''): string {
  const quand = libelleEnvoyeLe(envoyeLe);
  const precision = libelle ? `« ${libelle} »${quand && `, envoyé ${quand}`}` : quand && `envoyé ${quand}`;
  return `${sujet}${entreParentheses(precision)} était déjà enregistré${suffixe}. Ce que vous venez de saisir est différent : il n’a PAS été envoyé, pour ne rien écrire à votre insu. Fermez, regardez le résultat, puis ressaisissez-le s’il manque encore.`;
}

/** `sujet`: such as "Une facture" or "Un avoir". */
export const texteMemeIdentifiant = (sujet: string, numero?: string): string =>
  `${sujet} portant le même identifiant était déjà enregistré${numero ? ` (n° ${numero})` : ''} : rien n’a été ajouté. S’il s’agit d’un autre document, fermez, regardez le résultat, puis ressaisissez-le.`;
