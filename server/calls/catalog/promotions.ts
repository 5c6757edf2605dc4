/*
 * Lets an outlet see the marketplace's campaigns, opt its products in and take them out again. An
 * opt-in is one row per campaign, outlet and product, whose status goes from pending to approved
 * or rejected, or to removed. No timer drives this: the decision falls when the opt-ins are
 * listed, once the row has gone long enough without a change. A new discount sets the row back to
 * pending, and the wait begins again.
 */
import { atNamedOutlet, ownRow } from '../../auth/access';
import { isListedAt } from '../../books/catalog/listings';
import { catalogPriceOf, outletUnitOf, unitsWithBase } from '../../books/catalog/products';
import { balanceAt, floorOf } from '../../books/stock/stock';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { badRequest, conflict, notFound } from '../../http/errors';
import { requiredCents, requiredNumber, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

export const CAMPAIGNS = 'marketplace_campaigns';
export const OPT_INS = 'campaign_opt_ins';

/** The marketplace looks at a product a moment after it was opted in. */
const DECIDES_AFTER_MS = 3000;

/** The outlet's list price of one base unit. */
function listPriceOf(store: Store, outlet: StoreRow, product: Row): number {
  // If no unit row matches the base unit, the product itself stands in, so there is still
  // something to take a price from.
  const base = unitsWithBase(store, product).find(({ uom_id }) => uom_id === product.base_uom_id) ?? product;
  const own = outletUnitOf(store, outlet.id, product.id, product.base_uom_id);
  // The outlet's own price holds over the catalog's, even when it is 0: 4500 at the outlet against
  // 4000 in the catalog gives 4500.
  return Number(own?.sell_price_cents ?? catalogPriceOf(product, base) ?? 0);
}

/** Campaigns of the marketplace, and the products with which an outlet takes part. */
export function promotionCalls(routes: Router, services: Services): void {
  const { store } = services;
  const BASE = '/marketplace-promotions/stores/:storeId/campaigns';

  // The right is checked before the campaign is looked up, so a caller without it gets that
  // refusal and not the 404.
  function joined(call: Call) {
    const { outlet, user } = atNamedOutlet(services, call, 'promotions:update');
    const campaign = store.get(CAMPAIGNS, String(call.params.campaignId));
    if (!campaign) throw notFound('There is no such campaign.');
    return { outlet, user, campaign };
  }

  /** Of a product that is sold out there is nothing to promote. */
  function decided(optIn: Row): Row {
    // A row last written at 10:00:00 is due from 10:00:03 on.
    const isDue = store.now().getTime() - Date.parse(String(optIn.updated_at)) >= DECIDES_AFTER_MS;
    if (optIn.status !== 'pending' || !isDue) return optIn;
    const storeId = String(optIn.store_id);
    const isThere = balanceAt(store, storeId, String(optIn.product_id), floorOf(store, storeId) ?? '') > 0;
    // The put merges and returns the whole row, which the caller needs for the product and
    // discount.
    return store.change({}, (write) =>
      write.put(OPT_INS, { id: String(optIn.id), status: isThere ? 'approved' : 'rejected' }),
    );
  }

  const shown = ({ product_id, status, discount_percentage }: Row) => ({ product_id, status, discount_percentage });

  routes.get(BASE, (call) => {
    atNamedOutlet(services, call, 'promotions:read');
    const campaigns = store.all(CAMPAIGNS).sort((a, b) => String(a.start_date).localeCompare(String(b.start_date)));
    return campaigns.map(({ created_at, updated_at, version, ...campaign }) => campaign);
  });

  routes.get(`${BASE}/:campaignId/opt-ins`, (call) => {
    const { outlet } = atNamedOutlet(services, call, 'promotions:read');
    const own = store.ofOutlet(OPT_INS, outlet.id).filter((row) => row.campaign_id === call.params.campaignId);
    // Removed rows are left out first. For the others this read may write, since decided saves its
    // verdict.
    return { opt_ins: own.filter(({ status }) => status !== 'removed').map((row) => shown(decided(row))) };
  });

  // Opting in again changes the discount.
  routes.post(`${BASE}/:campaignId/opt-ins`, (call) => {
    const { body } = call;
    const { outlet, user, campaign } = joined(call);
    const now = store.now().toISOString();
    // ISO times in UTC sort as text in order of time, so comparing the strings is enough.
    if (!campaign.is_active || String(campaign.end_date) < now) throw conflict('This campaign takes no products now.');
    const product = ownRow(store, outlet, 'products', requiredText(body, 'product_id'), 'product');
    if (!isListedAt(store, outlet.id, product.id)) throw conflict(`${product.name} isn’t on sale at this outlet.`);
    const percent = requiredNumber(body, 'discount_percentage');
    const [min, max] = [Number(campaign.min_discount_percentage), Number(campaign.max_discount_percentage)];
    // Whole percents, with both bounds allowed: between 5 and 50, the 5 and the 50 pass, while 51
    // and 10.5 don't.
    if (!Number.isInteger(percent) || percent < min || percent > max)
      throw badRequest(`The discount must be between ${min} and ${max} %.`);
    // The price sent is compared and not stored. It shows whether the till still knows the current
    // one.
    if (requiredCents(body, 'price_cents') !== listPriceOf(store, outlet, product))
      throw conflict(`The price of ${product.name} has changed. Refresh and try again.`);
    // The order of these keys makes the row's id. The delete call builds the same id from its
    // path, so the two must change together.
    const key = { campaign_id: String(campaign.id), store_id: outlet.id, product_id: String(product.id) };
    const id = Object.values(key).join(':');
    const same = store.get(OPT_INS, id);
    // A repeat with the same discount writes nothing, so the wait doesn't start over. Another
    // discount, or a row that was removed, goes on and becomes pending again.
    if (same && same.status !== 'removed' && same.discount_percentage === percent) return { opt_in: shown(same) };
    const row = { ...key, id, status: 'pending', discount_percentage: percent, chosen_by: user.id };
    return { opt_in: shown(store.change({}, (write) => write.put(OPT_INS, row))) };
  });

  routes.delete(`${BASE}/:campaignId/opt-ins/:productId`, (call) => {
    const { outlet, campaign } = joined(call);
    const id = [campaign.id, outlet.id, call.params.productId].join(':');
    // Without this check the put would make a row of nothing but id and status. Taking out a
    // product that never took part still answers success.
    if (store.get(OPT_INS, id)) store.change({}, (write) => write.put(OPT_INS, { id, status: 'removed' }));
    return { success: true };
  });
}
