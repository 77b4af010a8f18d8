import { expect, test, vi } from 'vitest';
import { onApproach } from './approach';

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
  onApproach({ closest: () => null } as unknown as Element, 200, near);

  tell([{ isIntersecting: true }, { isIntersecting: false }]);
  expect(near).not.toHaveBeenCalled();
  tell([{ isIntersecting: false }, { isIntersecting: true }]);
  expect(near).toHaveBeenCalledOnce();
});
