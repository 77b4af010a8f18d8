import { useState } from 'react';
import { IconButton } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { formatAriary } from '../kit/formats';
import { onTap } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { Note, NoteButton } from '../kit/Note';
import { Name, Num } from '../kit/Num';
import { UNREADABLE_ANSWER } from '../kit/reads/erreurLecture';
import { useRead } from '../kit/reads/useRead';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { apiRequest } from '../link/apiRequest';
import { type ClientCeilings, countEntries, type EncoursBreakdown, gaugeFigures } from './ceilings';
import { type Accent, EncoursBreakdownSections } from './EncoursBreakdownSection';
import './ClientEncoursSheet.css';

interface ClientEncoursSheetProps {
  clientId: string;
  clientName?: string;
  onClose: () => void;
}

/** Where a customer stands against his ceilings, and what his debt is made of. */
export function ClientEncoursSheet({ clientId, clientName, onClose }: ClientEncoursSheetProps) {
  const { data, reading, error, refresh } = useRead({
    of: clientId,
    read: () => readCeilings(clientId),
    failure: 'Erreur de calcul',
  });
  const [unfolded, setUnfolded] = useState(false);
  return (
    <BottomSheet
      onClose={onClose}
      title={
        clientName ? (
          <>
            Encours · <Name>{clientName}</Name>
          </>
        ) : (
          'Encours client'
        )
      }
      initialHeightPct={92}
    >
      {reading ? (
        <Note icon="waiting" text="Calcul des encours…" />
      ) : error !== null ? (
        <Note tone="error" text={error} button={<NoteButton action={refresh}>Réessayer</NoteButton>} />
      ) : (
        data && <EncoursBody ceilings={data} onRefresh={refresh} unfolded={unfolded} setUnfolded={setUnfolded} />
      )}
    </BottomSheet>
  );
}

/** No order is under way: the customer is compared as he stands. */
async function readCeilings(clientId: string): Promise<ClientCeilings> {
  const ceilings = await apiRequest<ClientCeilings | null>('/_operations/client-ceilings', {
    method: 'POST',
    body: { clientId, orderMerchandiseAmount: 0, orderPackagingAmount: 0, detail: true },
  });
  // Without a debt, the sheet would say that every limit is kept.
  if (!Number.isFinite(ceilings?.totalOutstanding)) throw new Error(UNREADABLE_ANSWER);
  return ceilings!;
}

interface EncoursBodyProps {
  ceilings: ClientCeilings;
  onRefresh: () => unknown;
  /** Outlives a refresh. */
  unfolded: boolean;
  setUnfolded: (unfolded: boolean) => void;
}

function EncoursBody({ ceilings, onRefresh, unfolded, setUnfolded }: EncoursBodyProps) {
  const { merchandiseExceeded, packagingExceeded, bordereauLimitExceeded, totalOutstanding, breakdown } = ceilings;
  const isOver = merchandiseExceeded || packagingExceeded || bordereauLimitExceeded;
  return (
    <>
      <Note
        tone={isOver ? 'error' : 'info'}
        icon={isOver ? 'warning' : 'success'}
        title={isOver ? 'Plafond dépassé' : 'Encours dans les limites'}
        text={
          <>
            Total encours : <Num>{formatAriary(totalOutstanding)}</Num>
          </>
        }
        button={<IconButton icon="refresh" label="Rafraîchir" className="encours__refresh" onClick={onRefresh} />}
      />
      <Ceilings ceilings={ceilings} />
      {breakdown && <Breakdown breakdown={breakdown} unfolded={unfolded} setUnfolded={setUnfolded} />}
    </>
  );
}

// ---------- Gauges ----------

function Ceilings({ ceilings }: { ceilings: ClientCeilings }) {
  const { merchandiseOutstanding, packagingOutstanding, activeBordereauCount } = ceilings;
  const gauges: GaugeProps[] = [
    {
      label: 'NU / Marchandise',
      outstanding: merchandiseOutstanding,
      ceiling: ceilings.merchandiseCeiling,
      exceeded: ceilings.merchandiseExceeded,
      accent: 'blue',
    },
    {
      label: 'Emballage',
      outstanding: packagingOutstanding,
      ceiling: ceilings.packagingCeiling,
      exceeded: ceilings.packagingExceeded,
      accent: 'amber',
    },
    {
      label: 'Bordereaux en cours',
      outstanding: activeBordereauCount,
      ceiling: ceilings.activeBordereauLimit,
      exceeded: ceilings.bordereauLimitExceeded,
      accent: 'purple',
      isCount: true,
    },
  ];
  const drawn = gauges.filter(({ ceiling }) => ceiling != null);
  if (drawn.length > 0) return drawn.map((gauge) => <CeilingGauge key={gauge.label} {...gauge} />);
  return (
    <div className="card card--pad">
      <p>Aucun plafond ni limite de bordereau définie. </p>
      <dl className="facts">
        <div>
          <dt>Encours NU :</dt>
          <dd>
            <Num>{formatAriary(merchandiseOutstanding)}</Num>
          </dd>
        </div>
        <div>
          <dt>Encours Emballage :</dt>
          <dd>
            <Num>{formatAriary(packagingOutstanding)}</Num>
          </dd>
        </div>
        <div>
          <dt>Bordereaux actifs :</dt>
          <dd>
            <Num>{activeBordereauCount}</Num>
          </dd>
        </div>
      </dl>
    </div>
  );
}

interface GaugeProps {
  label: string;
  outstanding: number;
  ceiling: number | null;
  /** The server computer's verdict, which may know of more than the two figures. */
  exceeded: boolean;
  accent: Accent;
  /** Of slips instead of money. */
  isCount?: boolean;
}

function CeilingGauge({ label, outstanding, ceiling, exceeded, accent, isCount = false }: GaugeProps) {
  const limit = ceiling ?? 0;
  const { fill, level, available, excess } = gaugeFigures(outstanding, limit);
  const value = (figure: number) => (isCount ? figure : formatAriary(figure));
  return (
    <section className={`card gauge accent--${accent}`}>
      <div className="gauge__head">
        <h3 className="gauge__label">{label}</h3>
        <Chip tone={exceeded ? 'danger' : 'success'}>{exceeded ? '⚠ DÉPASSÉ' : '✓ OK'}</Chip>
      </div>
      <div className="figures">
        <Figure label="Encours" value={value(outstanding)} className="gauge__outstanding" />
        <Figure label="Plafond" value={value(limit)} className="gauge__ceiling" />
        <Figure label="Disponible" value={value(available)} className="is-success" />
      </div>
      <div className="gauge__fill">
        <span className="gauge__bar">
          <span className={`gauge__level gauge__level--${level}`} style={{ width: `${fill}%` }} />
        </span>
        <Num>{Math.round(fill)}%</Num>
      </div>
      {excess > 0 && (
        <p className="gauge__excess">À injecter : {isCount ? `${excess} bord.` : <Num>{formatAriary(excess)}</Num>}</p>
      )}
    </section>
  );
}

const Figure = ({ label, value, className }: { label: string; value: string | number; className: string }) => (
  <span className="figure">
    <span className="caps">{label}</span>
    <span className={`figure__value ${className}`}>{value}</span>
  </span>
);

// ---------- Breakdown ----------

interface BreakdownProps {
  breakdown: EncoursBreakdown;
  unfolded: boolean;
  setUnfolded: (unfolded: boolean) => void;
}

function Breakdown({ breakdown, unfolded, setUnfolded }: BreakdownProps) {
  const { totals } = breakdown;
  const count = countEntries(breakdown);
  if (count === 0) return null;
  return (
    <section className="card card--pad">
      <button
        type="button"
        className="encours__fold tap"
        aria-expanded={unfolded}
        onClick={onTap(() => setUnfolded(!unfolded), 6)}
      >
        <Icon name={unfolded ? 'fold' : 'unfold'} />
        <b className="encours__count">{`Détail (${count} lignes)`}</b>
        <span className="encours__totals">
          <span className="is-info">
            B <Num>{formatAriary(totals.slipsMerch + totals.slipsPkg)}</Num>
          </span>
          <span className="encours__notes">
            BL <Num>{formatAriary(totals.pendingBlsMerch + totals.pendingBlsPkg)}</Num>
          </span>
        </span>
      </button>
      {unfolded && <EncoursBreakdownSections breakdown={breakdown} />}
    </section>
  );
}
