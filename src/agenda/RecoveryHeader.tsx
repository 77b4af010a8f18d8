import { Button } from '../kit/Button';
import { formatAriary, formatAriaryCompact } from '../kit/formats';
import { onTap, vibrate } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { KpiTile } from '../kit/KpiTile';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { Note, NoteButton } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { nettoyerMessage } from '../kit/reads/erreurLecture';
import type { Treasury } from '../treasury/treasuryRecord';
import type { RecoveryFigures } from './recoveryAgenda';
import type { TodayCollections } from './useTodayCollections';

interface MyRecoveryHeaderProps {
  collections: TodayCollections;
  /** What is still due today, once the slips were read. */
  dueToday?: { total: number; count: number };
  figures: RecoveryFigures;
  onOpenTreasury: () => void;
  onOpenReport: () => void;
}

/** The collector's day: his cash box, what is due, what is collected and what remains. */
export function MyRecoveryHeader({
  collections,
  dueToday,
  figures: { remaining, rate },
  onOpenTreasury,
  onOpenReport,
}: MyRecoveryHeaderProps) {
  const { myCashTreasury, collectedToday, isRead, error, reload } = collections;
  const isKnown = isRead && error === null;
  return (
    <>
      {myCashTreasury || isKnown ? (
        <TreasuryLine treasury={myCashTreasury} onOpen={onOpenTreasury} />
      ) : (
        error === null && <ListSkeleton rows={1} />
      )}
      <div className="kpis kpis--three my-day">
        <KpiTile
          label="À recouvrer"
          value={dueToday && formatAriaryCompact(dueToday.total)}
          text={dueToday && `${dueToday.count} bord.`}
          valueTone="brand"
        />
        <KpiTile
          label="Encaissé"
          value={isKnown ? formatAriaryCompact(collectedToday) : undefined}
          text={isKnown && rate !== undefined && <Num>{rate} %</Num>}
          valueTone="success"
        />
        <KpiTile
          label="Reste"
          value={remaining === undefined ? undefined : formatAriaryCompact(remaining)}
          valueTone="warning"
        />
      </div>
      {error !== null && (
        <Note
          tone="error"
          text={`Encaissé du jour non lu (${nettoyerMessage(error)}).`}
          button={<NoteButton action={reload}>Réessayer</NoteButton>}
        />
      )}
      <Button
        icon="reports"
        onClick={() => {
          vibrate(15);
          onOpenReport();
        }}
      >
        Rapport du jour
      </Button>
    </>
  );
}

function TreasuryLine({ treasury, onOpen }: { treasury?: Treasury; onOpen: () => void }) {
  return (
    <button type="button" className="card card--row my-treasury tap" onClick={onTap(onOpen, 8)}>
      <span className={treasury ? 'tile' : 'tile tile--warning'}>
        <Icon name={treasury ? 'treasury' : 'warning'} />
      </span>
      <span className="action__text">
        <span className={treasury ? 'action__sub' : 'action__label'}>
          {treasury ? 'Ma caisse' : 'Ouvrez votre caisse'}
        </span>
        {treasury ? (
          <b className="clamp-2">
            <Name>{treasury.name}</Name>
          </b>
        ) : (
          <span className="action__sub">Aucune caisse espèces ouverte — toucher pour aller à la trésorerie</span>
        )}
      </span>
      {treasury && (
        <span className="my-treasury__balance">
          <span className="action__sub">Solde</span>
          <b>
            <Num>{formatAriary(treasury.balance)}</Num>
          </b>
        </span>
      )}
      <Icon name="next" className="is-muted" />
    </button>
  );
}
