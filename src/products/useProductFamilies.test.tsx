// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { ProductFamiliesNotice } from './ProductFamiliesNotice';
import { useProductFamilies } from './useProductFamilies';

/** What the server computer answers; it fails without. */
let answer: unknown;
vi.mock('../link/apiRequest', () => ({
  async apiRequest() {
    if (!answer) throw new Error('');
    return answer;
  },
}));
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

function Page() {
  const { labelOf, error, rows, reload } = useProductFamilies();
  return (
    <>
      <p>{labelOf('Ice')}</p>
      <ProductFamiliesNotice error={error} hasRows={rows !== null} onRetry={reload} />
    </>
  );
}

test('families keep their last good labels when they cannot be read, on every page', async () => {
  const open = async () => {
    const page = document.createElement('div');
    await act(async () => createRoot(page).render(<Page />));
    return page;
  };
  const page = await open();
  expect(page.textContent).toMatch(/^IceFamilles de produits illisibles \(erreur inconnue\)/);
  answer = [{ value: 'Ice', labelFr: 'Glace' }];
  await act(async () => page.querySelector('button')!.click());
  expect(page.textContent).toBe('Glace');

  answer = [{ value: 'Ice', labelFr: 'Glace', deletedAt: '2026-05-01' }];
  expect((await open()).textContent).toMatch(/^GlaceRelecture .* impossible \(le serveur a renvoyé une liste vide\)/);
});
