import { useMemo, useState } from 'react';
import { useParams } from 'react-router';
import { Button } from '../../kit/Button';
import { EmptyState } from '../../kit/EmptyState';
import { formatNombre } from '../../kit/formats';
import { ListSkeleton } from '../../kit/lists/ListSkeleton';
import { LongList } from '../../kit/lists/LongList';
import { PullToRefresh } from '../../kit/lists/PullToRefresh';
import { Name, Num } from '../../kit/Num';
import { useOnline } from '../../kit/online';
import { PageHeader } from '../../kit/PageHeader';
import { useRead } from '../../kit/reads/useRead';
import { useBackToList, useFicheEditing } from '../ficheEditing';
import { ReadFailure } from '../ReadFailure';
import { usePackageSize } from '../usePackageSize';
import { CountLineCard } from './CountLineCard';
import { CountTools } from './CountTools';
import { type FicheInventaire, type LigneInventaire, lireFicheInventaire, type PaniersEnAttente } from './comptageApi';
import type { CountOutcome } from './countEntry';
import {
  type CountFilter,
  compterLignes,
  filtrerLignes,
  lineAfter,
  replaceLines,
  stockVisible,
  totalPaniers,
} from './countLines';
import { EditeurComptage } from './EditeurComptage';

/** One inventory fiche, counted line by line. */
export function InventaireFiche() {
  const { id = '' } = useParams();
  return <CountFichePage key={id} id={id} />;
}

interface CountFiche {
  fiche: FicheInventaire;
  lines: readonly LigneInventaire[];
  /** Goes with each count: the answer brings what colleagues have counted since. */
  version: number;
}

async function readCountFiche(id: string): Promise<CountFiche> {
  const { fiche, lignes, versionLignes } = await lireFicheInventaire(id);
  return { fiche, lines: lignes, version: Number(versionLignes ?? fiche.versionLignes) || 0 };
}

/** The lines with a recorded entry, and with what colleagues have counted meanwhile. */
const withOutcome = (lines: readonly LigneInventaire[], { ligne, lignesChangees }: CountOutcome) =>
  replaceLines(lines, ligne ? [...lignesChangees, ligne] : lignesChangees);

const LINES_AT_ONCE = 150;
const NO_LINES: readonly LigneInventaire[] = [];

function CountFichePage({ id }: { id: string }) {
  const { online } = useOnline();
  const read = useRead({ of: id, read: () => readCountFiche(id) });
  const [filter, setFilter] = useState<CountFilter>({ tab: 'a_compter', search: '' });
  const [visible, setVisible] = useState(LINES_AT_ONCE);
  const { edited, edit, moveOn, isSending, onSend } = useFicheEditing();
  /** As each line was last opened here. */
  const [baskets, setBaskets] = useState<Readonly<Record<string, PaniersEnAttente | null | undefined>>>({});
  const packageSize = usePackageSize();
  const onBack = useBackToList('/inventaire');

  const { fiche, lines = NO_LINES, version = 0 } = read.data ?? {};
  const isClosed = fiche !== undefined && fiche.status !== 'draft' && fiche.status !== 'in_progress';
  const counts = useMemo(() => compterLignes(lines), [lines]);
  const seesStock = useMemo(() => stockVisible(lines), [lines]);
  const filtered = useMemo(() => filtrerLignes(lines, filter), [lines, filter]);

  const choose = (changes: Partial<CountFilter>) => {
    if (isSending()) return;
    setFilter({ ...filter, ...changes });
    setVisible(LINES_AT_ONCE);
  };
  const takeIn = (from: string, outcome: CountOutcome, suivant: boolean) => {
    const isSkipped = !outcome.ligne && outcome.lignesChangees.length === 0;
    const after = isSkipped ? filtered : filtrerLignes(withOutcome(lines, outcome), filter);
    const next = suivant ? lineAfter(from, filtered, after) : undefined;
    if (!isSkipped) {
      read.change((fiche) => ({
        ...fiche,
        lines: withOutcome(fiche.lines, outcome),
        version: outcome.version ?? fiche.version,
      }));
    }
    if (next && after.indexOf(next) >= visible) setVisible(visible + LINES_AT_ONCE);
    moveOn(from, next?.id);
  };

  const cards = (some: readonly LigneInventaire[]) => (
    <LongList items={some} heightPx={84}>
      {(line) => (
        <CountLineCard
          key={line.id}
          line={line}
          online={online}
          isClosed={isClosed}
          seesStock={seesStock}
          inBaskets={totalPaniers(baskets[line.id] ?? line.comptage?.paniers)}
          onOpen={edit}
        />
      )}
    </LongList>
  );
  const shown = filtered.slice(0, visible);
  const rank = isClosed ? -1 : shown.findIndex((line) => line.id === edited);
  const open = shown[rank];

  return (
    <main className="page">
      <PageHeader
        title={fiche ? <Num>{fiche.number}</Num> : 'Inventaire'}
        subtitle={
          fiche && (
            <>
              <Name>{fiche.warehouseName ?? ''}</Name>
              {` · ${formatNombre(counts.comptes)} / ${formatNombre(counts.tous)} comptés`}
            </>
          )
        }
        showBack
        onBack={onBack}
      />
      <CountTools
        online={online}
        isOpen={fiche !== undefined && !isClosed}
        seesStock={lines.length > 0 ? seesStock : undefined}
        counts={fiche && counts}
        filter={filter}
        onFilter={choose}
      />
      <PullToRefresh
        onRefresh={() => !isSending() && read.refresh()}
        className={fiche && shown.length === 0 ? 'scroll--centre' : 'list'}
      >
        {read.error !== null ? (
          <ReadFailure read={read} />
        ) : !fiche ? (
          <ListSkeleton />
        ) : (
          <>
            {shown.length === 0 && <NoLine {...filter} />}
            {cards(open ? shown.slice(0, rank) : shown)}
            {open && (
              <EditeurComptage
                key={open.id}
                sheetId={id}
                ligne={open}
                colis={packageSize(open)}
                enLigne={online}
                version={version}
                onFait={(outcome, suivant) => takeIn(open.id, outcome, suivant)}
                onFermer={() => {
                  edit();
                  void read.refresh();
                }}
                onOuverte={({ paniers }) => setBaskets((seen) => ({ ...seen, [open.id]: paniers }))}
                onSend={onSend}
              />
            )}
            {open && cards(shown.slice(rank + 1))}
            {filtered.length > visible && (
              <Button onClick={() => setVisible(visible + LINES_AT_ONCE)}>
                {`Afficher la suite (${formatNombre(filtered.length - visible)})`}
              </Button>
            )}
            <p className="entry-only">
              Vous saisissez, le bureau valide. Rien n’est appliqué au stock depuis le téléphone.
            </p>
          </>
        )}
      </PullToRefresh>
    </main>
  );
}

function NoLine({ tab, search }: CountFilter) {
  const isSearch = search.trim() !== '';
  if (tab === 'a_compter' && !isSearch) return <EmptyState icon="success" title="Tout est compté" />;
  return (
    <EmptyState
      icon="search"
      title="Aucun article"
      message={isSearch && 'Aucun article ne correspond à cette recherche.'}
    />
  );
}
