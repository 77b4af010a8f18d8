// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { useSheetWrite } from './useSheetWrite';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const page = { onSuccess: vi.fn(), onClose: vi.fn(), onDoubt: vi.fn() };
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
/** The answers to the writes that have left. */
let answers: (() => void)[];

function Sheet({ choice }: { choice: string }) {
  const { write, close, alert } = useSheetWrite({
    ...page,
    failure: '',
    overtaken: 'Le premier est là',
  });
  const run = () => new Promise<void>((end) => answers.push(end));
  return [
    <button key="save" type="button" onClick={() => write(choice, run)} />,
    <button key="close" type="button" onClick={close} />,
    <output key="alert">{alert}</output>,
  ];
}

const tap = (button: number) => act(async () => document.querySelectorAll('button')[button]!.click());

/** After a minute the button is free again. */
async function press(choice: string) {
  await act(async () => root.render(<Sheet choice={choice} />));
  await tap(0);
  await act(() => phone.advance(60_000));
}

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  vi.clearAllMocks();
  answers = [];
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => root.unmount()));

test.each([
  ['closes the sheet in which it was pressed again', 'lundi', 1],
  ['leaves the sheet to another choice', 'mardi', 0],
])('a change that succeeds late %s', async (_, second, closings) => {
  await press('lundi');
  await press(second);
  await act(async () => answers[0]!());
  expect(page.onClose).toHaveBeenCalledTimes(closings);
  await act(async () => answers[1]!());
  expect(page.onClose).toHaveBeenCalled();
});

test('a change that is recorded after another was pressed is told, and the page reads again', async () => {
  await press('lundi');
  await press('mardi');
  await act(async () => answers[0]!());
  expect(document.querySelector('output')!.textContent).toBe('Le premier est là');
  expect(page.onSuccess).not.toHaveBeenCalled();
  await tap(1);
  expect(page.onSuccess).toHaveBeenCalledOnce();
});

test('the page reads again when its sheet is closed before the answer', async () => {
  await press('lundi');
  await tap(1);
  expect(page.onDoubt).toHaveBeenCalledOnce();
  expect(page.onClose).toHaveBeenCalledOnce();
});
