import type { TierChannel } from '@/lib/catalog/product';
import { REQUEST_MAX_PRODUCTS, SESSION_MAX_PRODUCTS, SESSION_MAX_ROWS } from './money-cells';

// The products picked for a price session, and the units that they are sold in.

/** In the order in which they were picked. */
export type Selection = readonly string[];

export const createSelection = (): Selection => [];
export const clear = createSelection;
export const count = (selection: Selection): number => selection.length;

export function togglePick(selection: Selection, productId: string): Selection {
  if (selection.includes(productId)) return selection.filter((id) => id !== productId);
  return selection.length >= SESSION_MAX_PRODUCTS ? selection : [...selection, productId];
}

/** All of them or none: a session is never filled up with an unknown part. */
export function addMany(
  selection: Selection,
  productIds: readonly string[],
): { selection: Selection; overflow: boolean } {
  const all = [...new Set([...selection, ...productIds])];
  return all.length > SESSION_MAX_PRODUCTS
    ? { selection, overflow: true }
    : { selection: all.length > selection.length ? all : selection, overflow: false };
}

/** One unit in which a product is sold. */
export interface SoldUnit {
  product_id: string;
  uom_id: string;
  name: string;
  sku?: string | null;
  barcode?: string | null;
  unit_label: string;
  conversion_factor: number;
  is_default_sell: boolean;
  /** Its catalog's. */
  currency_code?: string | null;
}

/** What stays as it is under a new price of the unit. */
interface OtherPrices {
  volume_prices?: readonly {
    min_quantity: number;
    max_quantity: number | null;
    unit_price_cents: number;
    channel: TierChannel | null;
  }[];
  outlet_prices?: readonly { store_id: string; store_name: string; sell_price_cents: number }[];
  /** Those in use that have a price of their own for it. */
  price_books?: readonly { id: string; name: string }[];
}

/** As the session edits it. */
export interface BulkUnitRow extends SoldUnit, OtherPrices {
  key: string;
  /** The price that is being changed: the public one, or a price book's. */
  current_cents: number | null;
  public_cents: number | null;
  cost_cents: number | null;
  /** Outlets that keep a price of their own. */
  outlet_override_count: number;
  /** The dearest of its volume prices, which a new price leaves as they are. */
  highest_volume_price_cents?: number | null;
  /** Given back with a change, so that the server notices when somebody else was quicker. */
  snapshot_token: string;
  public_snapshot_token?: string | null;
}

export const rowKey = ({ product_id, uom_id }: { product_id: string; uom_id: string }): string =>
  `${product_id}:${uom_id}`;

export type UnitScope = { kind: 'all_units' } | { kind: 'unit'; uom_id: string } | { kind: 'default_unit' };

export function narrowUnits(rows: readonly BulkUnitRow[], scope: UnitScope): BulkUnitRow[] {
  if (scope.kind === 'all_units') return [...rows];
  if (scope.kind === 'unit') return rows.filter(({ uom_id }) => uom_id === scope.uom_id);
  const byProduct = new Map<string, BulkUnitRow>();
  for (const row of rows) {
    const taken = byProduct.get(row.product_id);
    if (!taken || (!taken.is_default_sell && row.is_default_sell)) byProduct.set(row.product_id, row);
  }
  return [...byProduct.values()];
}

export interface RowsPage {
  rows: BulkUnitRow[];
  /** Asked for and left out of this answer. */
  deferred_product_ids?: string[];
}

export type LoadedRows = { rows: BulkUnitRow[] } | { error: 'too_many_rows'; rowCount: number };

/** Loads the units of the products, some at a time and one request after another. */
export async function loadRows(
  productIds: readonly string[],
  fetchPage: (productIds: string[]) => Promise<RowsPage>,
): Promise<LoadedRows> {
  let waiting = [...new Set(productIds)];
  const rows: BulkUnitRow[] = [];
  const found = new Set<string>();
  while (waiting.length) {
    const page = await fetchPage(waiting.slice(0, REQUEST_MAX_PRODUCTS));
    waiting = waiting.slice(REQUEST_MAX_PRODUCTS);
    rows.push(...page.rows);
    for (const { product_id } of page.rows) found.add(product_id);
    if (rows.length > SESSION_MAX_ROWS) return { error: 'too_many_rows', rowCount: rows.length };
    // Whoever answers with nothing isn't asked again for ever.
    if (!page.rows.length) continue;
    const queued = new Set(waiting);
    const deferred = (page.deferred_product_ids ?? []).filter((id) => !found.has(id) && !queued.has(id));
    waiting = [...new Set(deferred), ...waiting];
  }
  return { rows };
}

/** A unit as the server gives it for a price update. */
export interface PriceUpdateRow extends SoldUnit, OtherPrices {
  sell_price_cents: number | null;
  buy_cost_cents: number | null;
  /** For one base unit. */
  product_cost_cents: number | null;
  outlet_override_count?: number;
  highest_volume_price_cents?: number | null;
  snapshot_token?: string;
}

export function mapPriceUpdateRowToBulkUnit(row: PriceUpdateRow): BulkUnitRow {
  const {
    sell_price_cents,
    buy_cost_cents,
    product_cost_cents,
    outlet_override_count = 0,
    snapshot_token = '',
    ...unit
  } = row;
  const worked = product_cost_cents == null ? null : Math.round(product_cost_cents * row.conversion_factor);
  return {
    ...unit,
    key: rowKey(row),
    current_cents: sell_price_cents ?? null,
    public_cents: sell_price_cents ?? null,
    cost_cents: buy_cost_cents ?? worked,
    outlet_override_count,
    snapshot_token,
  };
}
