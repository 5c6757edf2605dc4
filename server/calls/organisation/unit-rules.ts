/*
 * Reads and switches where each unit of a catalog's products is sold, and whether it may be sold
 * in parts. Both routes first resolve the catalog and get a `find` bound to it, so a product of
 * another catalog looks the same as a missing one. Reading gives each row a token made of the
 * unit's id and version, and a change must send that token back. The changes of one request share
 * one `store.change`, but an unknown or outdated unit is answered as a result of its own, so the
 * others still go through.
 */
import { atMerchant, ownRow } from '../../auth/access';
import { unitsOf } from '../../books/catalog/products';
import { isOn } from '../../books/catalog/till-prices';
import type { Row } from '../../data/rows';
import type { Writer } from '../../data/store';
import { badRequest } from '../../http/errors';
import { type Input, inputList, optionalFlag, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

/**
 * Only these keys of a rule can be switched. The limits and `allow_selling` are shown, and the one
 * limit that can change here is a minimum of 0.25 that becomes 1.
 */
const SWITCHES = ['pos_enabled', 'marketplace_enabled', 'is_fractional'] as const;
const MOST_ROWS = 500;
/** The smallest quantity that a unit sold in parts starts with. Whole only, it becomes 1. */
const STANDARD_MINIMUM = 0.25;

/**
 * A limit that isn't a number, such as a missing column, reads as null.
 */
const limitOf = (limit: unknown) => (typeof limit === 'number' ? limit : null);
/**
 * Null counts as 0 and so as whole: null and 2 pass, 0.25 doesn't.
 */
const isWhole = (limit: unknown) => Number.isInteger(limit ?? 0);

/** Which units of a catalog's products are sold where, and in parts. */
export function unitRuleCalls(routes: Router, services: Services): void {
  const { store } = services;

  function inCatalog(call: Call, right: string) {
    const at = atMerchant(services, call, right);
    const catalog = ownRow(store, at.outlet, 'catalogs', call.params.catalogId, 'catalog');
    const find = (id: unknown) => {
      const product = store.get('products', String(id));
      return product && product.catalog_id === catalog.id && !product.deleted_at ? product : undefined;
    };
    return { ...at, find };
  }

  function ruleOf(product: Row, unit: Row) {
    const named = store.get('global_units', String(unit.uom_id));
    // The product's `base_uom_id` decides alone if there is one. Otherwise a conversion factor of
    // 1 marks the base unit, and a missing factor is read as 1.
    const isBase = product.base_uom_id
      ? unit.uom_id === product.base_uom_id
      : Number(unit.conversion_factor ?? 1) === 1;
    // Stock is counted in the base unit, so the balances are looked up for that row only. The
    // other units report `has_fractional_stock` as false.
    const balances = isBase ? store.ofProduct('inventory_balances', String(product.id)) : [];
    return {
      product_id: product.id,
      product_name: product.name,
      uom_id: unit.uom_id,
      uom_name: unit.display_name ?? named?.name ?? null,
      uom_type: named?.type === 'weight' ? 'mass' : (named?.type ?? 'count'),
      is_base: isBase,
      allow_selling: isOn(unit.allow_selling),
      pos_enabled: isOn(unit.pos_enabled),
      marketplace_enabled: isOn(unit.marketplace_enabled),
      is_fractional: Boolean(unit.is_fractional),
      min_sell_quantity: limitOf(unit.min_sell_quantity),
      max_sell_quantity: limitOf(unit.max_sell_quantity),
      has_fractional_stock: balances.some((row) => !row.deleted_at && !isWhole(row.quantity_base)),
      snapshot_token: `${unit.id}:${unit.version}`,
    };
  }

  function changeRule(write: Writer, product: Row | undefined, change: Input) {
    const unit = product && unitsOf(store, product.id).find((row) => row.uom_id === change.uom_id);
    if (!product || !unit) return { status: 'error', code: 'NOT_FOUND', message: 'This product has no such unit.' };
    const rule = ruleOf(product, unit);
    const { snapshot_token } = rule;
    // A switch left out of the request keeps its value. With `pos_enabled` on, sending true flips
    // nothing and sending false flips that one key.
    const flipped = SWITCHES.filter((key) => (optionalFlag(change, key) ?? rule[key]) !== rule[key]);
    // Also after an answer that got lost: the unit is as asked, whatever its token.
    if (flipped.length === 0) return { status: 'unchanged', snapshot_token };
    if (requiredText(change, 'expected_token') !== snapshot_token) {
      return { status: 'conflict', code: 'STALE', message: 'This unit was changed elsewhere.', snapshot_token };
    }
    // A flipped `is_fractional` that was on can only be going off.
    const turnsWhole = flipped.includes('is_fractional') && rule.is_fractional;
    const { min_sell_quantity: min, max_sell_quantity: max } = rule;
    const hasLimits = turnsWhole && !(isWhole(min) && isWhole(max));
    // A minimum of 0.25 without a maximum may become 1, if the caller agreed to it. A minimum of
    // 0.5, or a maximum of 2.5, ends in the conflict below.
    const becomesOne =
      hasLimits && min === STANDARD_MINIMUM && max === null && change.normalize_standard_limits === true;
    if (hasLimits && !becomesOne) {
      const message = 'Its minimum or maximum is a fraction. Change that first.';
      return { status: 'conflict', code: 'LIMIT_CONFLICT', message, snapshot_token };
    }
    // A flipped key differs from what was asked, so negating the old value gives the asked one.
    const saved = write.put('product_uom_stacks', {
      id: unit.id,
      ...Object.fromEntries(flipped.map((key) => [key, !rule[key]])),
      ...(becomesOne && { min_sell_quantity: 1 }),
    });
    return { status: 'updated', snapshot_token: `${saved.id}:${saved.version}` };
  }

  routes.get('/merchants/:merchantId/catalogs/:catalogId/unit-rules', (call) => {
    const { find } = inCatalog(call, 'products:read');
    // The set drops repeated ids, which would otherwise give double rows. Without `product_ids`
    // the answer is empty.
    const ids = new Set(call.query.get('product_ids')?.split(',') ?? []);
    const rows = [...ids].flatMap((id) => {
      const product = find(id);
      return product ? unitsOf(store, id).map((unit) => ruleOf(product, unit)) : [];
    });
    // Counted in units, not products: 200 products of three units each make 600 rows and are
    // refused.
    if (rows.length > MOST_ROWS) throw tooMany();
    return { rows };
  });

  routes.patch('/merchants/:merchantId/catalogs/:catalogId/unit-rules', (call) => {
    const { find, user } = inCatalog(call, 'products:update');
    const changes = inputList(call.body, 'changes');
    if (changes.length > MOST_ROWS) throw tooMany();
    // Each result repeats its product and unit, so the caller can match it to the change it sent.
    return store.change({ userId: user.id }, (write) => ({
      results: changes.map((change) => ({
        product_id: change.product_id,
        uom_id: change.uom_id,
        ...changeRule(write, find(change.product_id), change),
      })),
    }));
  });
}

const tooMany = () => badRequest(`Ask for at most ${MOST_ROWS} unit rows per request.`, { code: 'ROW_CAP_EXCEEDED' });
