import { useEffect, useRef, useState } from 'react';
import { Button, SmallButton } from '../../kit/Button';
import { EmptyState } from '../../kit/EmptyState';
import { formatAriary } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { readSettlementDocuments } from '../readDocuments';
import { soldeDocuments } from '../settlementBalances';
import { documentNumber, refBordereauDiese, tamponId } from '../settlementRecord';
import { MSG_LEAVES_ALONE } from './invoiceDeparture';
import { MSG_NO_TARGET, MSG_OTHER_CURRENCY, msgDeplacementImpossible, TITLE_MOVE } from './invoiceRefusals';
import { refusCibleDeplacement, type VerdictFacture } from './invoiceRules';
import { TargetList } from './TargetList';

interface MoveInvoiceSheetProps {
  sourceSettlement: SupplierSettlement;
  invoice: SupplierDocument;
  /** All of the supplier. */
  settlements: readonly SupplierSettlement[];
  /** Whether it can leave, by what the page knows now. */
  verdict: VerdictFacture;
  /** What the source owes with it. */
  sourceBalance: number;
  busy: boolean;
  onConfirm: (target: SupplierSettlement, requestId: string) => void;
  onClose: () => unknown;
}

/** A destination, with what it owes before and after: nothing while that is being read, null when it could not be. */
interface Choice {
  target: SupplierSettlement;
  requestId: string;
  balances?: { before: number; after: number } | null;
}

/** Chooses the settlement to which an invoice goes, and shows what both will owe then. */
export function MoveInvoiceSheet(sheet: MoveInvoiceSheetProps) {
  const { sourceSettlement, invoice, settlements, verdict, busy, onClose } = sheet;
  const [search, setSearch] = useState('');
  const { choice, choose } = useChoice(invoice);
  const refusals = settlements.map((target) => refusCibleDeplacement(sourceSettlement, target));
  const targets = settlements.filter((_, index) => refusals[index] === undefined);
  const close = () => (busy ? false : onClose());
  return (
    <BottomSheet
      onClose={close}
      title={TITLE_MOVE}
      initialHeightPct={82}
      alerte={verdict.possible ? undefined : msgDeplacementImpossible(verdict)}
      alerteEntiere
      footer={
        <SheetButtons busy={busy} onCancel={close} isWide>
          {choice && (
            <Button
              look="main"
              busy={busy}
              disabled={!choice.balances || !verdict.possible}
              onClick={() => sheet.onConfirm(choice.target, choice.requestId)}
            >
              Oui, déplacer la facture
            </Button>
          )}
        </SheetButtons>
      }
    >
      <div className="subject">
        <p className="ledger__line">
          <span className="ledger__title">
            <Name>{`#${documentNumber(invoice)}`}</Name>
          </span>
          <Num className="ledger__amount">{formatAriary(invoice.amount)}</Num>
        </p>
      </div>
      <p>
        La même facture change de bordereau, avec son bon de commande. Aucun document n'est créé (ni BL, ni facture, ni
        avoir) et le stock ne bouge pas.
      </p>
      {verdict.origine && <Note text={MSG_LEAVES_ALONE} />}
      {verdict.possible && choice && <Recap {...sheet} choice={choice} onOther={() => choose(undefined)} />}
      {verdict.possible && !choice && (
        <>
          <TargetList
            targets={targets}
            search={search}
            onSearch={setSearch}
            noMatch={
              <EmptyState
                icon="supplier-slips"
                title={targets.length > 0 ? 'Aucun bordereau ne correspond à votre recherche.' : MSG_NO_TARGET}
              />
            }
            disabled={busy}
            onChoose={choose}
          />
          {refusals.includes('autreDevise') && <Note text={MSG_OTHER_CURRENCY} />}
        </>
      )}
    </BottomSheet>
  );
}

/** Each choice is a request of its own, and reads what its destination owes. */
function useChoice(invoice: SupplierDocument) {
  const [choice, setChoice] = useState<Choice>();
  const latest = useRef<string>(undefined);
  useEffect(
    () => () => {
      latest.current = undefined;
    },
    [],
  );
  const choose = async (target: SupplierSettlement | undefined) => {
    const { ts, salt } = tamponId();
    const requestId = `DEP${ts}${salt}`;
    latest.current = requestId;
    setChoice(target && { target, requestId });
    if (!target) return;
    const documents = await readSettlementDocuments(target.id).catch(() => null);
    if (latest.current !== requestId) return;
    const others = documents?.filter(({ id }) => id !== invoice.id);
    const balances = others ? { before: soldeDocuments(others), after: soldeDocuments([...others, invoice]) } : null;
    setChoice({ target, requestId, balances });
  };
  return { choice, choose };
}

interface RecapProps extends MoveInvoiceSheetProps {
  choice: Choice;
  onOther: () => void;
}

function Recap({ sourceSettlement, invoice, verdict, sourceBalance, busy, choice, onOther }: RecapProps) {
  const { target, balances } = choice;
  const [from, to] = [refBordereauDiese(sourceSettlement), refBordereauDiese(target)];
  return (
    <section className="card card--pad stack">
      <h3 className="card__title">Confirmer le déplacement de la facture</h3>
      <p>
        La facture <Name>{`#${documentNumber(invoice)}`}</Name> de {formatAriary(invoice.amount)} quitte le bordereau{' '}
        <Name>{from}</Name> pour le bordereau <Name>{to}</Name>.
      </p>
      <table className="move-balances">
        <thead>
          <tr className="caps">
            <th>Bordereau</th>
            <th>Solde avant</th>
            <th>Solde après</th>
          </tr>
        </thead>
        <tbody>
          <tr>
            <th>
              <Name>{from}</Name> <span className="action__sub">(quitté)</span>
            </th>
            <Balance amount={sourceBalance} />
            <Balance amount={verdict.soldeApres} />
          </tr>
          <tr>
            <th>
              <Name>{to}</Name> <span className="action__sub">(destination)</span>
            </th>
            <Balance amount={balances?.before} />
            <Balance amount={balances?.after} />
          </tr>
        </tbody>
      </table>
      {balances === null && (
        <Note
          tone="error"
          text="Le solde de ce bordereau n'a pas pu être relu : rien ne part. Choisissez-le de nouveau ou réessayez."
        />
      )}
      <SmallButton disabled={busy} onClick={onOther}>
        Choisir un autre bordereau
      </SmallButton>
    </section>
  );
}

const Balance = ({ amount }: { amount: number | undefined }) => (
  <td>
    <Num>{amount === undefined ? '…' : formatAriary(amount)}</Num>
  </td>
);
