import { expect, test, vi } from 'vitest';
import { surApproche } from './approche';

test('an approach counts even when it is told together with an earlier change', () => {
  let tell = (_changes: { isIntersecting: boolean }[]) => {};
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(callback: typeof tell) {
        tell = callback;
      }
      observe() {}
    },
  );
  const near = vi.fn();
  surApproche({ closest: () => null } as unknown as Element, 200, near);

  tell([{ isIntersecting: true }, { isIntersecting: false }]);
  expect(near).not.toHaveBeenCalled();
  tell([{ isIntersecting: false }, { isIntersecting: true }]);
  expect(near).toHaveBeenCalledOnce();
});
