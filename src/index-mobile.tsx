import './kit/styles/tokens.css';
import './kit/styles/kit.css';

import { startPhone } from './startPhone';

startPhone(async () => (await import('./shell/interface')).prepareInterface());
