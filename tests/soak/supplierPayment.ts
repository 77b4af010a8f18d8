import { MSG_VERIFICATION_IMPOSSIBLE } from '../../src/journal/record';
import type { Press } from '../../src/journal/useGuardedSend';
import { queryCollection } from '../../src/kit/reads/reads';
import type { SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import { SLIP_PARTS } from '../../src/slips/slipParts';
import { openSupplierPayment } from '../../src/supplier-settlements/payments/paymentSession';
import type { Treasury } from '../../src/treasury/treasuryRecord';
import type { Entry, Form, News, Tell } from './forms';

const SETTLEMENT = { id: 'BF02', supplierId: 'SUP5', supplierName: 'Limonaderie Manjavolo' } as SupplierSettlement;
const TREASURY = { id: 'T5', name: 'Banque Fanilosoa', balance: 3_000_000 } as Treasury;

/** A payment to a supplier for both parts of his settlement, as its own sheet makes it. */
export function supplierPayment(tell: Tell, tellOfEarlier: Tell, typed: () => Entry): Form {
  let isPressing = false;
  let session = open();
  function open() {
    const opened = openSupplierPayment(SETTLEMENT);
    const end = opened.start();
    const stopReading = opened.subscribe(() => {
      if (isPressing || !opened.state().message) return;
      // What became of an earlier payment is read, the sheet closed, and opened again.
      stopReading();
      tellOfEarlier(typed().number, 'look');
      opened.markRead();
      end();
      session = open();
    });
    return { ...opened, end };
  }

  return {
    isBlocked: () => /verification|inconnu/.test(session.state().precedent?.etat ?? ''),
    checkAgain: () => void session.check(),
    async press({ number, wasPressed }, press) {
      isPressing = true;
      try {
        // Whoever presses again has looked which parts stand on the settlement.
        const standing = wasPressed ? await partsOnSettlement(number) : [];
        if (!press.holdsButton() || !press.isOpen()) return false;
        const missing = SLIP_PARTS.filter((part) => !standing.includes(part));
        const isPaid = missing.length === 0 || (await pay(press, number, missing));
        tell(number, isPaid ? 'recorded' : newsOf(session.state().message?.text));
        return true;
      } finally {
        isPressing = false;
      }
    },
    end: () => session.end(),
  };

  function pay(press: Press, number: number, parts: readonly (typeof SLIP_PARTS)[number][]): Promise<boolean> {
    const amounts = Object.fromEntries(parts.map((part) => [part, 1_000 + number]));
    const entry = { amounts, treasury: TREASURY, method: 'check', date: '2027-01-04' } as const;
    return session
      .pay(press, { ...entry, reference: String(number) }, () => {})
      .catch(({ message }) => {
        // What is said of the rest says nothing of the part that stands.
        throw new Error(parts.length < SLIP_PARTS.length ? `1 étape sur 2 : ${message}` : message);
      });
  }
}

/** What its user makes of a message; where it speaks of one part only, he looks at the settlement. */
function newsOf(message = ''): News {
  if (/pas été envoyé non plus/.test(message)) return 'absent';
  return /^Paiement .* déjà enregistré/.test(message) && !/PAS été envoyé/.test(message) ? 'recorded' : 'look';
}

async function partsOnSettlement(number: number) {
  const where = { settlementId: SETTLEMENT.id, reference: String(number) };
  const documents = await queryCollection<SupplierDocument>('supplier_documents', { where }).catch(() => {
    throw new Error(MSG_VERIFICATION_IMPOSSIBLE);
  });
  return documents.map(({ paymentType }) => paymentType);
}
