// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { cardOffset, useCardSwipe } from './cardSwipe';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test('a card follows the finger, then more slowly, and never to a side that does nothing', () => {
  const onRight = () => {};
  expect([50, 120, 200, -50].map((dx) => cardOffset(dx, { onRight }))).toEqual([50, 120, 148, 0]);
  expect(cardOffset(-200, { onLeft: onRight })).toBe(-148);
});

let done: string[] = [];
const Card = ({ pays }: { pays: boolean }) => {
  const { touch, isTap } = useCardSwipe({
    onRight: pays ? () => done.push('pay') : undefined,
    onLeft: () => done.push('put off'),
    onLongPress: () => done.push('actions'),
  });
  return (
    <article>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: only fingers matter here */}
      <div {...touch} onClick={() => isTap() && done.push('tap')} />
    </article>
  );
};

const phone = createPhone();
let card: HTMLElement;
beforeEach(async () => {
  installPlatform(phone.platform);
  done = [];
});

/** Moves a finger through these points, all in `ms`, and lifts it; the browser then may send a click. */
async function touch(path: [x: number, y: number][], ms: number, { pays = true, heldMs = 0 } = {}) {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Card pays={pays} />));
  card = document.querySelector('article > div')!;
  const send = (type: string, [clientX, clientY]: [number, number], timeStamp: number) => {
    const fingers = [{ clientX, clientY }];
    const event = Object.assign(new Event(type, { bubbles: true, cancelable: true }), {
      touches: fingers,
      changedTouches: fingers,
    });
    Object.defineProperty(event, 'timeStamp', { value: timeStamp });
    return act(async () => void card.dispatchEvent(event));
  };
  await send('touchstart', path[0]!, 0);
  await act(() => phone.advance(heldMs));
  for (const point of path.slice(1)) await send('touchmove', point, ms);
  await send('touchend', path.at(-1)!, ms);
  await act(async () => card.click());
  await act(async () => root.unmount());
  return done;
}

test.each([
  ['72 px, slowly', [100, 130, 172], 2_000, ['pay']],
  ['71 px, slowly', [100, 130, 171], 2_000, ['tap']],
  ['72 px to the left', [200, 150, 128], 2_000, ['put off']],
  ['a flick of 30 px', [100, 130], 50, ['pay']],
  ['from the edge, where a swipe is one step back', [20, 60, 160], 300, ['tap']],
  ['back to where it began', [100, 250, 100], 2_000, ['tap']],
])('a finger that moves %s', async (_, xs, ms, expected) => {
  expect(
    await touch(
      xs.map((x) => [x, 10]),
      ms,
    ),
  ).toEqual(expected);
});

test('a gesture that scrolls, or has opened the actions, moves no card', async () => {
  expect(
    await touch(
      [
        [100, 10],
        [105, 40],
        [250, 60],
      ],
      300,
    ),
  ).toEqual(['tap']);
  done = [];
  expect(
    await touch(
      [
        [100, 10],
        [200, 10],
      ],
      900,
      { heldMs: 600 },
    ),
  ).toEqual(['actions']);
  done = [];
  expect(
    await touch(
      [
        [100, 10],
        [200, 10],
      ],
      300,
      { pays: false },
    ),
  ).toEqual(['tap']);
});
