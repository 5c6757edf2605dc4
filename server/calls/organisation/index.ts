import type { Router } from '../../http/router';
import type { Services } from '../../services';
import { catalogCalls } from './catalogs';
import { outletAssetCalls } from './outlet-assets';
import { supplierCalls } from './suppliers';
import { teamCalls } from './team';
import { merchantWarehouseCalls } from './warehouses';

const CALLS = [catalogCalls, outletAssetCalls, merchantWarehouseCalls, supplierCalls, teamCalls];

/** Calls about the organisation as a whole, below `/merchants/:merchantId`. */
export function organisationCalls(routes: Router, services: Services): void {
  for (const register of CALLS) register(routes, services);
}
