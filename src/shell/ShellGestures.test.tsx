// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { useSwipeRetour } from './ShellGestures';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const touch = (type: string, [clientX, clientY]: readonly number[]) => {
  const finger = [{ clientX, clientY }];
  document.dispatchEvent(Object.assign(new Event(type), { touches: finger, changedTouches: finger }));
};

const goBack = vi.fn();
function Page() {
  useSwipeRetour(goBack);
  return null;
}

test('only a swipe from the left edge goes back', async () => {
  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(<Page />));

  const swipes = [
    { from: [10, 300], to: [80, 320], end: 'touchend', back: true },
    { from: [30, 300], to: [200, 300], end: 'touchend', back: false },
    { from: [10, 300], to: [90, 370], end: 'touchend', back: false },
    { from: [10, 300], to: [60, 300], end: 'touchend', back: false },
    // The system's own back gesture took over: two steps back would skip a page.
    { from: [10, 300], to: [200, 300], end: 'touchcancel', back: false },
  ] as const;
  for (const { from, to, end, back } of swipes) {
    goBack.mockClear();
    touch('touchstart', from);
    touch(end, to);
    expect(goBack, `${from} → ${to}, ${end}`).toHaveBeenCalledTimes(back ? 1 : 0);
  }
  await act(async () => root.unmount());
});
