// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../../tests/support/phone';
import { ErreurApi } from '../../link/errors';
import { installPlatform } from '../../link/platform';
import type { SettlementSlip } from '../../slips/slipRecord';
import { useSlip } from '../../slips/useSlip';
import { confirmDue } from '../confirmDue';
import { useReturnSend } from './ReturnFrame';
import { returnedLine } from './returnWrite';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const server = vi.hoisted(() => ({ send: async (): Promise<unknown> => null, slip: undefined as unknown }));
vi.mock('../../link/apiRequest', () => ({
  apiRequest: async (_: string, options?: { method?: string }) => {
    if (options?.method === 'POST') return server.send();
    if (!server.slip) throw new Error('Not readable');
    return server.slip;
  },
}));

/** Another one for each test: what was recorded on a slip is remembered until it is read. */
let slip: SettlementSlip;
let slips = 0;
const page = { onSuccess: vi.fn(), onClose: vi.fn() };
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
let sending: ReturnType<typeof useReturnSend>;

function Sheet() {
  sending = useReturnSend('retour-emballages', { slip, reading: useSlip(slip.id, slip), ...page });
  return null;
}

const giveBack = (quantity: number) =>
  act(async () => {
    const libelle = `${quantity} bouteilles`;
    sending.send({ libelle, signature: libelle, warehouseId: '3', lines: [returnedLine(quantity, 700, {})] });
    await phone.settle();
  });

beforeEach(async () => {
  phone = createPhone();
  installPlatform(phone.platform);
  vi.clearAllMocks();
  server.slip = undefined;
  slip = {
    id: `S${++slips}`,
    status: 'validated',
    documents: [{ id: 'F1', type: 'invoice' }],
  } as unknown as SettlementSlip;
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Sheet />));
  await act(() => phone.advance(1_000));
});
afterEach(() => act(async () => root.unmount()));

test('a return that its user no longer waits for still keeps him from paying what was due before it', async () => {
  server.send = async () => {
    throw new ErreurApi(0, 'Lost', { peutEtreEnregistre: true });
  };
  await giveBack(3);
  await act(async () => sending.earlier.nouveau());
  const due = { product: 0, packaging: 2100 };
  await expect(confirmDue(slip.id, due, async () => undefined)).rejects.toThrow('Rien n’a été envoyé');
});

test('after a return in doubt that was given up, another one is recorded once the slip is read again', async () => {
  server.send = async () => {
    throw new ErreurApi(0, 'Lost', { peutEtreEnregistre: true });
  };
  await giveBack(3);
  await act(async () => sending.earlier.nouveau());
  await act(() => phone.advance(1_000));
  server.slip = slip;
  server.send = async () => ({});
  await giveBack(5);
  expect(page.onSuccess).toHaveBeenCalledWith('5 bouteilles');
});

test('a late answer leaves the sheet to the return that was entered since, and says that it was not sent', async () => {
  const answers: ((answer: unknown) => void)[] = [];
  server.send = () => new Promise((answer) => answers.push(answer));
  await giveBack(3);
  await act(() => phone.advance(60_000));
  await giveBack(5);
  await act(async () => answers[0]!({}));
  expect(page.onSuccess).toHaveBeenCalledWith('3 bouteilles');
  expect(page.onClose).not.toHaveBeenCalled();
  expect(sending.message?.text).toMatch(/« 3 bouteilles ».* était déjà enregistré.* il n’a PAS été envoyé/);
});
