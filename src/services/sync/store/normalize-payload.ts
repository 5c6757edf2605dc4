/*
 * Reads the raw answer field by field and builds the payload that the import writes. Lists are
 * strict: an absent one becomes empty, and a damaged one throws, which ends the download before
 * the import begins. Single rows are lenient and become undefined or null when they aren't
 * objects. Sales and transactions also get their lines, and version and etag stand in for each
 * other where one is absent.
 */
import { pickBootstrapMerchant } from '@/db/bootstrap-merchant';
import { ApiError } from '@/lib/api/api-error';
import { groupBy } from '@/lib/values/group-by';
import { isRecord } from '@/lib/values/guards';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import {
  BOOTSTRAP_LISTS,
  type BootstrapListKey,
  type BootstrapPayload,
  type BootstrapSale,
  OPTIONAL_BOOTSTRAP_LISTS,
} from './bootstrap-payload';
import { readCounts } from './stamps';

/** Turns the server's answer into what the local writer takes. One that doesn't hold lists of rows is refused. */
export function normalizeBootstrapPayload(raw: ServerRow): BootstrapPayload {
  const list = (key: string) => toRows(raw[key], key);
  const hasSales = raw.sales !== undefined && raw.sales !== null;
  // Spread after the plain lists below, so that the rows completed with their lines win over a
  // list of the same name.
  const sales = hasSales ? { sales: withItems(list('sales'), list('sale_items'), 'sale_id') } : {};
  return {
    ...byKey(BOOTSTRAP_LISTS, list),
    ...byKey(
      OPTIONAL_BOOTSTRAP_LISTS.filter((key) => raw[key] !== undefined),
      list,
    ),
    ...sales,
    store: toRow(raw.store),
    merchant: toRow(pickBootstrapMerchant(raw)) ?? null,
    settings: toRow(raw.settings),
    members: list('members'),
    transactions: withItems(list('transactions'), list('transaction_items'), 'transaction_id'),
    missingLists: LISTS_ALWAYS_THERE.filter((key) => raw[key] === undefined || raw[key] === null),
    version: toText(raw.version ?? raw.etag),
    etag: toText(raw.etag ?? raw.version),
    generatedAt: toText(raw.generatedAt ?? raw.generated_at),
    oplog_watermark: toText(raw.oplog_watermark) ?? null,
    salesSince: toText(raw.sales_since),
    counts: readCounts(raw.counts),
  };
}

function byKey<Key extends string, Value>(keys: readonly Key[], read: (key: Key) => Value): Record<Key, Value> {
  // Object.fromEntries forgets which keys it was given.
  return Object.fromEntries(keys.map((key) => [key, read(key)])) as Record<Key, Value>;
}

/**
 * The payload holds an empty list both for "none" and for "not sent"; checking these keys against
 * the raw answer is what tells the two apart.
 */
const LISTS_ALWAYS_THERE: readonly BootstrapListKey[] = [...BOOTSTRAP_LISTS, 'members', 'transactions'];

function toRows(value: unknown, key: string): readonly ServerRow[] {
  if (value === undefined || value === null) return [];
  // A single entry that is no object refuses the whole list, so no row is dropped silently.
  if (Array.isArray(value) && value.every(isRecord)) return value;
  console.error('[StoreService] The snapshot holds no list of rows under', key);
  throw new ApiError("The store's data arrived damaged. Nothing on this device was changed. Please try again.");
}

const toRow = (value: unknown): ServerRow | undefined => (isRecord(value) ? value : undefined);
/**
 * Only null and undefined count as absent: 12 becomes '12', and 0 becomes '0'.
 */
const toText = (value: unknown) => (value === undefined || value === null ? undefined : String(value));

/** A sale that comes without its lines takes them from the flat list beside the sales. */
function withItems(sales: readonly ServerRow[], flatItems: readonly ServerRow[], parentKey: string): BootstrapSale[] {
  const itemsOf = groupBy(flatItems, (item) => filledText(item[parentKey]));
  // A sale with lines of its own is passed on as it is, whatever the flat list holds for it. The
  // others are copied, so the raw answer isn't changed.
  return sales.map((sale) =>
    hasItems(sale) && sale.items.length > 0 ? sale : { ...sale, items: itemsOf.get(filledText(sale.id) ?? '') ?? [] },
  );
}

/**
 * An empty list passes this check too, which is why withItems also looks at the length. A list
 * with an entry that is no row counts as having no lines.
 */
const hasItems = (sale: ServerRow): sale is BootstrapSale => Array.isArray(sale.items) && sale.items.every(isRecord);
