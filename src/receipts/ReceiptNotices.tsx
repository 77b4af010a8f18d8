import { useState } from 'react';
import { IconButton, SmallButton } from '../kit/Button';
import { formatAriaryCentimes as money } from '../kit/formats';
import { Note } from '../kit/Note';
import { currentUser, getWarehouseId } from '../link/session';
import { reconnecterMaintenant } from '../link/wifi/wifiProbes';
import { smallRemainderThreshold } from '../slips/restesArrondi';
import type { ReceiptsState } from './receiptsPass';
import type { LigneBilan } from './remainderReports';
import { offeredRemainders, remainderOf, totalOf } from './smallRemainders';
import { MSG_ENCAISSEMENTS_ILLISIBLES } from './storageFailures';

interface ReceiptNoticesProps {
  state: ReceiptsState;
  pendingCount: number;
  pendingTotal: string;
  online: boolean;
  mayCollect: boolean;
  onSettle: () => void;
  /** `alerts`: which of the two boxes. */
  onClose: (alerts: boolean) => void;
}

/** What stands above the receipts: what is to do, and what was done. */
export function ReceiptNotices({ state, pendingCount, pendingTotal, online, mayCollect, ...on }: ReceiptNoticesProps) {
  const { lines, isUnreadable } = state;
  return (
    <>
      {pendingCount > 0 && (
        <p className="receipts__total">
          {pendingCount > 1
            ? `${pendingCount} encaissements en attente — ${pendingTotal}`
            : `${pendingCount} encaissement en attente — ${pendingTotal}`}
        </p>
      )}
      {mayCollect && <SmallRemainders state={state} onSettle={on.onSettle} />}
      {isUnreadable && <Note tone="error" text={MSG_ENCAISSEMENTS_ILLISIBLES} />}
      <Report alerts lines={lines.filter(({ alerte }) => alerte)} onClose={on.onClose} />
      <Report alerts={false} lines={lines.filter(({ alerte }) => !alerte)} onClose={on.onClose} />
      {!mayCollect && pendingCount > 0 && (
        <Note
          tone="warning"
          text={
            pendingCount > 1
              ? `Vous n'avez plus le droit d'encaisser : ${pendingCount} encaissements en attente, prévenez le responsable.`
              : `Vous n'avez plus le droit d'encaisser : ${pendingCount} encaissement en attente, prévenez le responsable.`
          }
        />
      )}
      {!online && <Offline />}
    </>
  );
}

function SmallRemainders({ state, onSettle }: { state: ReceiptsState; onSettle: () => void }) {
  const { receipts, context, settling } = state;
  const { aSolder, aClasser } = offeredRemainders(receipts, context, currentUser(), getWarehouseId());
  if (aSolder.length + aClasser.length === 0) return null;
  const sum = (offered: typeof aSolder) => money(totalOf(offered.map(remainderOf)));
  return (
    <Note
      tone="info"
      icon="rounding"
      className="receipts__offer"
      text={
        aSolder.length > 0
          ? `Petits restes (moins de ${money(smallRemainderThreshold())}) : ${aSolder.length} — ${sum(aSolder)}`
          : `Restes comptés à une clôture, à classer : ${aClasser.length} — ${sum(aClasser)}`
      }
    >
      <SmallButton busy={settling !== false} onClick={onSettle}>
        {settling === 'sends' ? 'Envoi…' : 'Solder les petits restes'}
      </SmallButton>
    </Note>
  );
}

/** What was done, or what needs somebody, until the user has read it. */
function Report({
  alerts,
  lines,
  onClose,
}: {
  alerts: boolean;
  lines: LigneBilan[];
  onClose: (alerts: boolean) => void;
}) {
  if (lines.length === 0) return null;
  return (
    <Note
      tone={alerts ? 'error' : 'success'}
      className="receipts__report"
      text={lines.map(({ cle, texte }) => <p key={cle}>{texte}</p>)}
      button={<IconButton icon="close" label="Fermer" onClick={() => onClose(alerts)} />}
    />
  );
}

function Offline() {
  const [isTrying, setTrying] = useState(false);
  const reconnect = async () => {
    setTrying(true);
    await reconnecterMaintenant().catch(() => {});
    setTrying(false);
  };
  return (
    <Note
      tone="warning"
      icon="offline"
      text="Hors ligne — vous pouvez encaisser et imprimer ; le rapprochement attendra le réseau."
      button={
        <SmallButton busy={isTrying} onClick={reconnect}>
          {isTrying ? 'Connexion…' : 'Réessayer'}
        </SmallButton>
      }
    />
  );
}
