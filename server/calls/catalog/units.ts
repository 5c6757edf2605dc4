/*
 * Serves the units of measure that products share and, for each product, its packs, its volume
 * prices and the options it is sold in. Shared units are only added here, while packs and tiers
 * arrive as whole lists: stored rows that a list leaves out are marked deleted, matching ones keep
 * their id, and new ones get one. A list is read and checked in full before the store is changed,
 * so one bad entry leaves everything as it was. Sell options aren't stored but worked out at each
 * read.
 */
import { randomUUID } from 'node:crypto';
import { measuredUnitType } from '../../../src/lib/intake/packaging-text';
import { endOfTypedDiscount } from '../../../src/lib/pricing/unit-price';
import { isSyncUuid } from '../../../src/lib/sync/outbox/sync-ids';
import { atProduct, requireRightAnywhere, signedIn } from '../../auth/access';
import {
  catalogTiersOf,
  LONGEST_UNIT,
  namedUnitsOf,
  outletUnitOf,
  unitsOf,
  unitsWithBase,
} from '../../books/catalog/products';
import { discountOf } from '../../books/catalog/till-prices';
import type { Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { badRequest } from '../../http/errors';
import {
  type Input,
  inputList,
  oneOf,
  optionalCents,
  optionalFlag,
  optionalName,
  optionalNumber,
  optionalText,
  requiredCents,
  requiredName,
  requiredNumber,
  requiredText,
} from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/**
 * The lowest factor that a unit or pack may carry, which rules out 0 and negative ones.
 */
const SMALLEST_FACTOR = { min: 0.0001 };

/** The shared units of measure, and a product's packs and volume prices. */
export function unitCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  routes.get('/units', (call) => {
    signedIn(services, call);
    return store.all('global_units');
  });

  routes.post('/units', (call) => {
    const { user } = signedIn(services, call);
    // An import makes the units that its list names.
    requireRightAnywhere(store, user.id, ['products:create', 'products:update', 'products:import']);
    const { body } = call;
    const name = requiredName(body, 'name', LONGEST_UNIT);
    // A missing type becomes "count", and "count" is checked once more against the unit's name
    // below. Any other type is kept as sent.
    const type = optionalName(body, 'type', LONGEST_UNIT) ?? 'count';
    const unit = {
      name,
      abbreviation: requiredName(body, 'abbreviation', LONGEST_UNIT),
      // A till that knows no better counts yards, and would sell none in parts.
      type: type === 'count' ? (measuredUnitType(name) ?? type) : type,
      conversion_factor: optionalNumber(body, 'conversion_factor', SMALLEST_FACTOR) ?? 1,
      is_active: optionalFlag(body, 'is_active') ?? true,
    };
    // A till that didn't wait for the answer has made it under this id, and sends it once more.
    const id = isSyncUuid(body.id) ? body.id : randomUUID();
    // An active unit of the same name in any letter case is returned instead of a second one:
    // "crate" finds "Crate". The id in the answer can therefore differ from the one sent. An
    // inactive unit doesn't hold its name.
    const known = store
      .all('global_units')
      .find((row) => row.id === id || (row.is_active && String(row.name).toLowerCase() === unit.name.toLowerCase()));
    return known ?? store.change({}, (write) => write.put('global_units', { id, ...unit }));
  });

  routes.get('/products/:productId/sell-options', (call) => {
    const { outlet, product } = atProduct(services, call, 'products:read');
    return sellOptionsOf(store, outlet.id, product);
  });

  routes.get('/products/:productId/uom-stack', (call) =>
    namedUnitsOf(store, atProduct(services, call, 'products:read').product.id),
  );

  routes.post('/products/:productId/uom-stack', (call) => {
    const { product } = atProduct(services, call, 'products:update');
    // Naming a base unit is optional, but a named one must exist. Without one the product row
    // isn't written below, and just the packs change.
    const baseId = optionalText(call.body, 'base_uom_id') && unitIdOf(store, call.body, 'base_uom_id');
    const stack = wholeList(call.body, 'stack').map((entry, position) =>
      readUnit(store, entry, position, baseId ?? product.base_uom_id),
    );
    // Rows are matched by unit further down, so a unit named twice would write to one row twice or
    // get two new rows.
    if (new Set(stack.map((unit) => unit.uom_id)).size < stack.length) throw badRequest('A unit is named twice.');
    store.change({}, (write) => {
      const live = unitsOf(store, product.id);
      // With piece and box stored and box and crate sent, the piece is marked deleted, the box
      // keeps its row id and the crate gets a new one.
      for (const dropped of live.filter((row) => !stack.some((unit) => unit.uom_id === row.uom_id))) {
        write.put('product_uom_stacks', { ...dropped, deleted_at: now().toISOString() });
      }
      for (const unit of stack) {
        const id = live.find((row) => row.uom_id === unit.uom_id)?.id ?? randomUUID();
        // readUnit fills in every column it knows, so a price or name left out of the entry is
        // cleared here and not carried over from the stored row.
        write.put('product_uom_stacks', { ...unit, id, product_id: product.id });
      }
      // Stays undefined if no base unit was sent or the list doesn't contain it. Then ofBase adds
      // nothing, and the product keeps its price and cost.
      const base = stack.find((unit) => unit.uom_id === baseId);
      // The product's price and cost follow its base unit. If that unit has no price, the
      // product's 4000 stays 4000; if it has no cost, the product's cost becomes null.
      const ofBase = base && {
        price_cents: base.sell_price_cents ?? product.price_cents,
        cost_cents: base.buy_cost_cents,
      };
      const discount = endOfTypedDiscount(discountOf(product), product.base_uom_id, baseId);
      if (baseId) write.put('products', { id: product.id, base_uom_id: baseId, ...discount, ...ofBase });
    });
    return { success: true, base_uom_id: baseId };
  });

  routes.get('/products/:productId/price-tiers', (call) =>
    catalogTiersOf(store, atProduct(services, call, 'products:read').product.id),
  );

  routes.put('/products/:productId/price-tiers', (call) => {
    const { product } = atProduct(services, call, 'products:update');
    // Read before the change, and used both to decide which sent ids may be kept and which tiers
    // have dropped out. With a and b stored and b and x sent, a is marked deleted, b is updated
    // and x is saved under a new id.
    const live = catalogTiersOf(store, product.id);
    const tiers = wholeList(call.body, 'tiers').map((tier, position) => ({
      ...readTier(store, tier, position),
      // Any other id may be an outlet's tier, or another product's.
      id: live.find(({ id }) => id === tier.id)?.id ?? randomUUID(),
      product_id: product.id,
    }));
    store.change({}, (write) => {
      for (const dropped of live.filter((row) => !tiers.some(({ id }) => id === row.id))) {
        write.put('product_price_tiers', { ...dropped, deleted_at: now().toISOString() });
      }
      for (const tier of tiers) write.put('product_price_tiers', tier);
    });
    // Read again, so that the caller learns the ids that were given out.
    return catalogTiersOf(store, product.id);
  });
}

/** The list replaces what is stored, so a missing one must not count as empty. */
function wholeList(body: Input, key: string): Input[] {
  // Both undefined and null are refused. An empty list passes and clears what is stored.
  if (body[key] == null) throw badRequest(`${key} is required.`, { errors: { [key]: 'required' } });
  return inputList(body, key);
}

/**
 * Gives back the id only if the shared units contain it, so no pack or tier points to an unknown
 * unit. Whether the unit is active doesn't matter here.
 */
function unitIdOf(store: Store, input: Input, key = 'uom_id'): string {
  const id = requiredText(input, key);
  if (!store.get('global_units', id)) throw badRequest('There is no such unit.', { errors: { [key]: 'unknown' } });
  return id;
}

/**
 * Together with the list below, these are the flags that readUnit takes from an entry; one that is
 * in neither list is ignored.
 */
const OFF_UNLESS_SAID = [
  'allow_buying',
  'allow_selling',
  'is_default_buy',
  'is_default_sell',
  'is_default_pos',
  'is_default_marketplace',
];
const ON_UNLESS_SAID = ['marketplace_enabled', 'pos_enabled', 'warehouse_enabled', 'is_fractional'];

function readUnit(store: Store, entry: Input, position: number, baseId: unknown) {
  const uom_id = unitIdOf(store, entry);
  // Left out, allow_selling becomes false and pos_enabled true. A false that was sent stays false,
  // since only a missing value takes the default.
  const flags = [...OFF_UNLESS_SAID, ...ON_UNLESS_SAID].map((flag): [string, boolean] => [
    flag,
    optionalFlag(entry, flag) ?? ON_UNLESS_SAID.includes(flag),
  ]);
  // The base unit gets factor 1 whatever was sent for it. Any other unit keeps its own, such as 12
  // for a box, or gets 1 without one. The position in the list serves as display order when none
  // is given.
  return {
    ...Object.fromEntries(flags),
    uom_id,
    conversion_factor: uom_id === baseId ? 1 : (optionalNumber(entry, 'conversion_factor', SMALLEST_FACTOR) ?? 1),
    display_name: optionalText(entry, 'display_name') ?? null,
    display_order: optionalNumber(entry, 'display_order') ?? position,
    buy_cost_cents: optionalCents(entry, 'buy_cost_cents') ?? null,
    sell_price_cents: optionalCents(entry, 'sell_price_cents') ?? null,
    min_sell_quantity: optionalNumber(entry, 'min_sell_quantity', { min: 0 }) ?? null,
    max_sell_quantity: optionalNumber(entry, 'max_sell_quantity', { min: 0 }) ?? null,
  };
}

function readTier(store: Store, tier: Input, position: number): Row {
  // Read first because it is also the lower limit for max_quantity: with a minimum of 10, a
  // maximum of 9 is refused.
  const min = requiredNumber(tier, 'min_quantity', { min: 0 });
  return {
    uom_id: unitIdOf(store, tier),
    min_quantity: min,
    max_quantity: optionalNumber(tier, 'max_quantity', { min }) ?? null,
    unit_price_cents: requiredCents(tier, 'unit_price_cents'),
    channel: oneOf(tier, 'channel', ['b2b', 'b2c', 'both']),
    display_order: optionalNumber(tier, 'display_order') ?? position,
  };
}

/** The base unit sells even without a row of its own. What the outlet says of a unit holds over the catalog. */
export function sellOptionsOf(store: Store, storeId: string, product: Row) {
  // The base unit stays in this list even when it isn't for sale. The check below then keeps it
  // out of the options, but it still counts in sell_option_unit_rows.
  const rows = unitsWithBase(store, product).filter(
    (row) => row.uom_id === product.base_uom_id || (row.allow_selling ?? true),
  );
  const sell_options = rows.flatMap((row): Row[] => {
    const own = outletUnitOf(store, storeId, product.id, row.uom_id);
    // All three must hold, and what isn't set counts as on. The outlet's pos_enabled beats the
    // catalog's both ways, but a pack that the catalog doesn't sell can't be switched on by an
    // outlet.
    const isSold =
      (row.allow_selling ?? true) && (own?.is_active ?? true) && (own?.pos_enabled ?? row.pos_enabled ?? true);
    if (!isSold) return [];
    const unit = store.get('global_units', String(row.uom_id));
    // The order matters: values above the spread serve for columns that the row lacks, and those
    // below it replace what the row says.
    return [
      {
        display_order: 0,
        is_default_sell: false,
        is_default_pos: false,
        is_fractional: false,
        ...row,
        uom_name: unit?.name ?? null,
        uom_abbreviation: unit?.abbreviation ?? null,
        uom_type: unit?.type ?? null,
        allow_selling: true,
        pos_enabled: true,
        marketplace_enabled: Boolean(own?.marketplace_enabled ?? row.marketplace_enabled ?? true),
        sell_price_cents: own?.sell_price_cents ?? row.sell_price_cents ?? null,
      },
    ];
  });
  // The till's default goes before the general one, then comes the first option, and null if there
  // is none. The search covers only options sold here, so a default pack that the outlet switched
  // off is passed over.
  const marked = sell_options.find((row) => row.is_default_pos) ?? sell_options.find((row) => row.is_default_sell);
  return { sell_options, default_sell_option: marked ?? sell_options[0] ?? null, sell_option_unit_rows: rows.length };
}
