import { expect, test, vi } from 'vitest';
import {
  cashMovementEntry,
  libelleMouvementCaisse,
  libelleTransfert,
  memeMouvementCaisse,
  memeTransfert,
  transferEntry,
  treasuryMovementRequest,
} from './cashEntries';

test('an entry holds what was typed, without blanks and empty fields, and its time in UTC', () => {
  vi.stubEnv('TZ', 'Indian/Antananarivo');
  const typed = { treasuryId: 'T1', type: 'out', amount: 5_000, motive: ' Carburant ', reference: ' ' } as const;
  const entry = cashMovementEntry({ ...typed, date: '2027-01-14T10:05' });
  expect(entry).toEqual({
    treasuryId: 'T1',
    type: 'out',
    amount: 5_000,
    description: 'Carburant',
    dateIso: '2027-01-14T07:05:00.000Z',
  });
  expect(treasuryMovementRequest(entry)).toEqual({
    treasuryId: 'T1',
    type: 'out',
    amount: 5_000,
    description: 'Carburant',
    date: '2027-01-14T07:05:00.000Z',
  });
  expect(cashMovementEntry({ ...typed, date: '', reference: 'CHQ 7' })).toEqual({
    treasuryId: 'T1',
    type: 'out',
    amount: 5_000,
    description: 'Carburant',
    reference: 'CHQ 7',
  });
  vi.unstubAllEnvs();
});

test('a lost entry is named, and known again by what the server computer can count', () => {
  const movement = { treasuryId: 'T1', type: 'in', amount: 1_500, description: 'Apport' } as const;
  const transfer = transferEntry({ fromTreasuryId: 'T1', toTreasuryId: 'T2', amount: 1_500, motive: '' });
  expect(
    [
      libelleMouvementCaisse(movement),
      libelleMouvementCaisse({ ...movement, type: 'out', description: '' }),
      libelleTransfert(transfer),
      libelleTransfert({ ...transfer, description: 'Monnaie' }),
    ].map((label) => label.replace(/\s/g, ' ')),
  ).toEqual([
    'Encaisser 1 500 Ar — Apport',
    'Décaisser 1 500 Ar',
    'Transfert de 1 500 Ar',
    'Transfert de 1 500 Ar — Monnaie',
  ]);

  const sameMovements = [
    { amount: 1_500.004, reference: 'R', dateIso: 'later' },
    { amount: 1_500.01 },
    { type: 'out' as const },
    { treasuryId: 'T2' },
    { description: 'apport' },
  ].map((other) => memeMouvementCaisse(movement, { ...movement, ...other }));
  expect(sameMovements).toEqual([true, false, false, false, false]);
  const sameTransfers = [{ description: '' }, { toTreasuryId: 'T3' }, { fromTreasuryId: 'T3' }, { description: 'x' }];
  expect(sameTransfers.map((other) => memeTransfert({ ...transfer, ...other }, transfer))).toEqual([
    ...[true, false, false, false],
  ]);
  expect([memeMouvementCaisse(null, movement), memeTransfert(transfer, undefined)]).toEqual([false, false]);
});
