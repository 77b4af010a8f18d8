// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { indexerCatalogue } from '../translation/catalogue';
import { traduireDocumentHtml } from '../translation/page';
import { TreasuryMovementRow } from './TreasuryRows';

test('what the server computer wrote of a movement is translated, what somebody typed is not', () => {
  indexerCatalogue('en', { 'Transfert vers {0}': 'Transfer to {0}' });
  const shown = (documentType?: string) => {
    const movement = {
      id: 'M1',
      treasuryId: 'T1',
      type: 'out' as const,
      amount: 500,
      description: 'Transfert vers Itaosy',
      documentType,
    };
    return traduireDocumentHtml(renderToStaticMarkup(<TreasuryMovementRow movement={movement} />), 'en');
  };
  expect(shown('treasury_transfer')).toContain('Transfer to Itaosy');
  expect(shown()).toContain('Transfert vers Itaosy');
});
