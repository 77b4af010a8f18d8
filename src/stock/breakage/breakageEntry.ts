import { watchLostAnswers } from '../../journal/lostAnswers';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { isFalse } from '../../kit/reads/recordValues';
import { createScreenState } from '../../kit/screenState';
import {
  effacerMarqueEcriture,
  lireMarqueEcriture,
  mayStillArrive,
  PREFIXE_MARQUE_ECRITURE,
  poserMarqueEcriture,
} from '../../link/markerStorage';
import { platform } from '../../link/platform';
import { safely } from '../../link/safely';
import { reasonToRepeat } from '../counts/countTexts';
import type { SendState } from '../ficheEditing';
import { inverserSigne, nouvelleSaisieId } from '../typedNumber';
import { ligneCasseEnregistrable } from './breakageTexts';
import {
  type BreakageAnswer,
  enregistrerLigneCasse,
  type LigneCasse,
  lireFicheCasse,
  retirerLigneCasse,
} from './casseApi';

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

/** A new line that no read of its fiche can have shown yet. Entered anew with the same values, it keeps its id. */
interface UnseenLine {
  values: string;
  saisieId: string;
  hasEnded?: true;
}

/** Where they are kept: with the write markers, which outlive the application. */
function unseenOn(sheetId: string) {
  const key = `${PREFIXE_MARQUE_ECRITURE}casse.${sheetId}`;
  const read = (): { lines: UnseenLine[]; creeLe: number } =>
    safely(() => JSON.parse(lireMarqueEcriture(key)!)) ?? { lines: [], creeLe: 0 };
  const keep = (lines: UnseenLine[]) => {
    if (lines.length === 0) effacerMarqueEcriture(key);
    else poserMarqueEcriture(key, JSON.stringify({ envoye: true, creeLe: platform.now(), lines }));
  };
  return {
    /** Gives the id under which the line leaves. `replaced`: its earlier ids, none of which may come back with its values. */
    send(values: string, newId: string, replaced: ReadonlySet<string>): string {
      const lines = read().lines.filter((line) => !replaced.has(line.saisieId));
      const { saisieId } = lines.find((line) => line.values === values) ?? { saisieId: newId };
      keep([...lines.filter((line) => line.saisieId !== saisieId), { values, saisieId }]);
      return saisieId;
    },
    end: (saisieId: string) =>
      keep(read().lines.map((line) => (line.saisieId === saisieId ? { ...line, hasEnded: true } : line))),
    /** The ids of those that a read which begins now will show. */
    answered(): string[] {
      const { lines, creeLe } = read();
      return lines.filter(({ hasEnded }) => hasEnded || !mayStillArrive(creeLe)).map(({ saisieId }) => saisieId);
    },
    forget: (ids: readonly string[]) => keep(read().lines.filter(({ saisieId }) => !ids.includes(saisieId))),
  };
}

export async function readBreakageFiche(id: string) {
  const unseen = unseenOn(id);
  const answered = unseen.answered();
  const { fiche, lignes } = await lireFicheCasse(id);
  if (answered.length > 0) unseen.forget(answered);
  return { fiche, lines: lignes };
}

/** One line of a breakage fiche while it is entered. Whatever becomes of an answer, the fiche holds the line once. */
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
  const lostAnswers = watchLostAnswers();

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
        const unseen = line ? undefined : unseenOn(sheetId);
        if (unseen) saisieId = unseen.send(JSON.stringify(values), saisieId, earlier);
        try {
          const answer = await enregistrerLigneCasse({ sheetId, id: line?.id, saisieId, remplace, ...values });
          return isRefused(answer)
            ? answer?.message || 'Cette ligne n’existe plus sur la fiche. Rouvrez la fiche. Rien n’a été enregistré.'
            : undefined;
        } catch (error) {
          if (!line) earlier.add(saisieId);
          return `${reasonToRepeat(lostAnswers.worded(error))}. Appuyez de nouveau sur Enregistrer : rien ne sera enregistré en double.`;
        } finally {
          unseen?.end(saisieId);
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
          return texteErreurLecture(lostAnswers.worded(error));
        }
      });
    },
  };
}

export const isComplete = ({ quantity, employeeId, article }: BreakageEntryState): boolean =>
  ligneCasseEnregistrable(quantity, employeeId, article?.itemId ?? '');

const isRefused = (answer: BreakageAnswer | null): boolean => isFalse(answer?.enregistre);
