import { watchLostAnswers } from '../../journal/lostAnswers';
import { texteErreurLecture, UNREADABLE_ANSWER } from '../../kit/reads/erreurLecture';
import { isTrue } from '../../kit/reads/recordValues';
import { createScreenState } from '../../kit/screenState';
import { platform } from '../../link/platform';
import type { SendState } from '../ficheEditing';
import { nouvelleSaisieId } from '../typedNumber';
import {
  envoyerComptages,
  type GapEntry,
  type LigneInventaire,
  type MouvementPendant,
  type MovementAnswer,
  type OuvertureLigne,
  ouvrirLigneComptage,
  type ResultatComptage,
  type SaisieComptage,
  verifierJetonComptage,
} from './comptageApi';
import { alreadyCountedMessage, messageJetonPerdu, reasonToRepeat, replacedEntryMessage } from './countTexts';

export interface CountEntryState {
  /** The opening in force; the last one while the line is opened anew. */
  opening?: OuvertureLigne;
  openingState: 'cours' | 'ok' | 'erreur';
  quantity: number | '';
  /** A known difference is entered in place of a count. */
  byGap: boolean;
  gap: number | '';
  reason: string;
  /** An entry is on its way. Until its outcome is known, nothing typed changes. */
  busy: boolean;
  error?: string;
  notice?: Notice;
  question?: MovementQuestion;
  /** How often the stock was seen to move while nothing was typed. */
  moves: number;
}

/** Why an entry was not recorded, and what the user can do about it. */
interface Notice {
  kind: 'jeton' | 'deja' | 'autre';
  text: string;
}

/** The stock moved between the opening of the line and the entry: only the keeper knows on which side he counted. */
export interface MovementQuestion {
  movements: readonly MouvementPendant[];
  repereVu: number;
  stockBefore?: number | null;
  stockNow?: number | null;
}

/** What the page takes over from a recorded entry; nothing for a skipped line. */
export interface CountOutcome {
  ligne?: LigneInventaire | null;
  version?: number | null;
  lignesChangees: readonly LigneInventaire[];
}

export interface CountEntryOptions {
  sheetId: string;
  line: Pick<LigneInventaire, 'itemType' | 'itemId'>;
  /** The version of the fiche's lines that the page knows. */
  version: () => number;
  onOpened: (opening: OuvertureLigne) => void;
  onDone: (outcome: CountOutcome) => void;
  onSend: (state: SendState) => void;
}

export type CountEntry = ReturnType<typeof createCountEntry>;

/**
 * One opened line of an inventory fiche. Stock moves while people count: the opening says when a count was made, and which
 * earlier count its keeper has seen. A quantity therefore keeps the opening under which it was typed. Only the keeper's own
 * answer ("C’est la quantité de maintenant", "Remplacer", "Je recompte") gives it a newer one.
 */
export function createCountEntry({ sheetId, line, version, onOpened, onDone, onSend }: CountEntryOptions) {
  const screen = createScreenState<CountEntryState>({
    openingState: 'cours',
    quantity: '',
    byGap: false,
    gap: '',
    reason: '',
    busy: false,
    moves: 0,
  });
  const { read, change } = screen;

  /** What is on the screen, and the answer last sent with it. Another answer is another entry, as another quantity is. */
  let entry: { id: string; answer?: MovementAnswer } = { id: nouvelleSaisieId() };
  /** The opening on which the quantity stands. */
  let basis: OuvertureLigne | undefined;
  const lostAnswers = watchLostAnswers();

  async function open(): Promise<OuvertureLigne | undefined> {
    change({ openingState: 'cours', error: undefined });
    try {
      const opening = await ouvrirLigneComptage(sheetId, line.itemType, line.itemId);
      if (!opening) throw new Error(UNREADABLE_ANSWER);
      change({ opening, openingState: 'ok' });
      onOpened(opening);
      return opening;
    } catch (error) {
      const reason = texteErreurLecture(error);
      const text = `${reason}. La ligne n’a pas été ouverte : rien n’est enregistré.`;
      change({ openingState: 'erreur', error: lostAnswers.denial(text, `${reason}.`) });
      return undefined;
    }
  }

  function enter(changes: Partial<CountEntryState>): void {
    if (read().busy) return;
    entry = { id: nouvelleSaisieId() };
    if (changes.quantity !== undefined) basis = changes.quantity === '' ? undefined : (basis ?? read().opening);
    change({ error: undefined, notice: undefined, ...changes });
  }

  /** One entry at a time. It is the state that tells, not the button: a second press comes before it is drawn disabled. */
  async function alone(action: () => Promise<void>): Promise<void> {
    if (read().busy) return;
    change({ busy: true });
    onSend('running');
    await action();
    change({ busy: false });
    onSend('done');
  }

  async function deliver(answer?: MovementAnswer): Promise<void> {
    const { opening, question, byGap, gap, quantity, reason } = read();
    if (!opening || !isComplete(read())) return;
    if (entry.answer && answer !== entry.answer) entry = { id: nouvelleSaisieId() };
    entry.answer = answer;
    const common = { itemType: line.itemType, itemId: line.itemId, saisieId: entry.id };
    let sent: SaisieComptage | GapEntry;
    if (byGap) {
      sent = { ...common, vVu: opening.v, ecart: Number(gap), motif: reason.trim() };
    } else {
      basis ??= opening;
      const moved = answer && { reponseMouvement: answer, repereVu: question?.repereVu };
      sent = { ...common, vVu: basis.v, jeton: basis.jeton, compte: Number(quantity), ...moved };
    }
    change({ error: undefined });
    try {
      const reply = await envoyerComptages(sheetId, [sent], version());
      const result = reply?.resultats?.[0];
      if (!result) {
        const text = 'Réponse du serveur illisible. Rien n’a été enregistré.';
        change({ error: lostAnswers.denial(text, `${UNREADABLE_ANSWER}.`) });
      } else if (!isTrue(result.enregistre)) refuse(result);
      else {
        change({ question: undefined });
        onDone({ ligne: result.ligne, version: reply.version, lignesChangees: reply.lignesChangees ?? [] });
      }
    } catch (error) {
      const failure = lostAnswers.worded(error);
      change({ error: `${reasonToRepeat(failure)}. Appuyez de nouveau : rien ne sera enregistré en double.` });
    }
  }

  function refuse(result: ResultatComptage): void {
    if (result.raison === 'mouvement_pendant') {
      const { mouvements, repereVu, stockOuverture, stockInstant } = result;
      const stock = { stockBefore: stockOuverture, stockNow: stockInstant };
      change({ question: { movements: mouvements ?? [], repereVu: Number(repereVu), ...stock } });
      return;
    }
    const notice = NOTICES[result.raison ?? ''];
    if (!notice) entry = { id: nouvelleSaisieId() };
    change({ notice: notice?.(result) ?? OTHER_VALUE });
  }

  /** Whether the stock moved since this token was given out. Who cannot tell takes it for moved: the server then asks. */
  async function mayHaveMoved(jeton: string): Promise<boolean> {
    try {
      const { bouge, jetonPerdu } = await verifierJetonComptage(jeton);
      return isTrue(bouge) || isTrue(jetonPerdu);
    } catch {
      return true;
    }
  }

  return {
    screen,
    open,

    enter,
    add: (units: number) => enter({ quantity: Math.max(Number(read().quantity), 0) + units }),

    /** An empty field skips the line. */
    next() {
      if (read().busy || read().openingState !== 'ok') return;
      if (!read().byGap && read().quantity === '') onDone({ lignesChangees: [] });
      else void alone(deliver);
    },

    /** The keeper says on which side of the movement he counted. */
    answer: (answer: MovementAnswer) => alone(() => deliver(answer)),

    recount() {
      if (read().busy) return;
      // The new count must not rest on the old opening, also when it is typed before the line is open again.
      enter({ quantity: '', question: undefined, moves: 0, opening: undefined });
      void open();
    },

    /** "C’est la quantité de maintenant" and "Remplacer". */
    confirm() {
      const { notice } = read();
      const before = read().byGap ? undefined : basis;
      return alone(async () => {
        change({ notice: undefined });
        const opening = await open();
        if (!opening) return;
        // Asked after the new opening, so that no move falls between the two. Under the old token the server asks about it.
        if (notice?.kind === 'deja' && before && (await mayHaveMoved(before.jeton))) {
          change({ opening: { ...opening, jeton: before.jeton } });
        }
        if (before) basis = read().opening;
        await deliver();
      });
    },

    /** While nothing is typed, the keeper is counting: he learns of a move, and his count begins anew. */
    async check() {
      const { opening } = read();
      const isIdle = () =>
        read().opening === opening &&
        read().openingState !== 'cours' &&
        !read().busy &&
        !read().question &&
        !read().notice;
      if (!opening || read().quantity !== '' || !isIdle() || !platform.visible()) return;
      const answer = await verifierJetonComptage(opening.jeton).catch(() => undefined);
      if (!answer || !isIdle()) return;
      if (isTrue(answer.jetonPerdu)) {
        change({ moves: read().moves + 1 });
        await open();
      } else if (isTrue(answer.bouge) && answer.jeton && read().quantity === '') {
        change({ opening: { ...opening, jeton: answer.jeton }, moves: read().moves + 1 });
      }
    },
  };
}

const NOTICES: Record<string, (result: ResultatComptage) => Notice> = {
  jeton_perdu: () => ({ kind: 'jeton', text: messageJetonPerdu() }),
  deja_compte: (result) => ({ kind: 'deja', text: alreadyCountedMessage(result) }),
  saisie_remplacee: (result) => ({ kind: 'autre', text: replacedEntryMessage(result) }),
};

/** The entry id stands on the fiche with something else: the next send is another entry. */
const OTHER_VALUE: Notice = {
  kind: 'autre',
  text: 'Cette saisie a déjà été enregistrée avec une autre valeur. Rien n’a été enregistré de plus : rouvrez la ligne et recomptez.',
};

const MOST_GAP = 10_000_000;

/** Whether there is something to send. */
export function isComplete({ byGap, quantity, gap, reason }: CountEntryState): boolean {
  if (!byGap) return quantity !== '';
  const { length } = reason.trim();
  return gap !== '' && gap !== 0 && Math.abs(gap) <= MOST_GAP && length >= 3 && length <= 200;
}
