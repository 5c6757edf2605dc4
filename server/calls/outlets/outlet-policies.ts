/*
 * Serves an outlet's own rules for delivery prices, discounts, credit, ways to pay and payouts,
 * and what the marketplace shows of it. Simple policies are columns of `store_settings` and share
 * one pair of routes made by `policy`. Payment methods and the payout profile have routes of their
 * own, because their writes depend on what is stored already. Each write checks `settings:update`
 * at the named outlet, and answers with the same view that reading gives. Changes of the payout
 * profile also need the owner or an administrator, and a token that is still current.
 */
import { randomUUID } from 'node:crypto';
import { type DeliveryPricingPolicy, parseDeliveryPricingPolicy } from '../../../src/lib/organisation/delivery-policy';
import {
  MARKETPLACE_CHECKOUT_METHODS,
  onlineMarketplaceCheckoutMethods,
} from '../../../src/lib/organisation/online-methods';
import { PAYOUT_NUMBER_CHANGED } from '../../../src/lib/organisation/payout-number';
import { atNamedOutlet } from '../../auth/access';
import { isOrgAdmin } from '../../auth/roles';
import { isListedAt, listedAt } from '../../books/catalog/listings';
import { isArchived } from '../../books/closing';
import { maskedNumber, payoutProfileOf, payoutTokenOf } from '../../books/money/payout-profiles';
import { TENDER_POLICY, tendersOf } from '../../books/money/tenders';
import { servesOutlet } from '../../books/stock/serving';
import { balanceAt, floorOf } from '../../books/stock/stock';
import type { Row, StoreRow } from '../../data/rows';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import {
  asInput,
  type Input,
  oneOf,
  optionalCents,
  optionalFlag,
  optionalName,
  optionalNumber,
  optionalText,
  textList,
} from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const READERS = ['settings:read', 'settings:update'];
const MOBILE_NETWORKS = ['mtn-gh', 'vodafone-gh', 'tigo-gh'];

/** How an outlet prices, pays out and is paid. Each policy is read and written by itself; its tills hear by the feed. */
export function outletPolicyCalls(routes: Router, services: Services): void {
  const { store } = services;

  // An outlet without a settings row reads as an empty one, so each policy has to supply its own
  // defaults.
  const settingsOf = (storeId: string): Row => store.get('store_settings', storeId) ?? {};

  /** A policy that is some columns of the outlet's settings. */
  function policy(name: string, shown: (settings: Row) => Row, read: (body: Input) => Row): void {
    // `shown` makes the answer for reading and for writing alike, so a client can use either one
    // in the same way.
    routes.get(`/stores/:storeId/${name}`, (call) =>
      shown(settingsOf(atNamedOutlet(services, call, READERS).outlet.id)),
    );
    routes.put(`/stores/:storeId/${name}`, (call) => {
      const { outlet, user } = atNamedOutlet(services, call, 'settings:update');
      // The body is read before the change starts, so invalid input writes nothing.
      const changes = read(call.body);
      return shown(
        store.change({ userId: user.id }, (write) => write.put('store_settings', { ...changes, store_id: outlet.id })),
      );
    });
  }

  policy(
    'delivery-pricing-policy',
    (settings) => ({ delivery_pricing_policy: { ...parseDeliveryPricingPolicy(settings.delivery_pricing_policy) } }),
    (body) => ({ delivery_pricing_policy: { ...deliveryPolicyFrom(asInput(body.delivery_pricing_policy)) } }),
  );
  // A percentage left out is saved as null, so a save without it clears the earlier one. 0 is out
  // of range.
  policy(
    'product-discount-policy',
    (settings) => ({ max_product_discount_percent: settings.max_product_discount_percent ?? null }),
    (body) => ({
      max_product_discount_percent: optionalNumber(body, 'max_product_discount_percent', { min: 1, max: 100 }) ?? null,
    }),
  );
  // A flag left out is saved as off, not kept as it was.
  policy(
    'partner-minimum-order-policy',
    (settings) => ({ block_partner_minimum_order: Boolean(settings.block_partner_minimum_order) }),
    (body) => ({ block_partner_minimum_order: optionalFlag(body, 'block_partner_minimum_order') ?? false }),
  );
  // Here a column that the body leaves out keeps its value, so either one can be changed alone.
  // The flag is stored as 0 or 1.
  policy(
    'business-credit-policy',
    (settings) => ({
      block_business_credit_limit: Number(settings.block_business_credit_limit ?? 0),
      default_credit_limit_cents: settings.default_credit_limit_cents ?? null,
    }),
    (body) => ({
      ...(body.block_business_credit_limit !== undefined && {
        block_business_credit_limit: Number(optionalFlag(body, 'block_business_credit_limit') ?? false),
      }),
      ...(body.default_credit_limit_cents !== undefined && {
        default_credit_limit_cents: optionalCents(body, 'default_credit_limit_cents') ?? null,
      }),
    }),
  );

  const checkoutOf = (storeId: string, variant: string) => {
    const chosen = asInput(settingsOf(storeId).marketplace_checkout_payment_methods)[variant];
    // An outlet that has chosen nothing usable gets the whole list, so a checkout isn't left
    // without a way to pay.
    const effective = onlineMarketplaceCheckoutMethods(chosen);
    const global = [...MARKETPLACE_CHECKOUT_METHODS];
    return { variant, global, effective: effective.length > 0 ? effective : global };
  };

  routes.get('/stores/:storeId/marketplace-checkout-payment-methods', (call) => {
    // `oneOf` reads from an input object, so the query value is wrapped in one. Without a variant,
    // b2c is meant.
    const variant = oneOf({ variant: call.query.get('variant') ?? 'b2c' }, 'variant', ['b2c', 'b2b']);
    return checkoutOf(atNamedOutlet(services, call, READERS).outlet.id, variant);
  });

  routes.put('/stores/:storeId/marketplace-checkout-payment-methods', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'settings:update');
    const variant = oneOf(call.body, 'variant', ['b2c', 'b2b']);
    // Filtered before the test for emptiness, so a list of nothing but unsupported methods is
    // refused like an empty one.
    const methods = onlineMarketplaceCheckoutMethods(textList(call.body, 'methods'));
    if (methods.length === 0) throw badRequest('Online orders need at least one way to pay.');
    // Both variants live in one column. The spread keeps the other one: without it, saving b2b
    // would wipe the choice for b2c.
    const before = asInput(settingsOf(outlet.id).marketplace_checkout_payment_methods);
    store.change({ userId: user.id }, (write) =>
      write.put('store_settings', {
        store_id: outlet.id,
        marketplace_checkout_payment_methods: { ...before, [variant]: methods },
      }),
    );
    return checkoutOf(outlet.id, variant);
  });

  routes.get('/stores/:storeId/till-payment-methods', (call) => ({
    pos_payment_policy: TENDER_POLICY,
    ...tendersOf(store, atNamedOutlet(services, call, READERS).outlet.id),
  }));

  // Says what is switched, not what is left: nothing that the caller didn't know of goes off.
  routes.put('/stores/:storeId/till-payment-methods', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'settings:update');
    const before = tendersOf(store, outlet.id);
    // With cash and cod on, sending only `{ card: true }` gives cash, card and cod. Sending `{
    // cash: false }` instead leaves cod alone, which the next check refuses.
    const methods = switched(before.allowed_methods, asInput(call.body.methods), TENDER_POLICY.global_enabled);
    // Cash on delivery stays as it is: an outlet has no switch for it.
    if (methods.every((id) => id === 'cod')) throw badRequest('A till needs at least one way to take money.');
    // The ledger switches work the same way but have no minimum: all of them may be off.
    const ledger_enabled = switched(
      before.ledger_enabled,
      asInput(call.body.ledger_enabled),
      TENDER_POLICY.ledger_enabled,
    );
    store.change({ userId: user.id }, (write) =>
      write.put('store_settings', { store_id: outlet.id, pos_payment_methods: { methods, ledger_enabled } }),
    );
    // Read again after the write, so the answer shows what the tills will get.
    return { pos_payment_policy: TENDER_POLICY, ...tendersOf(store, outlet.id) };
  });

  const shownProfile = (storeId: string) => {
    const profile = payoutProfileOf(store, storeId);
    if (!profile) return { payout_profile: null };
    // The whole number is taken out here, and answers carry only the masked one. Return a payout
    // profile through this function, never straight from the store.
    const { account_number: _, ...shown } = profile;
    const masked_account_number = maskedNumber(profile);
    return { payout_profile: { ...shown, masked_account_number, snapshot_token: payoutTokenOf(profile) } };
  };

  routes.get('/stores/:storeId/payout-profile', (call) =>
    shownProfile(atNamedOutlet(services, call, READERS).outlet.id),
  );

  routes.put('/stores/:storeId/payout-profile', (call) => {
    const { outlet, member, user } = atNamedOutlet(services, call, 'settings:update');
    // Stricter than the other settings: the right `settings:update` alone isn't enough to redirect
    // money.
    if (member.role !== 'owner' && !isOrgAdmin(member))
      throw forbidden('Only the owner or an administrator changes where money is paid out.');
    const { body } = call;
    // Spaces and hyphens go before the check: “024 000 0001” becomes “0240000001”, whose 10 digits
    // fit the range of 9 to 15. A leading plus is allowed.
    const number = optionalName(body, 'account_number')?.replaceAll(/[\s-]/g, '');
    if (number !== undefined && !/^\+?\d{9,15}$/.test(number))
      throw badRequest('Enter a mobile money number.', { errors: { account_number: 'a phone number' } });
    const before = store.get('payout_profiles', outlet.id);
    // A number may be left out only if one is stored, because clients see it masked and can't send
    // it back.
    if (!number && !before)
      throw badRequest('Enter the number that money is paid out to.', { errors: { account_number: 'required' } });
    // `account_number` is left out of the row when none was sent, so the stored one isn't
    // overwritten. The holder's name has no such exception: left out, it becomes null.
    const account: Row = {
      account_name: optionalName(body, 'account_name') ?? null,
      mobile_network: oneOf(body, 'mobile_network', MOBILE_NETWORKS),
      ...(number && { account_number: number }),
    };
    // A number belongs to its network and its holder: a correction was meant for the number that the person saw.
    const isStale = (optionalText(body, 'expected_token') ?? payoutTokenOf(before)) !== payoutTokenOf(before);
    // A save that got through changes the token, so the same request sent again arrives with an
    // old one. It passes if every value it sends is already stored. A request without a token
    // isn't treated as stale at all.
    const isRepeat = Object.entries(account).every(([column, value]) => before?.[column] === value);
    if (isStale && !isRepeat) {
      const code = PAYOUT_NUMBER_CHANGED;
      throw conflict('The payout number was changed meanwhile.', { code, ...shownProfile(outlet.id) });
    }
    // Each save makes a new `snapshot_token`, even if no value differs, and puts the profile back
    // to pending.
    store.change({ userId: user.id }, (write) =>
      write.put('payout_profiles', {
        store_id: outlet.id,
        provider: 'mobile_money',
        country_code: optionalText(body, 'country_code') ?? 'GH',
        ...account,
        // Nobody has looked at a new number, nor at a new name for it.
        verification_status: 'pending',
        snapshot_token: randomUUID(),
      }),
    );
    return shownProfile(outlet.id);
  });

  routes.get('/stores/:storeId/online-stock-sources', (call) =>
    onlineStockOf(atNamedOutlet(services, call, READERS).outlet),
  );

  function onlineStockOf(outlet: StoreRow) {
    // A listed product counts as online unless its row at this outlet switches the marketplace
    // off. A product without such a row counts.
    const online = listedAt(store, outlet.id).filter(
      (id) => store.get('store_products', `${outlet.id}:${id}`)?.marketplace_enabled !== false,
    );
    const floor = floorOf(store, outlet.id);
    // Only warehouses that are enabled, not deleted and serving this outlet can be a source.
    const warehouses = store
      .having('inventory_locations', 'merchant_id', outlet.merchant_id)
      .filter((place) => place.location_type === 'warehouse' && place.is_active !== false && !place.deleted_at)
      .filter((place) => servesOutlet(store, 'warehouse', String(place.id), outlet.id))
      .map((place) => String(place.id));
    // The outlet's own floor comes first, and is skipped if there is none.
    const sources = [floor, ...warehouses].flatMap((placeId) => {
      if (!placeId) return [];
      // Counts products, not pieces: 40 of one product and 1 of another make 2.
      const in_stock_count = online.filter((id) => balanceAt(store, outlet.id, id, placeId) > 0).length;
      // Looks at all balances of the place, whatever the product or outlet. It tells a place that
      // has run out from one where nothing was ever booked.
      const has_stock_history = store.having('inventory_balances', 'location_id', placeId).length > 0;
      // The floor is shown with a null id, which sets it apart from the warehouses.
      return [{ location_id: placeId === floor ? null : placeId, in_stock_count, has_stock_history }];
    });
    return { listed_count: online.length, sources };
  }

  /** The stand-in marketplace: what a shopper may see of an outlet. */
  routes.get('/marketplace/stores/:code', (call: Call) => {
    const outlet = store.all('stores').find((row) => row.store_code === call.params.code);
    // An archived outlet gets the same answer as an unknown code.
    if (!outlet || isArchived(store, outlet)) throw notFound('There is no such store.');
    // Tested before the closed state, because that answer gives the name and a hidden outlet must
    // not show it.
    if (outlet.marketplace_visibility === 'hidden') return { about: 'This store is private.' };
    if (outlet.accepts_new_commerce === false) return { name: outlet.name, about: 'This store takes no new orders.' };
    // Holds the rows themselves, so the number of products is its length.
    const count = store
      .ofOutlet('store_products', outlet.id)
      .filter((row) => isListedAt(store, outlet.id, row.product_id));
    return { name: outlet.name, about: `${count.length} products. Orders are taken on the marketplace.` };
  });
}

function deliveryPolicyFrom(body: Input): DeliveryPricingPolicy {
  const mode = oneOf(body, 'mode', ['manual', 'flat_rate', 'free_over_threshold']);
  const flat_fee_cents = optionalCents(body, 'flat_fee_cents') ?? 0;
  // The other modes have no threshold, and one that is sent with them is dropped. A missing fee
  // becomes 0.
  if (mode !== 'free_over_threshold') return { mode, flat_fee_cents, free_delivery_threshold_cents: null };
  // A missing threshold becomes 0 and is refused along with a sent 0, so this mode always has a
  // positive one.
  const threshold = optionalCents(body, 'free_delivery_threshold_cents') ?? 0;
  if (threshold <= 0) throw badRequest('Enter a free-delivery threshold amount.');
  return { mode, flat_fee_cents, free_delivery_threshold_cents: threshold };
}

/** The list in the platform's order, with the named ones switched on or off. */
const switched = (present: readonly string[], changes: Input, known: readonly string[]): string[] =>
  known.filter((id) => optionalFlag(changes, id) ?? present.includes(id));
