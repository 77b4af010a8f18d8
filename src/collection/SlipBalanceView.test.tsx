import type { ReactNode } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { invoice, payment } from '../../tests/support/slipDocuments';
import { computeSlipBalancesRounded } from '../slips/slipBalances';
import { buildSlipLedger } from '../slips/slipCalculations';
import type { SlipDocument } from '../slips/slipRecord';
import { BalanceBlock, BalanceExplainer, LedgerRow, SlipHero } from './SlipBalanceView';

/** The texts of a component, one after another. */
const textOf = (element: ReactNode) =>
  renderToStaticMarkup(element)
    .replace(/<[^>]+>/g, '|')
    .replace(/\s/g, ' ')
    .replace(/(?:\|| )*\|(?:\|| )*/g, '|');

test.each([
  [0.4, 'Soldé|0 Ar', '=|Soldé|0 Ar'],
  [0.5, 'Reste à payer|1 Ar', '=|Reste à payer|1 Ar'],
  [-0.5, 'Soldé|0 Ar', '=|Soldé|0 Ar'],
  [-0.6, 'À rembourser|1 Ar', '=|À rembourser|−1 Ar'],
])('a balance of %d is named by the amount that is shown', (totalBalance, hero, explained) => {
  const breakdown = { ...computeSlipBalancesRounded({ documents: [] }), totalBalance };
  const slip = { id: 'S', status: 'pending_dispute', documents: [] };
  expect(textOf(<SlipHero slip={slip} breakdown={breakdown} />)).toBe(
    `|Bordereau|pending_dispute|Sans client|${hero}|`,
  );
  const payments = { received: 0, refunded: 0 };
  expect(textOf(<BalanceExplainer breakdown={breakdown} paiements={payments} />)).toContain(`|${explained}|`);
});

test('an overpaid part is a credit of the customer', () => {
  const block = <BalanceBlock label="Solde NU" description="" amount={-8_000} color="brand" icon="goods" />;
  expect(textOf(block)).toBe('|Solde NU|8 000 Ar|Crédit client|');
});

test('a row of the history says what the document is, which way it counts and what is due after it', () => {
  const documents: SlipDocument[] = [
    invoice({ goods: 1_000, deposit: 200 }, { number: 'FA1', date: '2027-01-01' }),
    payment(1_000, 'product', { number: 'RG1', date: '2027-01-02', method: 'cash', warehouseId: 'W1' }),
    payment(300, 'packaging', { number: 'RG2', date: '2027-01-03', isRefund: 1 }),
    payment(500, 'packaging', { number: 'ARR', date: '2027-01-04' }),
    payment(0, 'product', { number: 'ARR', date: '2027-01-05', isRefund: true }),
    { id: 'D1', type: 'deposit' as never, amount: 900, date: '2027-01-06' },
  ];
  const ledger = buildSlipLedger({ documents });
  expect(ledger.map((entry) => textOf(LedgerRow({ entry, idx: 0 })))).toEqual([
    '|Facture|+ 1 200 Ar|#FA1|·|01/01/2027|Solde après :|NU|1 000 Ar|·|Emb|200 Ar|',
    '|Paiement reçu|− 1 000 Ar|#RG1|·|02/01/2027|Espèces|NU|·|W1|Solde après :|Emb|200 Ar|',
    '|Remboursement|+ 300 Ar|#RG2|·|03/01/2027|Remb.|Emb|Solde après :|Emb|500 Ar|',
    '|Arrondi (perte)|− 500 Ar|#ARR|·|04/01/2027|Emb|',
    '|Arrondi (gain)|0 Ar|#ARR|·|05/01/2027|NU|',
    '|Paiement reçu|0 Ar|#D1|·|06/01/2027|',
  ]);
});
