/*
 * Gathers the registrars for the calls about one organisation and runs each of them in turn with
 * the same router and services, so whoever mounts these calls needs only `organisationCalls`.
 */
import type { Router } from '../../http/router';
import type { Services } from '../../services';
import { catalogCalls } from './catalogs';
import { intakePhotoCalls } from './intake-photos';
import { mediaCalls } from './media';
import { newOutletCalls } from './new-outlet';
import { outletAssetCalls } from './outlet-assets';
import { outletListingCalls } from './outlet-listings';
import { overviewCalls } from './overview';
import { priceUpdateCalls } from './prices';
import { productIntakeCalls } from './product-intake';
import { productListCalls } from './product-list';
import { productResetCalls } from './product-resets';
import { merchantProductCalls } from './products';
import { merchantReportCalls } from './reports';
import { supplierCalls } from './suppliers';
import { teamCalls } from './team';
import { unitRuleCalls } from './unit-rules';
import { merchantWarehouseCalls } from './warehouses';

/**
 * A new group of calls has to be imported and added here. One that is left out adds no route, and
 * nothing in this module reports it.
 */
const CALLS = [
  overviewCalls,
  catalogCalls,
  productListCalls,
  merchantProductCalls,
  unitRuleCalls,
  priceUpdateCalls,
  outletListingCalls,
  outletAssetCalls,
  productResetCalls,
  merchantWarehouseCalls,
  newOutletCalls,
  supplierCalls,
  mediaCalls,
  productIntakeCalls,
  intakePhotoCalls,
  teamCalls,
  merchantReportCalls,
];

/** Calls about the organisation as a whole, below `/merchants/:merchantId`. */
export function organisationCalls(routes: Router, services: Services): void {
  // What a registrar returns is ignored, and one that throws keeps those after it from being
  // registered.
  for (const register of CALLS) register(routes, services);
}
