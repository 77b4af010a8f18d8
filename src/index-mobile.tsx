import './kit/styles/tokens.css';
import './kit/styles/kit.css';

import { createRoot } from 'react-dom/client';
import { App } from './shell/App';
import { openDefaultPage } from './shell/AppRoutes';
import { startPhone } from './startPhone';

startPhone({
  show() {
    openDefaultPage();
    // The error screen tells the user. The failure itself may hold his data and is not for the phone's log.
    const onCaughtError = import.meta.env.DEV ? undefined : () => {};
    const root = createRoot(document.getElementById('root')!, { onCaughtError });
    root.render(<App />);
    return () => root.unmount();
  },
});
