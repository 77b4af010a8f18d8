import { type ReactNode, useEffect, useState } from 'react';
import { Button } from '../../kit/Button';
import { EmptyState } from '../../kit/EmptyState';
import { RadioRows } from '../../kit/fields/RadioRows';
import { formatAriary } from '../../kit/formats';
import { LongList } from '../../kit/lists/LongList';
import { Note, NoteButton } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { useRead } from '../../kit/reads/useRead';
import { useScreenState } from '../../kit/screenState';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import { readWarehouses, useWarehouse } from '../../kit/warehouses';
import type { DocumentLine } from '../../orders/orderRecord';
import { unreadableWarehousesText } from '../order-form/purchaseNotices';
import { SheetSubtitle } from '../order-form/SheetSubtitle';
import { findWarehouse, planDestinationWarehouses, warehouseLabel } from '../order-lines/destinationWarehouse';
import type { Supplier } from '../supplierRecord';
import { ReplenishLineRow } from './ReplenishLineRow';
import { estimatedTotal, orderedOf, type ReplenishMode } from './replenishment';
import { createReplenishSession, type Replenishment, type ReplenishSession } from './replenishSession';

interface AutoReplenishSheetProps {
  supplier: Pick<Supplier, 'id' | 'name'>;
  onClose: () => void;
  /** What a new order begins with. */
  onConfirm: (lines: readonly DocumentLine[], warehouseId: string) => void;
}

const MODES: readonly { value: ReplenishMode; label: string; help: string }[] = [
  { value: 'toMax', label: 'Compléter au max', help: "Remplit jusqu'au stock maximum" },
  { value: 'toMin', label: 'Compléter au min', help: 'Urgences uniquement (sous min)' },
  { value: 'custom', label: 'Seuil personnalisé', help: 'Définir un % de remplissage' },
];

/** Works out what runs short in a warehouse, and hands it on to a new order. */
export function AutoReplenishSheet({ supplier, onClose, onConfirm }: AutoReplenishSheetProps) {
  const [session] = useState(() => createReplenishSession(supplier));
  const state = useScreenState(session);
  useEffect(() => session.open(), [session]);
  const { mode, percent, isCalculating, proposal } = state;
  const warehouses = useDestinations();
  const warehouseId = state.warehouseId ?? warehouses.plan.defautId;
  const warehouse = warehouseLabel(findWarehouse(warehouses.all, warehouseId), warehouseId);
  const ordered = orderedOf(proposal?.lines ?? []);

  const close = () => (isCalculating ? false : onClose());
  const create = () => {
    const lines = session.orderLines();
    if (lines) onConfirm(lines, warehouseId);
  };

  return (
    <BottomSheet
      onClose={close}
      title="Réapprovisionnement automatique"
      initialHeightPct={95}
      alerteEntiere
      alerte={state.alert}
      footer={
        <>
          {proposal !== null && proposal.lines.length > 0 && (
            <dl className="replenish-total">
              <dt>Articles</dt>
              <dd>
                <Num>{ordered.length}</Num>
              </dd>
              <dt>Total estimé</dt>
              <dd>
                <b>
                  <Num>{formatAriary(estimatedTotal(ordered))}</Num>
                </b>
              </dd>
            </dl>
          )}
          <SheetButtons busy={isCalculating} onCancel={close}>
            <Button look="main" disabled={isCalculating || ordered.length === 0} onClick={create}>
              {`Créer le BC (${ordered.length})`}
            </Button>
          </SheetButtons>
        </>
      }
    >
      <p className="subject__line">
        <SheetSubtitle
          parts={[
            <Name key="supplier">{supplier.name}</Name>,
            <span key="purpose">Calcule les quantités à commander selon les seuils min/max.</span>,
          ]}
        />
      </p>
      <Section title="Entrepôt du bon">
        {warehouses.notes}
        <RadioRows
          label="Entrepôt du bon"
          options={warehouses.plan.options.map(({ entrepot }) => ({
            value: String(entrepot.id),
            label: <Name>{warehouseLabel(entrepot)}</Name>,
          }))}
          value={warehouseId}
          onChange={(chosen) => session.choose({ warehouseId: chosen })}
        />
      </Section>
      <Section title="Mode de calcul">
        <RadioRows
          label="Mode de calcul"
          options={MODES}
          value={mode}
          onChange={(chosen) => session.choose({ mode: chosen })}
        />
        {mode === 'custom' && (
          <div className="replenish-share">
            <label>
              {`Seuil (${percent}%)`}
              <input
                type="range"
                min={0}
                max={100}
                step={5}
                value={percent}
                onChange={(e) => session.choose({ percent: Number(e.target.value) })}
              />
            </label>
            <p className="field__help">{`Recommander quand stock projeté < ${percent}% du max`}</p>
          </div>
        )}
      </Section>
      <Button
        look={proposal ? undefined : 'accent'}
        icon="refresh"
        busy={isCalculating}
        disabled={!warehouseId}
        onClick={() => session.calculate(warehouseId, warehouse)}
      >
        {isCalculating ? 'Calcul en cours…' : proposal ? 'Recalculer' : 'Calculer les besoins'}
      </Button>
      {proposal && <Proposal session={session} state={{ ...state, proposal }} warehouse={warehouse} />}
    </BottomSheet>
  );
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section>
    <h3 className="field__label">{title}</h3>
    {children}
  </section>
);

/** For which warehouses the user may order. */
function useDestinations() {
  const { warehouseId: activeId, allWarehouses, allowedWarehouseIds: allowedIds } = useWarehouse();
  const list = useRead({ of: 'warehouses', read: readWarehouses });
  const { data: all = allWarehouses, error, cause, refresh } = list;
  const plan = planDestinationWarehouses({ warehouses: all, allowedIds, currentId: null, activeId });
  const notes = (
    <>
      {plan.exclus.length > 0 && <p className="field__help">Les entrepôts d’emballages vides ne sont pas proposés.</p>}
      {all.length > 0 && plan.options.length === 0 && (
        <p className="field__help">
          Aucun entrepôt de marchandise n’est proposé à ce compte : demandez à un administrateur de vous en attribuer
          un.
        </p>
      )}
      {all.length === 0 && error !== null && (
        <Note
          tone="error"
          text={unreadableWarehousesText(texteErreurLecture(cause))}
          button={<NoteButton action={refresh}>Réessayer</NoteButton>}
        />
      )}
    </>
  );
  return { all, plan, notes };
}

interface ProposalProps {
  session: ReplenishSession;
  state: Replenishment & { proposal: NonNullable<Replenishment['proposal']> };
  warehouse: string;
}

/** Usual height of a line. */
const LINE_HEIGHT_PX = 170;

function Proposal({ session, state, warehouse }: ProposalProps) {
  const { proposal, closedNotice, isCalculating, recalculating } = state;
  const { lines, closed } = proposal;
  return (
    <section ref={show} className="replenish-found">
      {closedNotice && <Note tone="warning" text={closedNotice} />}
      <h3 className="field__label">{`Articles à commander (${orderedOf(lines).length})`}</h3>
      {lines.length === 0 ? (
        <NothingToOrder closed={closed} warehouse={warehouse} />
      ) : (
        <fieldset disabled={isCalculating}>
          <ul>
            <LongList items={lines} heightPx={LINE_HEIGHT_PX}>
              {(line) => (
                <ReplenishLineRow
                  key={line.productId}
                  line={line}
                  isRecalculating={recalculating.includes(line.productId)}
                  onUpdateQty={session.setQuantity}
                  onRemove={session.remove}
                  onRecalc={session.recalculate}
                />
              )}
            </LongList>
          </ul>
        </fieldset>
      )}
    </section>
  );
}

/** The first answer stands below what was asked: it comes into sight. */
const show = (section: HTMLElement | null): void => section?.scrollIntoView({ block: 'start' });

const NothingToOrder = ({ closed, warehouse }: { closed: number; warehouse: string }) =>
  closed > 0 ? (
    <EmptyState
      icon="lock"
      title="Aucun article à proposer"
      message={`${closed} article(s) à réapprovisionner, mais leur achat est fermé pour l’entrepôt du bon « ${warehouse} » : ouvrez l’achat de cet entrepôt dans la fiche produit (bouton « Achats »), puis recalculez.`}
    />
  ) : (
    <EmptyState
      icon="success"
      ton="success"
      title="Aucun besoin de réapprovisionnement"
      message="Tous les articles sont au-dessus du seuil cible."
    />
  );
