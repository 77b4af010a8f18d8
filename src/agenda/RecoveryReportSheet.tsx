import { type ReactNode, useState } from 'react';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { DetailSection } from '../kit/DetailSection';
import { formatAriary } from '../kit/formats';
import { KpiTile } from '../kit/KpiTile';
import { Note, NoteButton } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { nettoyerMessage } from '../kit/reads/erreurLecture';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import type { RecoveryFigures } from './recoveryAgenda';
import type { TodayCollections } from './useTodayCollections';

type ReportPaper = '58mm' | '88mm';

interface RecoveryReportSheetProps {
  collections: TodayCollections;
  /** Unknown until the slips were read. */
  figures: RecoveryFigures;
  /** Why the slips could not be read. */
  slipsError: string | null;
  onRetrySlips: () => void;
  /** Only for those who may. */
  onPrint?: (paper: ReportPaper) => void;
  onClose: () => void;
}

/** The collector's day in full, to be printed. */
export function RecoveryReportSheet({
  collections,
  figures: { remaining, rate },
  slipsError,
  onRetrySlips,
  onPrint,
  onClose,
}: RecoveryReportSheetProps) {
  const { treasury, collectedToday, entriesCount, byMode, byClient, isRead, error, reload } = collections;
  const slipsReady = remaining !== undefined;
  const clientCount = byClient.length;
  const whenNone = isRead ? "Aucun encaissement aujourd'hui." : error === null ? 'Chargement…' : '—';
  return (
    <BottomSheet
      onClose={onClose}
      title="Rapport du jour"
      initialHeightPct={88}
      footer={onPrint && slipsReady && isRead && error === null && <PrintChoice onPrint={onPrint} />}
    >
      {!slipsReady &&
        (slipsError === null ? (
          <Note
            tone="warning"
            role="alert"
            text="Bordereaux en cours de lecture : le reste à recouvrer n’est pas encore connu."
          />
        ) : (
          <Note
            tone="error"
            text={`Bordereaux non chargés (${nettoyerMessage(slipsError)}) : le reste à recouvrer est inconnu. Réessayez.`}
            button={<NoteButton action={onRetrySlips}>Réessayer</NoteButton>}
          />
        ))}
      {error !== null && (
        <Note
          tone="error"
          text={`Les encaissements du jour n’ont pas pu être lus (${nettoyerMessage(error)}) : les chiffres ci-dessous sont incomplets.`}
          button={<NoteButton action={reload}>Réessayer</NoteButton>}
        />
      )}
      <div className="kpis">
        <KpiTile
          label="Total encaissé"
          value={isRead ? formatAriary(collectedToday) : undefined}
          icon="money-in"
          tone="success"
          valueTone="success"
        />
        <KpiTile
          label="Reste à recouvrer"
          value={slipsReady ? formatAriary(remaining) : undefined}
          icon="clock"
          tone="warning"
          valueTone="warning"
        />
      </div>
      <div>
        <p className="report__line">
          <span>
            {'Caisse : '}
            {treasury ? <Name>{treasury.name}</Name> : <span>{isRead ? '— aucune —' : '—'}</span>}
          </span>
          <span>
            {'Taux : '}
            <Num>{isRead && rate !== undefined ? `${rate} %` : '—'}</Num>
          </span>
        </p>
        {isRead && (
          <p className="report__line">
            <span>{clientCount > 1 ? `${clientCount} clients recouvrés` : `${clientCount} client recouvré`}</span>
            <span>{entriesCount > 1 ? `${entriesCount} encaissements` : `${entriesCount} encaissement`}</span>
          </p>
        )}
      </div>
      <CollectionList
        title="Encaissé par mode"
        whenNone={whenNone}
        rows={byMode.map(({ method, label, ...sums }) => ({ id: method, name: label, ...sums }))}
      />
      <CollectionList
        title="Encaissé par client"
        whenNone={whenNone}
        rows={byClient.map(({ clientName, ...sums }) => ({
          id: clientName,
          name: clientName ? <Name>{clientName}</Name> : 'Sans client',
          ...sums,
        }))}
      />
    </BottomSheet>
  );
}

/** The paper is asked for in place of the button. */
function PrintChoice({ onPrint }: { onPrint: (paper: ReportPaper) => void }) {
  const [isChoosing, setChoosing] = useState(false);
  if (!isChoosing) {
    return (
      <Button look="main" icon="print" onClick={() => setChoosing(true)}>
        Imprimer le rapport
      </Button>
    );
  }
  const print = (paper: ReportPaper) => () => {
    setChoosing(false);
    onPrint(paper);
  };
  return (
    <div className="buttons">
      <Button onClick={print('58mm')}>58 mm</Button>
      <Button onClick={print('88mm')}>88 mm</Button>
      <Button onClick={() => setChoosing(false)}>Annuler</Button>
    </div>
  );
}

interface CollectionListProps {
  title: string;
  /** In place of rows. */
  whenNone: string;
  rows: { id: string; name: ReactNode; count: number; amount: number }[];
}

const CollectionList = ({ title, whenNone, rows }: CollectionListProps) => (
  <DetailSection title={title}>
    {rows.length === 0 && <p className="report__line is-soft">{whenNone}</p>}
    <ul className="report__rows">
      {rows.map(({ id, name, count, amount }) => (
        <li key={id} className="report__line">
          <span>{name}</span>
          <Chip>{count}</Chip>
          <b>
            <Num>{formatAriary(amount)}</Num>
          </b>
        </li>
      ))}
    </ul>
  </DetailSection>
);
