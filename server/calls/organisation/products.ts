/*
 * Routes to read, delete, list, price and pack one product across the outlets of its organisation.
 * A unit has common settings, and an outlet may hold a row of its own that overrides them, where
 * null means that the common value applies; unitAt and listingAt merge the two for the answers.
 * Which outlets are shown or may be changed depends on the user's rights at each. Adding packs is
 * guarded by a token made from the product's price and units, so that a form opened earlier can't
 * build on units that have changed since.
 */
import { randomUUID } from 'node:crypto';
import { defaultFractionalForUnitType } from '../../../src/lib/catalog/units';
import {
  atMerchant,
  atOutlet,
  atProduct,
  findOwnRow,
  outletsAllowing,
  ownRow,
  roleInMerchant,
} from '../../auth/access';
import { keptByOutlet, outletKeepingProduct } from '../../auth/product-rights';
import { may } from '../../auth/roles';
import { currencyOfCatalog } from '../../books/catalog/catalogs';
import { imagesOf } from '../../books/catalog/images';
import { isListedAt, setListed } from '../../books/catalog/listings';
import {
  catalogTiersOf,
  outletUnitOf,
  retireProduct,
  setOutletUnit,
  unitsOf,
  unitsWithBase,
} from '../../books/catalog/products';
import { discountOf, isOn, pricedUnitAt } from '../../books/catalog/till-prices';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import {
  type Input,
  inputList,
  optionalCents,
  optionalFlag,
  optionalText,
  requiredNumber,
  requiredText,
} from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/**
 * Keeps "not set here" apart from "switched off": undefined and null give null, while false stays
 * false.
 */
const override = (flag: unknown) => (flag === undefined || flag === null ? null : Boolean(flag));

/** One product of the organisation, seen from above its outlets. */
export function merchantProductCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  // Gives the value in force next to the outlet's own choice. If the outlet says false and the
  // unit true, pos_enabled comes from the outlet, pos_override is false and catalog_pos_enabled
  // still tells the common setting. is_active has no common value to fall back on, and a
  // sell_price_cents of null means that the outlet has no price of its own.
  function unitAt(storeId: string, unit: Row) {
    const own = outletUnitOf(store, storeId, unit.product_id, unit.uom_id);
    return {
      uom_id: unit.uom_id,
      name: unit.display_name ?? store.get('global_units', String(unit.uom_id))?.name ?? null,
      is_active: isOn(own?.is_active),
      pos_enabled: isOn(own?.pos_enabled ?? unit.pos_enabled),
      pos_override: override(own?.pos_enabled),
      catalog_pos_enabled: isOn(unit.pos_enabled),
      marketplace_enabled: isOn(own?.marketplace_enabled ?? unit.marketplace_enabled),
      marketplace_override: override(own?.marketplace_enabled),
      sell_price_cents: own?.sell_price_cents ?? null,
      has_override: own !== undefined,
    };
  }

  // An outlet without settings counts as version 0 and so has no channel controls.
  const protocolOf = (storeId: string) => Number(store.get('store_settings', storeId)?.store_protocol_version ?? 0);
  const hasChannelControls = (storeId: string) => protocolOf(storeId) >= 2;

  routes.get('/merchants/:merchantId/products/:productId', (call) => {
    const { outlet: home, member, user, product } = atProduct(services, call, 'products:read');
    const catalogId = call.query.get('catalog_id');
    // A product opened through a catalog that it doesn't belong to is treated as not found.
    if (catalogId && catalogId !== product.catalog_id) throw notFound('This product is not in that catalog.');
    const outlets = (right: string) => outletsAllowing(store, user.id, home.merchant_id, right);
    // The right at one outlet of the organisation is enough. It also decides whether costs are
    // shown: without it the product's and the units' costs are sent as null.
    const mayUpdate = outlets('products:update').length > 0;
    const units = unitsOf(store, product.id);
    // Listings and stock can cover different outlets, since each follows its own right: reading
    // products or reading inventory. An outlet without an inventory row reports 0.
    return {
      product: {
        ...product,
        ...(!mayUpdate && { cost_cents: null }),
        currency_code: currencyOfCatalog(store, home.merchant_id, product.catalog_id),
        images: imagesOf(store, product.id).map(({ id, image_url }, at) => ({
          id,
          url: image_url,
          sort_order: at,
          is_primary: at === 0,
        })),
      },
      packaging_token: packagingTokenOf(store, product),
      units: units.map((unit) => {
        // A base unit without a discount price of its own takes over the discount fields of the
        // product. They are spread after the unit's fields, so they replace them.
        const named = store.get('global_units', String(unit.uom_id));
        return {
          ...unit,
          ...(unit.uom_id === product.base_uom_id && unit.discount_price_cents == null && discountOf(product)),
          ...(!mayUpdate && { buy_cost_cents: null }),
          uom_name: named?.name,
          uom_abbreviation: named?.abbreviation,
        };
      }),
      listings: outlets('products:read').map(({ id, name, currency_code }) => ({
        store_id: id,
        store_name: name,
        currency_code,
        listed: isListedAt(store, id, product.id),
        channel_controls_active: hasChannelControls(id),
        units: units.map((unit) => unitAt(id, unit)),
      })),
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
        tiers: catalogTiersOf(store, product.id),
        book_rates: store
          .ofProduct('price_book_sell_options', String(product.id))
          .filter((rate) => !rate.deleted_at)
          .map((rate) => ({ ...rate, price_book_name: store.get('price_books', String(rate.price_book_id))?.name })),
      },
    };
  });

  routes.delete('/merchants/:merchantId/products/:productId', (call) => {
    const { outlet, user } = atMerchant(services, call, 'products:delete');
    const product = findOwnRow(store, outlet, 'products', call.params.productId);
    if (!product) throw notFound('There is no such product.');
    // Upper and lower case count here; only spaces around the stored name are ignored.
    if (requiredText(call.body, 'confirm_name') !== String(product.name).trim())
      throw conflict('Type the exact product name to confirm deletion.', { code: 'CONFIRM_NAME_MISMATCH' });
    // A product deleted before is still found above, so a repeated request ends here with the same
    // answer and writes nothing.
    if (product.deleted_at) return {};
    // A user may not delete a product that is still kept by an outlet where they lack the right,
    // for instance because it is listed or in stock there.
    const keeper = outletKeepingProduct(store, user.id, product);
    if (keeper) throw forbidden(keptByOutlet(keeper, product), { permission: 'products:delete' });
    const by = { userId: user.id, at: now().toISOString() };
    store.change({ userId: user.id }, (write) => retireProduct(write, store, String(product.id), by));
    return {};
  });

  routes.get('/merchants/:merchantId/products/:productId/sell-options', (call) => {
    const { outlet: home, user, product } = atProduct(services, call, 'products:read');
    // The base unit is included even if it has no row of its own. Units that aren't for selling
    // are left out.
    const units = unitsWithBase(store, product).filter((unit) => isOn(unit.allow_selling));
    return {
      stores: outletsAllowing(store, user.id, home.merchant_id, 'products:read').map(({ id, name }) => ({
        store_id: id,
        store_name: name,
        channel_controls_active: hasChannelControls(id),
        store_protocol_version: protocolOf(id),
        units: units.map((unit) => unitAt(id, unit)),
      })),
    };
  });

  routes.put('/merchants/:merchantId/products/:productId/stores/:storeId/sell-options', (call) => {
    const { outlet, user } = atOutlet(services, call, String(call.params.storeId), 'products:update');
    // The right to update products at the outlet doesn't suffice: the user also needs a role in
    // the organisation itself.
    if (!roleInMerchant(store, user.id, outlet.merchant_id))
      throw forbidden('Only business owners and admins can change outlet units.');
    const product = ownRow(store, outlet, 'products', call.params.productId, 'product');
    const units = unitsWithBase(store, product);
    return store.change({ userId: user.id }, (write) => ({
      units: inputList(call.body, 'units').map((sent) => {
        const unit = units.find((row) => row.uom_id === sent.uom_id);
        if (!unit) throw notFound('This product has no such unit.');
        const key = { store_id: outlet.id, product_id: String(product.id), uom_id: String(unit.uom_id) };
        // What is left out is reset, except pos_enabled. Sending only a uom_id switches the unit
        // on, clears the outlet's price and its marketplace choice, and leaves the till choice as
        // it was. A pos_enabled sent as null goes back to the common setting.
        setOutletUnit(write, store, key, {
          is_active: optionalFlag(sent, 'is_active') ?? true,
          ...('pos_enabled' in sent && { pos_enabled: optionalFlag(sent, 'pos_enabled') ?? null }),
          marketplace_enabled: optionalFlag(sent, 'marketplace_enabled') ?? null,
          sell_price_cents: optionalCents(sent, 'sell_price_cents') ?? null,
        });
        return unitAt(outlet.id, unit);
      }),
    }));
  });

  /** No till reads a price from the listing: it is that of a unit there. */
  function listingAt(outlet: StoreRow, product: Row) {
    // Listing rows are keyed by outlet and product, while an outlet's unit rows also need the
    // unit.
    const listing = store.get('store_products', `${outlet.id}:${product.id}`);
    return {
      store_id: outlet.id,
      is_active: Boolean(listing?.is_active),
      marketplace_enabled: isOn(listing?.marketplace_enabled),
      marketplace_override: override(listing?.marketplace_enabled),
      price_cents:
        outletUnitOf(store, outlet.id, product.id, pricedUnitAt(store, outlet, product)?.uom_id)?.sell_price_cents ??
        null,
    };
  }

  routes.put('/merchants/:merchantId/products/:productId/listings', (call) => {
    const { outlet: home, user, product } = atProduct(services, call, 'products:update');
    const allowed = outletsAllowing(store, user.id, home.merchant_id, 'products:update');
    // Every entry is read and checked before the first write, so one outlet that the user may not
    // change refuses the whole request.
    const wanted = inputList(call.body, 'listings').map((sent) => {
      const outlet = allowed.find(({ id }) => id === sent.store_id);
      if (!outlet) throw forbidden('Your role does not allow this.', { permission: 'products:update' });
      return { outlet, ...readListing(sent, outlet, product) };
    });
    return store.change({ userId: user.id }, (write) => ({
      listings: wanted.map(({ outlet, isListed, price }) => {
        const product_id = String(product.id);
        // Undefined means that the caller didn't mention is_active; the listing then stays as it
        // is, also when a price is sent.
        if (isListed !== undefined) setListed(write, store, { storeId: outlet.id, isListed }, [product_id]);
        const key = { store_id: outlet.id, product_id, uom_id: String(pricedUnitAt(store, outlet, product)?.uom_id) };
        // A price of null removes the outlet's own price, and undefined leaves it alone. Without a
        // base unit no price is written, as the key may then name no real unit.
        if (price !== undefined && product.base_uom_id) setOutletUnit(write, store, key, { sell_price_cents: price });
        // Read back from the store after the writes, so the answer shows the new state.
        return listingAt(outlet, product);
      }),
    }));
  });

  routes.post('/merchants/:merchantId/products/:productId/packaging', (call) => {
    const { user, product } = atProduct(services, call, 'products:update');
    const packs = inputList(call.body, 'units').map((sent) => readPack(store, product, sent));
    if (new Set(packs.map((pack) => pack.uom_id)).size < packs.length) throw badRequest('A unit is named twice.');
    const units = unitsOf(store, product.id);
    const knownOf = (pack: Row) => units.find((unit) => unit.uom_id === pack.uom_id);
    // For a unit that the product doesn't have, Number(undefined) is NaN, which equals no size, so
    // it counts as not there.
    const isThere = (pack: Row) => Number(knownOf(pack)?.conversion_factor) === pack.conversion_factor;
    // No price and null are the same here. A unit that doesn't exist yet can pass this test, but
    // not isThere.
    const isPricedSo = (pack: Row) => (knownOf(pack)?.sell_price_cents ?? null) === pack.sell_price_cents;
    const stockPrice = optionalCents(call.body, 'stock_price_cents');
    // Set up as asked, by a call whose answer got lost.
    const isDone = packs.every((pack) => isThere(pack) && isPricedSo(pack));
    // Has to come before the token check, because the first call changed the token itself. A box
    // of 12 sent twice answers 1 both times. A stock price that wasn't sent is taken as unchanged.
    if (isDone && (stockPrice ?? product.price_cents) === product.price_cents) return { added_count: packs.length };
    if (requiredText(call.body, 'expected_token') !== packagingTokenOf(store, product)) {
      throw conflict('The packaging was changed elsewhere. Look at it again, then save.', { code: 'PACKAGING_STALE' });
    }
    // The token is good, but a pack with this unit exists in another size. Its size is not
    // overwritten: with a box of 12 in place, a box of 24 is refused.
    const clash = packs.find((pack) => knownOf(pack) && !isThere(pack));
    if (clash) {
      const name = store.get('global_units', String(clash.uom_id))?.name;
      throw conflict(`${name} is set up with another size.`, { code: 'PACKAGING_CONFLICT' });
    }
    // Packs that already exist in the same size are left as they are and aren't counted as added.
    const added = packs.filter((pack) => !knownOf(pack));
    store.change({ userId: user.id }, (write) => {
      added.forEach((pack, index) => {
        // New packs go behind the existing units: with 2 units in place, the next ones get
        // display_order 2 and 3.
        write.put('product_uom_stacks', { ...pack, id: randomUUID(), display_order: units.length + index });
      });
      if (stockPrice === undefined) return;
      // The stock unit's price stands on the product and, if the base unit has a row, there too.
      // Both are written together so that they don't drift apart.
      const base = units.find((unit) => unit.uom_id === product.base_uom_id);
      if (base) write.put('product_uom_stacks', { id: base.id, sell_price_cents: stockPrice });
      write.put('products', { id: product.id, price_cents: stockPrice });
    });
    return { added_count: added.length };
  });
}

/**
 * Both results have a state for "not mentioned": undefined leaves the listing or the price alone,
 * while a price of null removes it.
 */
function readListing(sent: Input, outlet: StoreRow, product: Row) {
  const isListed = optionalFlag(sent, 'is_active');
  // Only switching on needs the same catalog. A product can be taken off the list at an outlet
  // that has since moved to another one.
  if (isListed && outlet.catalog_id !== product.catalog_id) {
    throw conflict(`${outlet.name} sells from another catalog.`, { code: 'OFF_CATALOG' });
  }
  const price = 'price_cents' in sent ? (optionalCents(sent, 'price_cents') ?? null) : undefined;
  // An outlet price belongs to a unit, so without a base unit there is nothing to put it on.
  // Removing a price passes.
  if (price && !product.base_uom_id) {
    throw conflict('This product has no base unit, so an outlet price cannot be set.', { code: 'NO_BASE_UNIT' });
  }
  return { isListed, price };
}

function readPack(store: Store, product: Row, sent: Input): Row {
  const uom_id = requiredText(sent, 'uom_id');
  const unit = store.get('global_units', uom_id);
  if (!unit) throw badRequest('There is no such unit.');
  // The size of a pack is counted in the stock unit, so that unit can't be a pack of itself.
  if (uom_id === product.base_uom_id) throw badRequest('The stock unit is no pack.');
  // A new pack is no default for buying, selling, till or marketplace, so adding it doesn't
  // displace the present ones. Whether it is sold in fractions follows from the type of the unit,
  // not from the request.
  return {
    product_id: product.id,
    uom_id,
    conversion_factor: requiredNumber(sent, 'conversion_factor', { min: 0.0001 }),
    display_name: optionalText(sent, 'display_name') ?? null,
    sell_price_cents: optionalCents(sent, 'sell_price_cents') ?? null,
    buy_cost_cents: optionalCents(sent, 'buy_cost_cents') ?? null,
    allow_buying: optionalFlag(sent, 'allow_buying') ?? true,
    allow_selling: optionalFlag(sent, 'allow_selling') ?? true,
    is_default_buy: false,
    is_default_sell: false,
    is_default_pos: false,
    is_default_marketplace: false,
    marketplace_enabled: true,
    pos_enabled: true,
    warehouse_enabled: true,
    is_fractional: defaultFractionalForUnitType(unit.type),
  };
}

/** Changes with the product's price and with every change of its units. */
const packagingTokenOf = (store: Store, product: Row): string =>
  [
    product.base_uom_id ?? '',
    product.price_cents ?? '',
    ...unitsOf(store, product.id).map(({ id, version }) => `${id}:${version}`),
  ].join('|');
