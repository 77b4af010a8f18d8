// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { ConfirmProvider } from '../kit/ConfirmProvider';
import { installPlatform } from '../link/platform';
import { openSession } from '../link/session';
import type { SettlementSlip } from '../slips/slipRecord';
import { SlipCommands } from './SlipCommands';

vi.mock('../link/apiRequest', () => ({ apiRequest: () => new Promise(() => {}) }));
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test('a slip that may be old is read again before something is recorded on it', async () => {
  const phone = createPhone();
  installPlatform(phone.platform);
  openSession({ id: 'U1', username: 'a', fullName: 'A', role: 'admin', warehouseIds: [], modules: null }, 'a');
  const slip = { id: 'S01', status: 'pending', documents: [] } as unknown as SettlementSlip;
  const balance = { productBalance: 500, packagingBalance: 0, totalBalance: 500 } as never;
  const read = vi.fn<() => Promise<SettlementSlip | undefined>>().mockResolvedValue(undefined);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () =>
    root.render(
      <MemoryRouter>
        <ConfirmProvider>
          <SlipCommands slip={slip} balance={balance} isOld read={read} onNotice={() => {}} />
        </ConfirmProvider>
      </MemoryRouter>,
    ),
  );
  const tap = (label: string) =>
    act(async () => [...document.querySelectorAll('button')].find((b) => b.textContent?.includes(label))!.click());
  const opensPayment = async () => {
    await tap('Actions');
    await tap('Ajouter un paiement');
    await act(() => phone.advance(300));
    return document.body.textContent!.includes('Enregistrer un paiement');
  };
  expect(await opensPayment()).toBe(false);
  read.mockResolvedValue(slip);
  expect(await opensPayment()).toBe(true);
});
