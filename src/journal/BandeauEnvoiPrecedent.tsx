import { useEffect, useRef } from 'react';
import { Note, NoteButton } from '../kit/Note';
import { inParentheses, libelleEnvoyeLe } from './sentences';
import type { DocumentSending } from './useDocumentSend';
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
  const addition = inWords(precedent);
  switch (precedent.etat) {
    case 'retrouve':
      return null;
    case 'verification':
      return (
        <Note
          icon="waiting"
          title={`Envoi précédent${addition}`}
          text="Vérification au serveur : a-t-il été enregistré ?"
        />
      );
    case 'absent':
      return (
        <Note
          tone="warning"
          icon="refusal"
          title={`Envoi précédent${addition}`}
          text="Vérifié au serveur : il ne l’a pas reçu, rien n’est enregistré. Vous pouvez saisir normalement."
        >
          <NoteButton action={onFermer}>Compris</NoteButton>
        </Note>
      );
    case 'inconnu':
      return (
        <Note
          tone="warning"
          icon="question"
          title={`Envoi précédent à vérifier${addition}`}
          text={`Peut-être enregistré : le serveur ne répond pas, impossible de vérifier. Regardez ${ou} avant de recommencer. L’envoi est bloqué tant que la vérification n’a pas pu se faire, pour ne pas écrire deux fois.`}
        >
          <NoteButton action={onReverifier}>Vérifier à nouveau</NoteButton>
          <NoteButton action={onNouveau}>Ce n’est pas la suite : saisir un nouveau</NoteButton>
        </Note>
      );
  }
}

const inWords = ({ libelle, envoyeLe }: EnvoiPrecedent) =>
  `${libelle && ` : ${libelle}`}${inParentheses(libelleEnvoyeLe(envoyeLe))}`;

interface MessageProps {
  titre?: string;
  texte: string;
  /** The user has something to look at. */
  attention: boolean;
}

/** The outcome of a send or of a check. */
export const MessageEnvoi = ({ titre, texte, attention }: MessageProps) => (
  <Note tone={attention ? 'warning' : 'success'} icon={attention ? 'warning' : 'success'} title={titre} text={texte} />
);

interface NewsProps {
  sending: Pick<DocumentSending, 'message' | 'earlier'>;
  ou: string;
}

/** What a sheet that records a document has to tell: of its last press, else of an earlier send. */
export function DocumentNews({ sending, ou }: NewsProps) {
  const { message, earlier } = sending;
  const { precedent, reverifier, nouveau, fermer } = earlier;
  const place = useRef<HTMLDivElement>(null);
  // The user may have scrolled down to the button that brought this about.
  const outcome = message?.text;
  useEffect(() => {
    if (outcome || precedent) place.current?.scrollIntoView({ block: 'nearest' });
  }, [outcome, precedent]);
  if (!message && !precedent) return null;
  // "This one was recorded" would be read of what was typed last, though it may never have left.
  const found = precedent && precedent.message === outcome ? `Envoi précédent${inWords(precedent)}` : undefined;
  return (
    <div ref={place}>
      {message ? (
        <MessageEnvoi titre={found} texte={message.text} attention={message.attention} />
      ) : (
        precedent && (
          <BandeauEnvoiPrecedent
            precedent={precedent}
            ou={ou}
            onReverifier={reverifier}
            onNouveau={nouveau}
            onFermer={fermer}
          />
        )
      )}
    </div>
  );
}
