import { onTap } from './gestures';
import { Icon } from './icons';
import { Note, NoteButton } from './Note';

/** One of several things that are wrong at once. */
export interface FormNotice {
  /** Unique in its list. */
  cle: string;
  niveau: 'erreur' | 'avertissement';
  message: string;
  action?: { libelle: string; onClick: () => void };
  /** Extra attributes for the notice's own box. */
  marque?: Readonly<Record<`data-${string}`, string>>;
}

export interface BandeauAvisProps {
  avis: readonly FormNotice[];
  deplies: boolean;
  /** The user folds or unfolds them. */
  onBasculer: () => void;
}

const TONES = { erreur: 'error', avertissement: 'warning' } as const;

/** Notices that would fill a small screen: folded, one line tells the first and how many more there are. */
export function BandeauAvis({ avis, deplies, onBasculer }: BandeauAvisProps) {
  const [first, ...others] = avis;
  if (!first) return null;
  const tone = avis.some(({ niveau }) => niveau === 'erreur') ? 'error' : 'warning';
  return (
    <div className="notices">
      <div className={`note note--${tone} notices__line`} role={tone === 'error' ? 'alert' : 'status'}>
        <button type="button" className="notices__toggle tap" aria-expanded={deplies} onClick={onTap(onBasculer, 8)}>
          <Icon name="warning" />
          <span className="cut">{deplies ? 'Masquer les avis' : first.message}</span>
          {!deplies && others.length > 0 && <span className="num">+{others.length}</span>}
          <Icon name={deplies ? 'fold' : 'unfold'} />
        </button>
        {!deplies && <NoticeAction {...first} />}
      </div>
      {deplies &&
        avis.map((notice) => (
          <div key={notice.cle} {...notice.marque}>
            <Note tone={TONES[notice.niveau]} text={notice.message} button={<NoticeAction {...notice} />} />
          </div>
        ))}
    </div>
  );
}

const NoticeAction = ({ action }: FormNotice) =>
  action && <NoteButton action={action.onClick}>{action.libelle}</NoteButton>;
