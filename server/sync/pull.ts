import { asMember, callingDevice, openOutletId } from '../auth/access';
import { awaitsJob } from '../auth/roles';
import { settleOverpayments } from '../books/orders/settle-order';
import { withServedOutlets } from '../books/stock/serving';
import type { Json, Row, StoreRow } from '../data/rows';
import type { FeedEntry, Store } from '../data/store';
import { conflict } from '../http/errors';
import { pickColumns } from '../http/input';
import type { Call } from '../http/router';
import type { Services } from '../services';
import { countsOf } from './counts';

const PAGE_SIZE = 500;

/** More than any sale has. */
const MOST_ROWS_OF_SALE = 5000;

/** One page of what an outlet has not seen yet: after a cursor, or after a time for clients without one. */
export function pull(services: Services, call: Call) {
  const { body } = call;
  const { outlet, user, member } = asMember(services, call, openOutletId(services, call));
  const device = callingDevice(services, call, outlet.id, user.id);
  if (device) settleOverpayments(services.store, outlet.id, device.device_id);
  // The device stays where it is: it may be a till on which somebody with a job signs in next.
  if (awaitsJob(member))
    return { ...pickColumns(body, ['protocol', 'cursor', 'last_sync']), changes: [], hasMore: false };
  if (body.hydrate_customer_profiles === true) return profilePage(services.store, outlet, body.profile_snapshot_after);
  if (body.protocol !== 'oplog') return pullSince(services, outlet, String(body.last_sync ?? ''));

  const cursor = String(body.cursor ?? '0').trim() || '0';
  const { position, lost } = services.store.readCursor(cursor);
  if (position === undefined) {
    throw conflict('bootstrap_required', {
      bootstrap_required: true,
      code: 'CURSOR_PAST_RETENTION',
      message: 'This device was away for too long and needs a new download.',
      cursor,
    });
  }
  return {
    ...page(services, outlet, position),
    push_quarantined: device?.push_quarantined_at != null,
    ...(lost.length > 0 && { lost }),
  };
}

function page({ store }: Services, outlet: StoreRow, after: number) {
  const entries = store.changesAfter(after, outlet.id, PAGE_SIZE + MOST_ROWS_OF_SALE);
  const end = endOfPage(entries);
  const hasMore = entries.length > end;
  const shown = entries.slice(0, end);
  const last = hasMore ? (shown.at(-1)?.position ?? after) : store.head;
  return {
    protocol: 'oplog',
    changes: shown.map((entry) => changeOf(store, entry)),
    cursor: store.cursorAt(last),
    hasMore,
    ...(!hasMore && { server_counts: countsOf(store, outlet), store_catalog: catalogOf(store, outlet) }),
  };
}

/**
 * Never between a sale and its lines: a till that loses the next page would pack an order by the lines that it has. Nor
 * longer than what a till writes at once, which would part them there.
 */
function endOfPage(entries: readonly FeedEntry[]): number {
  const saleId = saleOf(entries[PAGE_SIZE]);
  if (!saleId) return Math.min(PAGE_SIZE, entries.length);
  const isOther = (entry: FeedEntry) => saleOf(entry) !== saleId;
  const begin = entries.slice(0, PAGE_SIZE).findLastIndex(isOther) + 1;
  // A sale that fills a page goes whole all the same.
  const end = entries.findIndex(isOther);
  return begin || (end < 0 ? entries.length : end);
}

function saleOf(entry: FeedEntry | undefined): unknown {
  if (entry?.table === 'transactions' || entry?.table === 'sales') return entry.row.id;
  return entry?.table === 'sale_items' ? entry.row.sale_id : undefined;
}

/** The older form: everything after a time. Its cursor is the time of the last change on the page. */
function pullSince({ store, now }: Services, outlet: StoreRow, since: string) {
  const after = Number.isNaN(Date.parse(since)) ? 0 : Date.parse(since);
  if (store.historyBegins && after < Date.parse(store.historyBegins)) {
    const changes = store.rowsSeenBy(outlet.id).map((entry) => changeOf(store, entry));
    return { changes, last_sync: now().toISOString(), hasMore: false };
  }
  const entries = store
    .changesAfter(store.feedStart, outlet.id, Number.POSITIVE_INFINITY)
    // A till that begins far back and is stopped halfway never asks for the rest: no row may go back to what it was.
    .filter((entry) => Date.parse(entry.time) > after && store.isNewest(entry));
  // A page never ends between two changes of one moment: the next one begins after it.
  const end = entries[PAGE_SIZE - 1]?.time;
  const shown = entries.filter((entry, index) => index < PAGE_SIZE || entry.time === end);
  const hasMore = entries.length > shown.length;
  const last = hasMore ? String(end) : now().toISOString();
  return { changes: shown.map((entry) => changeOf(store, entry)), last_sync: last, hasMore };
}

export function changeOf(
  store: Store,
  { table, key, row, time, deviceId }: FeedEntry,
): { [key: string]: Json | undefined } {
  const isNew = row.version === 1;
  return {
    table,
    operation: row.deleted_at ? 'delete' : isNew ? 'create' : 'update',
    entity_id: typeof row.id === 'string' ? row.id : key,
    data: wholeRow(store, table, row),
    version: row.version,
    server_timestamp: time,
    origin_device_id: deviceId ?? null,
  };
}

function wholeRow(store: Store, table: string, row: Row): Row {
  if (table === 'transactions') return { ...row, items: linesOf(store, row) };
  return table === 'inventory_locations' ? withServedOutlets(store, row) : row;
}

const linesOf = (store: Store, sale: Row): Row[] =>
  store.having('transaction_items', 'transaction_id', sale.id).filter((line) => line.store_id === sale.store_id);

function catalogOf(store: Store, outlet: StoreRow): Json {
  const catalogId = typeof outlet.catalog_id === 'string' ? outlet.catalog_id : null;
  const name = catalogId && store.get('catalogs', catalogId)?.name;
  return { store_id: outlet.id, catalog_id: catalogId, catalog_name: name ?? null };
}

function profilePage(store: Store, outlet: StoreRow, after: unknown) {
  const isMark = typeof after === 'object' && after !== null && 'updated_at' in after && 'id' in after;
  const mark = isMark ? `${after.updated_at}/${after.id}` : '';
  const order = (row: Row) => `${row.updated_at}/${row.id}`;
  const rows = [...store.all('customer_profiles'), ...store.all('customer_profile_contacts')]
    .filter((row) => row.merchant_id === outlet.merchant_id && order(row) > mark)
    .sort((a, b) => (order(a) < order(b) ? -1 : 1));
  const shown = rows.slice(0, PAGE_SIZE);
  const last = shown.at(-1);
  return {
    customer_profile_snapshot: {
      unavailable: false,
      rows: shown,
      hasMore: rows.length > shown.length,
      next: last ? { updated_at: last.updated_at, id: last.id } : null,
    },
  };
}
