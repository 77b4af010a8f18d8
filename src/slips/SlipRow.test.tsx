// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { SlipRow } from './SlipRow';
import { findSlips, slipsByStatus, sortSlips, totalOf } from './slipList';
import type { ServerSlip } from './slipRecord';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const FIELDS = ['number', 'date', 'status', 'clientId', 'clientName', 'nuBalance', 'totalAmount', 'documents'];

test.each([5, {}, [null], true])('a slip whose fields hold %o is one odd row, and the others stand', async (odd) => {
  const sound = { id: 'S0', status: 'validated', number: 'BRD0001', clientName: 'Rasoa', date: '2026-11-05' };
  const slips = FIELDS.map((field, n) => ({ ...sound, id: `S${n + 1}`, [field]: odd })) as unknown as ServerSlip[];
  const { validated, litige } = slipsByStatus([sound, ...slips], [], null);
  const shown = [...sortSlips(validated), ...sortSlips(litige)];
  expect(findSlips(shown, 'nu', 'x').length + totalOf(shown)).not.toBeNaN();
  const list = document.body.appendChild(document.createElement('div'));
  const row = { idx: 0, isFirstOfClient: true, groupCount: 1, opening: { current: false }, onOpen: () => {} };
  await act(async () => createRoot(list).render(shown.map((slip) => <SlipRow key={slip.id} slip={slip} {...row} />)));
  expect(list.querySelectorAll('article')).toHaveLength(slips.length + 1);
});
