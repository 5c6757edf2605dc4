/*
 * Answers an outlet's stock history, either one page at a time or whole as a CSV file. The query
 * becomes filters and a time window, the stock documents that fit are gathered, and a projection
 * takes them in portions before it is asked for its rows. What the viewer may see is decided in
 * that projection, from role, user and van, and not while gathering. The readers of period and
 * time zone are exported so that another report can understand its query in the same way.
 */
import { formatStoreDateTime } from '../../../src/lib/dates/store-instant';
import { resolveStoreTimezone } from '../../../src/lib/dates/store-timezone';
import { historyInLooseUnits } from '../../../src/lib/stock/history/loose-units';
import { projectionOf } from '../../../src/lib/stock/history/projection';
import { buildStockHistoryCsv, mapApiHistoryRow } from '../../../src/lib/stock/history/rows';
import {
  MOVEMENT_TYPE_FILTERS,
  PLACE_SIDES,
  type StockHistoryFilters,
  TRANSFER_KINDS,
} from '../../../src/lib/stock/history/types';
import { localWindow } from '../../../src/lib/stock/history/window';
import { atNamedOutlet } from '../../auth/access';
import { isOrgAdmin } from '../../auth/roles';
import { partOf } from '../../books/catalog/products';
import { vanOf } from '../../books/field/vans';
import { type AskedMovements, foreignPlacesOf, stockDocumentsOf, stockPlacesOf } from '../../books/stock/stock-history';
import type { StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { inPortions, sharedAnswers, takeTurns } from '../../data/turns';
import { type Input, optionalText } from '../../http/input';
import { optionalChoice, optionalDay, queryInput } from '../../http/query';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

const PAGE_SIZE = 100;

/**
 * An outlet without a settings row passes undefined on, and resolveStoreTimezone settles the zone.
 */
export const timezoneOf = (store: Store, storeId: string): string =>
  resolveStoreTimezone(store.get('store_settings', storeId)?.timezone);

/** Without dates, the current month. */
export function periodOf(query: Input): StockHistoryFilters {
  // Both days are read before all_dates is looked at, so a day that optionalDay refuses stops the
  // request even when all dates are asked for.
  const [from, to] = [optionalDay(query, 'from'), optionalDay(query, 'to')];
  if (query.all_dates === '1') return { dateScope: 'all' };
  // A period needs both ends. With `from` alone, the day is dropped and the month applies.
  return from && to ? { dateScope: 'custom', from, to } : { dateScope: 'month' };
}

const filtersOf = (query: Input): StockHistoryFilters => ({
  ...periodOf(query),
  type: optionalChoice(query, 'type', MOVEMENT_TYPE_FILTERS),
  transferKind: optionalChoice(query, 'transfer_kind', TRANSFER_KINDS),
  placeId: optionalText(query, 'place_id'),
  placeSide: optionalChoice(query, 'place_side', PLACE_SIDES),
  personId: optionalText(query, 'person'),
  productId: optionalText(query, 'product_id'),
});

/** The outlet's stock documents, by the rules by which a device lists its own. */
export function stockHistoryCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  const share = sharedAnswers<Awaited<ReturnType<typeof stockDocumentsOf>>>();
  // The key must hold everything that changes the documents, which is the outlet and what was
  // asked. The user is not part of it, because documents are not narrowed to the viewer here.
  const documentsOf = (outlet: StoreRow, asked: AskedMovements) =>
    share(JSON.stringify([outlet.id, asked]), () => stockDocumentsOf(store, outlet, asked, takeTurns()));
  const nameOf = (productId: string) => {
    const product = store.get('products', productId);
    return product && String(product.name);
  };

  routes.get('/stores/:storeId/stock-history', async (call) => {
    const { outlet, user, member } = atNamedOutlet(services, call, 'inventory:read');
    const query = queryInput(call);
    const timezone = timezoneOf(store, outlet.id);
    const van = vanOf(store, outlet.id, user.id);
    const filters = filtersOf(query);
    // Cut to its day, the start can only move earlier, so no document of the period is lost. The
    // projection still receives the full filters.
    const since = localWindow(filters, now(), timezone).startIso?.slice(0, 10);
    const { productId, placeId } = filters;
    const pause = takeTurns();
    const documents = await documentsOf(outlet, { productId, placeId, since });
    const isFile = query.format === 'csv';
    // A file passes no page and so gets every row, while a screen gets PAGE_SIZE rows from its
    // cursor on.
    const projection = projectionOf({
      filters,
      documents,
      places: [...stockPlacesOf(store, outlet), ...foreignPlacesOf(store, outlet)],
      productNames: { get: nameOf },
      viewer: {
        role: isOrgAdmin(member) ? 'admin' : member.role,
        userId: user.id,
        vanLocationIds: van ? [String(van.id)] : [],
      },
      timezone,
      now: now(),
      page: isFile ? undefined : { size: PAGE_SIZE, cursor: optionalText(query, 'cursor') },
    });
    // Every document has to be taken before page() is called, since the rows and balances are
    // drawn from all of them.
    await inPortions(documents, pause, projection.take);
    const history = projection.page();
    if (isFile) {
      // The file alone is restated in loose units: a change of -0.0069 of a carton of 144 is
      // written as -1 piece. The page goes out as projected.
      const { rows } = historyInLooseUnits(history, (id) => {
        const part = partOf(store, id);
        // A column of figures.
        return part ? { part, name: '' } : null;
      });
      return { csv: buildStockHistoryCsv(rows.map(mapApiHistoryRow), (at) => formatStoreDateTime(at, timezone)) };
    }
    return history;
  });
}
