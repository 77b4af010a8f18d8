import './install';

import { createRoot } from 'react-dom/client';
import { MemoryRouter, Route, Routes } from 'react-router';
import { BordereauxDetail } from '../../src/collection/BordereauxDetail';
import { clearCaches } from '../../src/kit/reads/caches';
import { ConfirmProvider } from '../../src/kit/sheets/ConfirmProvider';
import { login } from '../../src/link/account';
import { platform } from '../../src/link/platform';
import { clearSession, currentUser, setWarehouseId } from '../../src/link/session';
import { EmployeeDetail } from '../../src/staff/EmployeeDetail';
import { startPhone } from '../../src/startPhone';
import { SupplierSettlementDetail } from '../../src/supplier-settlements/SupplierSettlementDetail';
import { TreasuryDetail } from '../../src/treasury/TreasuryDetail';

// The running application with the pages that the sheets stand on, without the shell around them.
startPhone();

// React never takes its listeners off the document and its body: ended applications would go on hearing all events.
const ended = new AbortController();
const { signal } = ended;
document.addEventListener = (type: string, run: EventListenerOrEventListenerObject) =>
  EventTarget.prototype.addEventListener.call(document, type, run, { signal });
const root = createRoot(document.body.appendChild(document.createElement('div')));
Reflect.deleteProperty(document, 'addEventListener');

platform.on('zuvi.session.cleared', () => {
  root.render(null);
  clearCaches('sessionEnd');
});

export const isSignedIn = () => currentUser() !== null;

export async function signIn(username: string, password: string): Promise<void> {
  clearSession();
  await login(username, password);
  setWarehouseId('3');
}

let openings = 0;
/** Opens a page anew, in place of the one that shows. */
export const openPage = (path: string): void =>
  root.render(
    <MemoryRouter key={++openings} initialEntries={[path]}>
      <ConfirmProvider>
        <Routes>
          <Route path="/bordereaux/:id" element={<BordereauxDetail />} />
          <Route path="/fournisseurs/:id/bordereaux/:settlementId" element={<SupplierSettlementDetail />} />
          <Route path="/employes/:id" element={<EmployeeDetail />} />
          <Route path="/tresorerie/:id" element={<TreasuryDetail />} />
        </Routes>
      </ConfirmProvider>
    </MemoryRouter>,
  );

export function end(): void {
  root.unmount();
  document.body.replaceWith(document.createElement('body'));
  ended.abort();
}
