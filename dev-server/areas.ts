import { company } from './areas/company';
import { customers } from './areas/customers';
import { slips } from './areas/slips';
import { treasury } from './areas/treasury';

/** Every business area, by the name of its controls (`business.areas.<name>`), in the order in which they start. */
export const areas = { company, customers, treasury, slips };
