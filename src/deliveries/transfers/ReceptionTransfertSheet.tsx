import { type ReactNode, useState } from 'react';
import { useSheetWrite, type WritingSheet } from '../../journal/useSheetWrite';
import { Button } from '../../kit/Button';
import { formatAriary, formatDateHeureComplete, formatNombre } from '../../kit/formats';
import { BACK } from '../../kit/homonyms';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { usePermissions } from '../../shell/rights';
import { receiveTransfer } from './receiveTransfer';
import { type StockTransfer, transferUnits } from './stockTransfer';
import { TransferKind } from './TransferKind';
import { TransferLines } from './TransferLines';

interface ReceptionTransfertSheetProps extends WritingSheet {
  transfer: StockTransfer;
}

const RIGHT = 'warehouses:receive_transfer';

/** Receives a whole transfer into the stock of its destination. */
export function ReceptionTransfertSheet({ transfer: given, ...sheet }: ReceptionTransfertSheetProps) {
  const [transfer, show] = useState(given);
  const { busy, alert, write, close } = useSheetWrite({
    ...sheet,
    failure: 'Erreur lors de la réception',
    timeoutText: 'Délai dépassé — réessayez',
  });
  const { can } = usePermissions();
  const mayReceive = can(RIGHT);

  const confirm = () =>
    write(transfer.id, async (press) => {
      if (!can(RIGHT)) throw new Error("Vous n'avez pas la permission de réceptionner les transferts.");
      return receiveTransfer(press, transfer, show);
    });

  const { number, fromWarehouseName, toWarehouseName, notes } = transfer;
  const source = <Name>{fromWarehouseName || '—'}</Name>;
  const destination = <Name>{toWarehouseName || '—'}</Name>;
  return (
    <BottomSheet
      onClose={close}
      title="Réceptionner le transfert"
      initialHeightPct={92}
      footer={
        <div className="buttons">
          <Button disabled={busy} onClick={close}>
            {BACK}
          </Button>
          <Button look="accent" busy={busy} disabled={!mayReceive} onClick={confirm}>
            {busy ? 'Réception…' : 'Confirmer'}
          </Button>
        </div>
      }
    >
      <p className="subject">
        <Num>{number}</Num> · {source} <span className="onward">→</span> <b>{destination}</b>
      </p>
      {!mayReceive && (
        <Note tone="error" text="Vous n'avez pas la permission de réceptionner les transferts dans cet entrepôt." />
      )}
      {alert && <Note tone="error" text={alert} />}
      <Summary transfer={transfer} source={source} destination={destination} />
      <TransferLines transfer={transfer} />
      {notes?.trim() && (
        <section className="card card--pad">
          <h3 className="card__title">Notes</h3>
          <p className="delivery-lines">
            <Name>{notes}</Name>
          </p>
        </section>
      )}
      <Effects destination={destination} />
    </BottomSheet>
  );
}

interface Places {
  source: ReactNode;
  destination: ReactNode;
}

function Summary({ transfer, source, destination }: { transfer: StockTransfer } & Places) {
  const { number, validatedAt, validatedByName, totalAmount } = transfer;
  return (
    <dl className="card card--pad facts delivery-facts">
      <div>
        <dt>Document</dt>
        <dd>
          <TransferKind transfer={transfer} /> <Num>{number}</Num>
        </dd>
      </div>
      <div>
        <dt>Source</dt>
        <dd>{source}</dd>
      </div>
      <div>
        <dt>Destination</dt>
        <dd>{destination}</dd>
      </div>
      <div>
        <dt>Validé le</dt>
        <dd>
          <Num>{formatDateHeureComplete(validatedAt)}</Num>
          {validatedByName && (
            <>
              {' par '}
              <Name>{validatedByName}</Name>
            </>
          )}
        </dd>
      </div>
      <div className="facts__sum">
        <dt>Total</dt>
        <dd>
          <Num>{`${formatNombre(transferUnits(transfer), 2)} u`}</Num>
          {' · '}
          <Num>{formatAriary(totalAmount)}</Num>
        </dd>
      </div>
    </dl>
  );
}

const Effects = ({ destination }: Pick<Places, 'destination'>) => (
  <Note
    tone="info"
    title="Effets de la réception :"
    text={
      <ul className="delivery-effects">
        <li>
          Le stock réel de <strong>{destination}</strong> sera incrémenté
        </li>
        <li>
          Le statut du transfert passera à <strong>« Reçu »</strong>
        </li>
        <li>L'opération est atomique et auditable (date + utilisateur)</li>
      </ul>
    }
  />
);
