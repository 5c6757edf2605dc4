/*
 * Answers one route with what an outlet's places held at the end of a chosen day in the outlet's
 * own timezone. No stored balance is read: the outlet's own and shared ledgers are added up,
 * movement by movement, to the end of that day. Each sum lands in a map of products, one map per
 * place or a single one for the combined view. The maps then become rows, and the totals and
 * warnings are drawn from those rows.
 */
import { businessDateInTimezone, storeLocalDayBounds } from '../../../src/lib/dates/store-timezone';
import {
  STOCK_SNAPSHOT_VIEWS,
  type StockSnapshotAnswer,
  type StockSnapshotRow,
} from '../../../src/lib/reports/stock-snapshot';
import { orderedStockLocations } from '../../../src/lib/stock/workspace/places';
import { groupBy } from '../../../src/lib/values/group-by';
import { atNamedOutlet } from '../../auth/access';
import { servesOutlet } from '../../books/stock/serving';
import { roundQuantity } from '../../books/stock/stock';
import { ownLedgerOf, sharedLedgerOf, stockPlacesOf } from '../../books/stock/stock-history';
import type { Store } from '../../data/store';
import { inPortions, takeTurns } from '../../data/turns';
import { badRequest, notFound } from '../../http/errors';
import { optionalChoice, optionalDay, queryInput } from '../../http/query';
import type { Router } from '../../http/router';
import type { Services } from '../../services';
import { timezoneOf } from './stock-history';

/**
 * Limits the listed rows, not the sums. With 25,001 lines the last one is missing from the list
 * but still counts in the summary.
 */
const MOST_ROWS = 25_000;
const BELOW_ZERO = 'More was sold than had been entered as received.';

type Place = { id: string; name: string };

/** The stock at the end of a day: the sum of the ledger up to then. */
export function stockSnapshotCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  routes.get('/stores/:storeId/stock-snapshot', async (call): Promise<StockSnapshotAnswer> => {
    const { outlet } = atNamedOutlet(services, call, 'reports:view_inventory');
    const query = queryInput(call);
    const timezone = timezoneOf(store, outlet.id);
    const today = businessDateInTimezone(now(), timezone);
    const date = optionalDay(query, 'date') ?? today;
    // Today itself passes, and the answer is then marked provisional because more movements can
    // follow.
    if (date > today) throw badRequest('That day is still to come.', { errors: { date: 'today or earlier' } });
    const isCombined = optionalChoice(query, 'view', STOCK_SNAPSHOT_VIEWS) === 'combined';
    // A warehouse is offered when it serves this outlet. Places of other types pass without that
    // check.
    const places = orderedStockLocations(stockPlacesOf(store, outlet)).filter(
      ({ id, locationType }) => locationType !== 'warehouse' || servesOutlet(store, 'warehouse', id, outlet.id),
    );
    // The parameter may be repeated. One id outside the offered places refuses the whole request,
    // and no id at all selects every place.
    const asked = call.query.getAll('location_id');
    if (asked.some((id) => !places.some((place) => place.id === id))) throw notFound('There is no such place.');
    const selected = places.filter(({ id }) => asked.length === 0 || asked.includes(id));

    const end = Date.parse(storeLocalDayBounds(date, timezone).endExclusiveIso);
    // None where all places are added up.
    const placeOf = new Map(selected.map(({ id, name }) => [id, isCombined ? null : { id, name }]));
    // Map keys are compared by identity. In the combined view each place leads to the same null,
    // so two places share one map. Otherwise each has its own object, and the lookup below must
    // use that very object, not a copy.
    const held = new Map([...placeOf.values()].map((place) => [place, new Map<string, number>()]));
    const pause = takeTurns();
    for (const column of ['store_id', 'location_id']) await store.prepare('inventory_adjustments', column, pause);
    const ledger = [...ownLedgerOf(store, outlet), ...sharedLedgerOf(store, outlet)];
    await inPortions(ledger, pause, (portion) => {
      for (const { location_id, product_id, quantity_change, created_at } of portion) {
        // Undefined means the movement's place wasn't selected. Null is a valid key, the combined
        // one, so a plain truth test on the place would drop every row of that view.
        const place = placeOf.get(String(location_id));
        const products = place === undefined ? undefined : held.get(place);
        // The end is exclusive: a movement stamped exactly then belongs to the next day. Written
        // as a negation, the test also skips a time that can't be parsed, as NaN is less than
        // nothing.
        if (!products || !(Date.parse(String(created_at)) < end)) continue;
        const id = String(product_id);
        // Rounding at each step keeps remainders such as 0.1 + 0.2 = 0.30000000000000004 from
        // piling up. Movements that cancel out leave a product listed with 0.
        products.set(id, roundQuantity((products.get(id) ?? 0) + Number(quantity_change)));
      }
    });
    const rows = [...held].flatMap(([place, products]) => rowsOf(store, products, place));
    // Combined rows have no location and fall under undefined. That does no harm, as
    // location_totals is left out in that view.
    const rowsAt = groupBy(rows, (row) => row.location?.id);
    const provisionalLines = rows.filter((row) => row.status === 'provisional').length;
    const truncated = rows.length > MOST_ROWS;
    return {
      rows: rows.slice(0, MOST_ROWS),
      locations: places.map(({ id, name, locationType, row }) => ({
        id,
        name,
        code: String(row.code),
        location_type: locationType,
      })),
      selected_location_ids: selected.map(({ id }) => id),
      location_totals: isCombined ? undefined : selected.map(({ id }) => totalOf(id, rowsAt.get(id) ?? [])),
      summary: {
        quantity_base: unitsIn(rows),
        products: new Set(rows.map((row) => row.product.id)).size,
        unknown_lines: 0,
        provisional_lines: provisionalLines,
      },
      limitations: [
        ...(date === today ? ['The day isn’t over, and tills may hold sales that they haven’t sent.'] : []),
        ...(truncated ? ['Not all lines are listed. Choose fewer places to see the rest.'] : []),
      ],
      truncated,
      provisional: date === today || provisionalLines > 0,
    };
  });
}

const unitsIn = (rows: readonly StockSnapshotRow[]) =>
  roundQuantity(rows.reduce((sum, row) => sum + (row.quantity_base ?? 0), 0));

/**
 * A place has one row per product, so its row count is its product count. The summary needs a Set
 * instead, because one product may lie at several places.
 */
const totalOf = (id: string, rows: readonly StockSnapshotRow[]) => ({
  id,
  quantity_base: unitsIn(rows),
  products: rows.length,
  provisional_lines: rows.filter((row) => row.status === 'provisional').length,
});

/**
 * A product that the store can't find still gets a row under a general name, so its quantity isn't
 * lost from the sums. A quantity of -3 is provisional with a reason, while 0 is known.
 */
function rowsOf(store: Store, held: ReadonlyMap<string, number>, location: Place | null): StockSnapshotRow[] {
  const byName = new Intl.Collator().compare;
  return [...held]
    .map(([id, quantity]) => {
      const product = store.get('products', id);
      const unit = store.get('global_units', String(product?.base_uom_id));
      const base_unit = unit ? String(unit.abbreviation ?? unit.name) : null;
      return {
        product: {
          id,
          name: String(product?.name ?? 'Product'),
          sku: product?.sku ? String(product.sku) : null,
          base_unit,
        },
        location,
        quantity_base: quantity,
        status: quantity < 0 ? 'provisional' : 'known',
        reason: quantity < 0 ? BELOW_ZERO : null,
      };
    })
    .sort((a, b) => byName(a.product.name, b.product.name));
}
