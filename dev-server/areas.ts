import { company } from './areas/company';
import { customers } from './areas/customers';
import { dashboard } from './areas/dashboard';
import { locks } from './areas/locks';
import { presence } from './areas/presence';
import { references } from './areas/references';
import { slips } from './areas/slips';
import { treasury } from './areas/treasury';

/** Every business area, by the name of its controls (`business.areas.<name>`), in the order in which they start. */
export const areas = { company, customers, treasury, slips, dashboard, locks, references, presence };
