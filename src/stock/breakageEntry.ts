import { texteErreurLecture } from '../kit/erreurLecture';
import { isFalse } from '../kit/isFalse';
import { createScreenState } from '../kit/screenState';
import { ligneCasseEnregistrable } from './breakageTexts';
import { type BreakageAnswer, enregistrerLigneCasse, type LigneCasse, retirerLigneCasse } from './casseApi';
import type { SendState } from './sheetEditing';
import { inverserSigne, nouvelleSaisieId } from './typedNumber';

export interface BreakageEntryState {
  quantity: number | '';
  employeeId: string;
  article?: Pick<LigneCasse, 'itemType' | 'itemId' | 'itemName'>;
  /** A save or removal is on its way. Until its outcome is known, nothing entered changes. */
  busy: boolean;
  error?: string;
}

export interface BreakageEntryOptions {
  sheetId: string;
  /** The line that is changed; a new one has none. */
  line?: LigneCasse;
  onSend: (state: SendState) => void;
  onDone: () => void;
}

export type BreakageEntry = ReturnType<typeof createBreakageEntry>;

/** One line of a breakage sheet while it is entered. Whatever becomes of an answer, the sheet holds the line once. */
export function createBreakageEntry({ sheetId, line, onSend, onDone }: BreakageEntryOptions) {
  const screen = createScreenState<BreakageEntryState>({
    quantity: line ? Number(line.quantity) : '',
    employeeId: line?.employeeId ?? '',
    article: line,
    busy: false,
  });
  const { read, change } = screen;
  let saisieId = nouvelleSaisieId();
  /** Sends of this new line whose outcome is not known: the server computer may hold one of them. */
  const earlier = new Set<string>();

  function enter(changes: Partial<BreakageEntryState>): void {
    if (read().busy) return;
    saisieId = nouvelleSaisieId();
    change({ error: undefined, ...changes });
  }

  /** `send` gives why nothing was done, or nothing. */
  async function alone(send: () => Promise<string | undefined>): Promise<void> {
    if (read().busy) return;
    change({ busy: true, error: undefined });
    onSend('running');
    const error = await send();
    change({ busy: false, error });
    onSend(error === undefined ? 'done' : 'failed');
    if (error === undefined) onDone();
  }

  return {
    screen,
    enter,
    toggleCorrection: () => enter({ quantity: inverserSigne(read().quantity) }),

    save() {
      const { quantity, employeeId, article } = read();
      if (!article || !isComplete(read())) return;
      const { itemType, itemId } = article;
      const values = { itemType, itemId, quantity: Number(quantity), employeeId, notes: line?.notes ?? '' };
      const remplace = earlier.size > 0 ? [...earlier] : undefined;
      void alone(async () => {
        try {
          const answer = await enregistrerLigneCasse({ sheetId, id: line?.id, saisieId, remplace, ...values });
          return isRefused(answer)
            ? answer?.message || 'Cette ligne n’existe plus sur la fiche. Rouvrez la fiche. Rien n’a été enregistré.'
            : undefined;
        } catch (error) {
          if (!line) earlier.add(saisieId);
          return `${texteErreurLecture(error)}. Appuyez de nouveau sur Enregistrer : rien ne sera enregistré en double.`;
        }
      });
    },

    remove() {
      if (!line) return;
      void alone(async () => {
        try {
          const answer = await retirerLigneCasse(sheetId, line.id);
          // Refused without a word: the line was gone already.
          return (isRefused(answer) && answer?.message) || undefined;
        } catch (error) {
          return texteErreurLecture(error);
        }
      });
    },
  };
}

export const isComplete = ({ quantity, employeeId, article }: BreakageEntryState): boolean =>
  ligneCasseEnregistrable(quantity, employeeId, article?.itemId ?? '');

const isRefused = (answer: BreakageAnswer | null): boolean => isFalse(answer?.enregistre);
