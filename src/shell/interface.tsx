import { createRoot } from 'react-dom/client';
import type { Stop } from '../link/platform';
import { App } from './App';

/** Makes the interface ready. The result draws it; what that gives takes it away. */
export function prepareInterface(): () => Stop {
  // The error screen tells the user. The failure itself may hold his data and is not for the phone's log.
  const onCaughtError = import.meta.env.DEV ? undefined : () => {};
  const root = createRoot(document.getElementById('root')!, { onCaughtError });
  return () => {
    root.render(<App />);
    return () => root.unmount();
  };
}
