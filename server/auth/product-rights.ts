import { outletsOfMerchant } from '../books/catalog/catalogs';
import { isListedAt } from '../books/catalog/listings';
import type { Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { outletsAllowing } from './access';

/** A deleted product goes from every outlet's list and stock. This gives one that has it and where the person may not do so. */
export function outletKeepingProduct(store: Store, userId: string, product: Row): StoreRow | undefined {
  const merchantId = String(product.merchant_id);
  const allowed = new Set(outletsAllowing(store, userId, merchantId, 'products:delete').map(({ id }) => id));
  const hasIt = ({ id }: StoreRow) =>
    isListedAt(store, id, product.id) || Number(store.get('inventory', `${id}:${product.id}`)?.quantity ?? 0) !== 0;
  return outletsOfMerchant(store, merchantId).find((outlet) => !allowed.has(outlet.id) && hasIt(outlet));
}

export const keptByOutlet = (outlet: StoreRow, product: Row): string =>
  `${outlet.name} has ${product.name} too, and you can’t delete it there.`;
