import { useEffect, useState } from 'react';
import { useGuardedSend } from '../../journal/useGuardedSend';
import { Button } from '../../kit/Button';
import { DocumentLockBlocker } from '../../kit/locks/DocumentLockBlocker';
import { Note, NoteButton } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetHead } from '../../kit/sheets/SheetHead';
import type { Order } from '../../orders/orderRecord';
import { ChoixEntrepot } from './ChoixEntrepot';
import { ConversionBody } from './ConversionBody';
import { ConversionFooter, conversionAlert } from './ConversionFooter';
import type { ConversionResult } from './confirmDelivery';
import type { ConversionPhase } from './conversion';
import { FicheQuantite } from './FicheQuantite';
import { useConversion } from './useConversion';
import '../deliveries.css';

interface TransformerBlSheetProps {
  /** The order as its opener knows it: it is read again. */
  bc: Order;
  onClose: () => void;
  /** The order has its delivery note. Closing the sheet is up to its opener. */
  onFait: (result: ConversionResult) => void;
  /** The order does not wait any more. The sheet stays, and says so. */
  onHorsAttente: () => void;
}

/** Turns a customer's order into a delivery note. */
export function TransformerBlSheet({ bc: listed, onClose, ...opener }: TransformerBlSheetProps) {
  const guard = useGuardedSend(onClose);
  const state = useConversion(listed, opener, guard.busy);
  const { bc, phase, conversion } = state;
  return (
    <DocumentLockBlocker
      docType="order"
      docId={String(listed.id ?? '')}
      relire={conversion.hasChanged}
      title={
        <>
          BC <Num>{bc.number || bc.id}</Num> — <Name>{bc.clientName}</Name>
        </>
      }
      phrases={{
        ouvertPar: 'Ce document est actuellement ouvert par',
        sur: 'sur le poste',
        conseil:
          "Pour éviter les conflits, le traitement est bloqué tant que l'autre poste n'a pas fermé le document. Essayez à nouveau dans quelques instants.",
      }}
      issue={phase.name === 'lecture' ? undefined : phase.message}
      onBlocked={guard.close}
    >
      <TransformerBlContenu {...state} guard={guard} />
    </DocumentLockBlocker>
  );
}

type ContentProps = ReturnType<typeof useConversion> & { guard: ReturnType<typeof useGuardedSend> };

/** What lies over the sheet, for one line. */
type OpenSheet = { name: 'quantity' | 'warehouse'; id: string };

function TransformerBlContenu({ conversion, bc, phase, view, enLigne, guard }: ContentProps) {
  useEffect(() => {
    void conversion.open();
    return conversion.end;
  }, [conversion]);

  const [sheet, setSheet] = useState<OpenSheet>();
  const closeSheet = () => setSheet(undefined);
  const line = view?.lignes.find(({ id }) => id === sheet?.id);
  const reread = () => view && conversion.reread(view);
  const confirm = () => {
    if (view?.confirmer.actif) guard.send(() => conversion.confirm(view, enLigne), { timeoutMs: null });
  };

  return (
    <>
      <BottomSheet
        onClose={guard.close}
        title={
          <SheetHead onClose={guard.close}>
            Transformer en bon de livraison
            {/* Not in the body, which opens at the article that lacks stock. */}
            <span className="sheet-head__sub">
              BC <Num>{bc.number || bc.id}</Num> — <Name>{bc.clientName}</Name>
            </span>
          </SheetHead>
        }
        initialHeightPct={95}
        alerteEntiere
        alerte={view && phase.name === 'pret' && conversionAlert({ phase, view, busy: guard.busy, onReread: reread })}
        footer={
          view ? (
            <ConversionFooter view={view} busy={guard.busy} onCancel={guard.close} onConfirm={confirm} />
          ) : (
            <Button onClick={guard.close}>Annuler</Button>
          )
        }
      >
        {phase.name === 'pret' && view ? (
          <ConversionBody
            conversion={conversion}
            phase={phase}
            view={view}
            busy={guard.busy}
            onReread={reread}
            onQuantity={(id) => setSheet({ name: 'quantity', id })}
            onWarehouse={(id) => setSheet({ name: 'warehouse', id })}
          />
        ) : (
          <Waiting phase={phase} onRetry={conversion.open} />
        )}
      </BottomSheet>
      {phase.name === 'pret' && line && sheet?.name === 'quantity' && (
        <FicheQuantite
          ligne={line}
          info={view?.stock.parLigne.get(line.id)}
          etatStock={phase.stock.etat}
          onClose={closeSheet}
          onValider={(quantity) => {
            conversion.setQuantity(line.id, quantity);
            closeSheet();
          }}
        />
      )}
      {phase.name === 'pret' && line && sheet?.name === 'warehouse' && (
        <ChoixEntrepot
          ligne={line}
          {...phase}
          onClose={closeSheet}
          onChoisir={(warehouseId) => {
            conversion.chooseWarehouse(line.id, warehouseId);
            closeSheet();
          }}
        />
      )}
    </>
  );
}

/** Before the order can be changed. */
function Waiting({ phase, onRetry }: { phase: ConversionPhase; onRetry: () => void }) {
  if (phase.name !== 'refus') return <Note icon="waiting" text="Lecture du bon de commande à jour…" />;
  return (
    <Note
      tone="error"
      className="delivery-lines"
      text={phase.message}
      button={!phase.horsAttente && <NoteButton action={onRetry}>Réessayer</NoteButton>}
    />
  );
}
