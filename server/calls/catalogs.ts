/*
 * Answers calls that look at products from the level of a merchant instead of one outlet: a full
 * product page, an outlet's own settings for selling a unit, and the unit rules of a catalog. The
 * settings of a unit start on its row in product_uom_stacks, and an outlet may lay a row in
 * store_product_sell_options over them, whose values win where they are not null. One helper
 * merges the two for both the page and the call that changes them. Rule changes go to the stack
 * row itself and need the token from an earlier read, so that a stale screen cannot overwrite
 * newer values.
 */
import { atMerchant, atOutlet, outletsAllowing, ownRow, roleInMerchant } from '../auth/access';
import { may } from '../auth/roles';
import { imagesOf } from '../books/images';
import type { Row, StoreRow } from '../data/rows';
import type { Writer } from '../data/store';
import { forbidden, notFound } from '../http/errors';
import { type Input, inputList, optionalCents, optionalFlag, requiredText } from '../http/input';
import type { Call, Router } from '../http/router';
import type { Services } from '../services';

/**
 * The only rule fields a change can flip. The rules also report allow_selling, but a change that
 * names it has no effect on it.
 */
const SWITCHES = ['pos_enabled', 'marketplace_enabled', 'is_fractional'] as const;

/**
 * A flag that was never set counts as on: null and undefined give true, false and 0 give false.
 */
const isOn = (flag: unknown) => Boolean(flag ?? true);
/**
 * Keeps "not set" apart from "off": null stays null here, where isOn would make it true.
 */
const override = (flag: unknown) => (flag === undefined || flag === null ? null : Boolean(flag));

/** A merchant's products, seen from above its outlets. */
export function merchantProductCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  // Scans the whole table and compares strictly, so the value must have the same type as the
  // column. Rows with a deleted_at are left out.
  const live = (table: string, column: string, value: unknown) =>
    store.all(table).filter((row) => row[column] === value && !row.deleted_at);
  const stacksOf = (productId: unknown) =>
    live('product_uom_stacks', 'product_id', productId).sort(
      (a, b) => Number(a.display_order) - Number(b.display_order),
    );
  // Here a missing row means no, unlike the unit flags, where a missing value means yes.
  const isListed = (storeId: unknown, product: Row) =>
    Boolean(store.get('store_products', `${storeId}:${product.id}`)?.is_active);

  // Checks the right at the merchant first, then that the catalog belongs there. Both unit-rule
  // calls work only on the products returned here, which keeps them inside the catalog named in
  // the path.
  function inCatalog(call: Call, right: string) {
    const at = atMerchant(services, call, right);
    const catalog = ownRow(store, at.store, 'catalogs', call.params.catalogId, 'catalog');
    return { ...at, products: live('products', 'catalog_id', catalog.id) };
  }

  // Gives the value in force next to where it came from. With pos_enabled false on the stack and
  // null at the outlet, the unit is off and pos_override is null; with true at the outlet it is
  // on, pos_override is true and catalog_pos_enabled still says false.
  function unitAt(storeId: string, stack: Row) {
    const found = store.get('store_product_sell_options', `${storeId}:${stack.product_id}:${stack.uom_id}`);
    // A deleted row counts as no row, which is how an outlet goes back to following the catalog.
    const own = found?.deleted_at ? undefined : found;
    return {
      uom_id: stack.uom_id,
      is_active: isOn(own?.is_active),
      pos_enabled: isOn(own?.pos_enabled ?? stack.pos_enabled),
      pos_override: override(own?.pos_enabled),
      catalog_pos_enabled: isOn(stack.pos_enabled),
      marketplace_enabled: isOn(own?.marketplace_enabled ?? stack.marketplace_enabled),
      marketplace_override: override(own?.marketplace_enabled),
      sell_price_cents: own?.sell_price_cents ?? null,
      has_override: own !== undefined,
    };
  }

  routes.get('/merchants/:merchantId/products/:productId', (call) => {
    const { store: home, member, user } = atMerchant(services, call, 'products:read');
    const product = ownRow(store, home, 'products', call.params.productId, 'product');
    const catalogId = call.query.get('catalog_id');
    // The catalog is optional in the query, but one that is given has to match.
    if (catalogId && catalogId !== product.catalog_id) throw notFound('This product is not in that catalog.');
    // The list depends on the right asked for, so the listings and the stock below may cover
    // different outlets.
    const outlets = (right: string) => outletsAllowing(store, user.id, home.merchant_id, right);
    // The right at a single outlet is enough to see costs and to get the update permissions.
    const mayUpdate = outlets('products:update').length > 0;
    const stacks = stacksOf(product.id);
    const listingAt = ({ id, name }: StoreRow) => ({
      store_id: id,
      store_name: name,
      listed: isListed(id, product),
      channel_controls_active: Number(store.get('store_settings', id)?.store_protocol_version) >= 2,
      units: stacks.map((stack) => unitAt(id, stack)),
    });
    // Hidden costs are sent as null and not left out, so the fields are there for every reader.
    // Images are renumbered from 0 by their place in the list, and the first is the primary one.
    // The tiers are those tied to neither an outlet nor a price book.
    return {
      product: {
        ...product,
        ...(!mayUpdate && { cost_cents: null }),
        images: imagesOf(store, product.id).map(({ id, image_url }, at) => ({
          id,
          url: image_url,
          sort_order: at,
          is_primary: at === 0,
        })),
      },
      units: stacks.map((stack) => {
        const unit = store.get('global_units', String(stack.uom_id));
        return {
          ...stack,
          ...(!mayUpdate && { buy_cost_cents: null }),
          uom_name: unit?.name,
          uom_abbreviation: unit?.abbreviation,
        };
      }),
      listings: outlets('products:read').map(listingAt),
      stock: outlets('inventory:read').map(({ id }) => ({
        store_id: id,
        quantity: store.get('inventory', `${id}:${product.id}`)?.quantity ?? 0,
      })),
      permissions: {
        can_update_product: mayUpdate,
        can_update_prices: mayUpdate,
        can_review_prices: mayUpdate,
        can_view_costs: mayUpdate,
        can_manage_outlet_units: mayUpdate,
        can_view_inventory: may(member, 'inventory:read'),
        can_adjust_inventory: may(member, 'inventory:adjust'),
      },
      pricing: {
        tiers: live('product_price_tiers', 'product_id', product.id).filter(
          (tier) => !tier.store_id && !tier.price_book_id,
        ),
        book_rates: live('price_book_sell_options', 'product_id', product.id).map((rate) => ({
          ...rate,
          price_book_name: store.get('price_books', String(rate.price_book_id))?.name,
        })),
      },
    };
  });

  routes.put('/merchants/:merchantId/products/:productId/stores/:storeId/sell-options', (call) => {
    const { store: outlet, user } = atOutlet(services, call, String(call.params.storeId), 'products:update');
    // The right at the outlet does not suffice: the user also needs a role in the merchant that
    // owns it.
    if (!roleInMerchant(store, user.id, outlet.merchant_id))
      throw forbidden('Only business owners and admins can change outlet units.');
    const product = ownRow(store, outlet, 'products', call.params.productId, 'product');
    const stacks = stacksOf(product.id);
    return store.change({ userId: user.id }, (write) => ({
      units: inputList(call.body, 'units').map((unit) => {
        const stack = stacks.find((row) => row.uom_id === unit.uom_id);
        if (!stack) throw notFound('This product has no such unit.');
        // A missing pos_enabled keeps the override the outlet has, while a missing
        // marketplace_enabled or sell_price_cents clears it. A caller that wants to keep those two
        // must send them again.
        const own = {
          pos_enabled:
            'pos_enabled' in unit ? (optionalFlag(unit, 'pos_enabled') ?? null) : unitAt(outlet.id, stack).pos_override,
          marketplace_enabled: optionalFlag(unit, 'marketplace_enabled') ?? null,
          sell_price_cents: optionalCents(unit, 'sell_price_cents') ?? null,
        };
        // Leaving is_active out switches the unit on.
        const isActive = optionalFlag(unit, 'is_active') ?? true;
        // An active unit with three nulls says nothing of its own, so its row is marked deleted. A
        // unit switched off keeps its row even with three nulls, and so does a price of 0, because
        // 0 is not null.
        const followsCatalog = isActive && Object.values(own).every((value) => value === null);
        const key = { store_id: outlet.id, product_id: product.id, uom_id: stack.uom_id };
        const deleted_at = followsCatalog ? now().toISOString() : null;
        // The key is the same each time, so a null deleted_at also brings back a row that was
        // marked deleted before.
        write.put('store_product_sell_options', { ...key, ...own, is_active: isActive, deleted_at });
        // Reads the merged values back from the store, so this has to come after the put and
        // relies on the write being visible within the change.
        return unitAt(outlet.id, stack);
      }),
    }));
  });

  // Describes a stack as the rule screen sees it. The token joins id and version, such as "s1:3",
  // and stops matching once the version differs.
  function ruleOf(stack: Row) {
    const isBase = Number(stack.conversion_factor ?? 1) === 1;
    // Balances are kept in base units, so they are looked at only for the unit with factor 1,
    // which is also the default. A balance of 2.5 sets has_fractional_stock there; a pack of 12
    // reports false whatever the stock.
    const balances = isBase ? live('inventory_balances', 'product_id', stack.product_id) : [];
    return {
      product_id: stack.product_id,
      uom_id: stack.uom_id,
      allow_selling: isOn(stack.allow_selling),
      pos_enabled: isOn(stack.pos_enabled),
      marketplace_enabled: isOn(stack.marketplace_enabled),
      is_fractional: Boolean(stack.is_fractional),
      snapshot_token: `${stack.id}:${stack.version}`,
      has_fractional_stock: balances.some((row) => !Number.isInteger(row.quantity_base)),
    };
  }

  // Returns an outcome for a missing unit, a stale token or a limit conflict instead of throwing,
  // so the other changes in the same request still get their turn.
  function changeRule(write: Writer, products: readonly Row[], change: Input) {
    const productId = products.find(({ id }) => id === change.product_id)?.id;
    const stack = productId && stacksOf(productId).find((row) => row.uom_id === change.uom_id);
    if (!stack) return { status: 'error', code: 'NOT_FOUND', message: 'This product has no such unit.' };
    const rule = ruleOf(stack);
    // Compared before looking for differences, so a stale request is refused even if it would have
    // changed nothing.
    if (requiredText(change, 'expected_token') !== rule.snapshot_token) {
      return { status: 'conflict', code: 'STALE', message: 'This unit was changed elsewhere.' };
    }
    // A switch that is left out takes its present value and so never counts as flipped, just like
    // one sent with the value it has.
    const flipped = SWITCHES.filter((key) => (optionalFlag(change, key) ?? rule[key]) !== rule[key]);
    if (flipped.length === 0) return { status: 'unchanged' };
    // A missing limit counts as 0, which is whole.
    const hasFractionalLimit = [stack.min_sell_quantity, stack.max_sell_quantity].some(
      (limit) => !Number.isInteger(limit ?? 0),
    );
    // Matters only when fractions are being switched off: a minimum of 0.5 could then no longer be
    // met exactly, while a minimum of 2 is fine.
    if (flipped.includes('is_fractional') && rule.is_fractional && hasFractionalLimit) {
      return {
        status: 'conflict',
        code: 'LIMIT_CONFLICT',
        message: 'Its minimum or maximum is a fraction. Change that first.',
      };
    }
    // Only switches that differ are written. As each has two states, the opposite of the present
    // value is the value asked for.
    write.put('product_uom_stacks', { id: stack.id, ...Object.fromEntries(flipped.map((key) => [key, !rule[key]])) });
    return { status: 'updated' };
  }

  routes.get('/merchants/:merchantId/catalogs/:catalogId/unit-rules', (call) => {
    const ids = call.query.get('product_ids')?.split(',') ?? [];
    // Without product_ids the answer has no rows, and ids from outside the catalog are dropped
    // silently.
    const products = inCatalog(call, 'products:read').products.filter(({ id }) => ids.includes(String(id)));
    return { rows: products.flatMap(({ id }) => stacksOf(id).map(ruleOf)) };
  });

  routes.patch('/merchants/:merchantId/catalogs/:catalogId/unit-rules', (call) => {
    const { products, user } = inCatalog(call, 'products:update');
    // Gives one result per change in the order sent, with the ids repeated so that the caller can
    // match them up.
    return store.change({ userId: user.id }, (write) => ({
      results: inputList(call.body, 'changes').map((change) => ({
        product_id: change.product_id,
        uom_id: change.uom_id,
        ...changeRule(write, products, change),
      })),
    }));
  });
}
