import { Note, NoteButton } from '../kit/Note';
import type { useRecordedTexts } from './recordedSinceRead';

/** What was recorded, until its user has seen it. */
export const RecordedNote = ({ texts, forget }: ReturnType<typeof useRecordedTexts>) =>
  texts.length > 0 && (
    <Note
      tone="success"
      text={texts.map((text, idx) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two payments may be of one amount
        <p key={idx}>{text}</p>
      ))}
      button={<NoteButton action={forget}>OK</NoteButton>}
    />
  );
