import { confirm } from '@/components/overlays/alerts';
import { isOutletPriceScope } from '@/services/catalog/outlet-price';

/** A unit's price is the catalog's, also when it is typed on an outlet's page. */
export async function askForAllOutlets(storeId: string | undefined): Promise<boolean> {
  if (!storeId || !(await isOutletPriceScope(storeId))) return true;
  const warning = 'This changes the price at every outlet without a price of its own.';
  return confirm('Change the price everywhere?', warning, { confirmText: 'Change price' });
}
