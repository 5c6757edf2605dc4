/*
 * Turns the raw record of a van and its stock into the words a roster, a stock list and a delete
 * prompt show. Names and codes pass through patterns that recognise older spellings, and
 * `vanInventoryRosterCard` joins the results with the holder and the counts. The phrase for
 * deletion comes from the same slug function as the card, so the two agree. Nothing is stored
 * between calls.
 */
import { jobLabel } from '@/lib/access/job-roles';
import { findProducts, searchTextOf } from '@/lib/catalog/product-search';
import { addBaseQuantities, formatSummedQuantity } from '@/lib/quantities/base';

// What the stock in a sales rep's van is called, wherever it is listed.

type Text = string | null | undefined;

/** "Field stock · North" and "Bag 2" are names of earlier releases. */
const OLD_NAME = /^(?:field\s*stock|bag)(?:\s*[·•\-|–—]\s*|\s+|$)/i;
/**
 * The separator is optional, and a hyphen or an underscore will do: "field-stock_X9" leaves "X9".
 */
const OLD_CODE = /^(?:field-stock|agent-bag)[-_]?/i;
const SLUG = /^van-[a-z0-9]{6,7}$/i;

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

export function displayVanInventoryName(name: unknown): string {
  const text = textOf(name);
  if (!text) return 'Inventory';
  if (!OLD_NAME.test(text)) return text;
  const rest = text.replace(OLD_NAME, '').trim();
  return rest ? `Inventory · ${rest}` : 'Inventory';
}

export function displayVanInventorySlug(code: unknown): string | null {
  const text = textOf(code);
  if (!text) return null;
  if (SLUG.test(text)) return text.toLowerCase();
  if (!OLD_CODE.test(text)) return text;
  // Punctuation goes before the cut, so the seven characters kept are all letters or digits:
  // "1a2b3c4d" becomes "van-a2b3c4d".
  const rest = text.replace(OLD_CODE, '').replace(/[^a-z0-9]/gi, '');
  return `van-${rest.slice(-7).toLowerCase()}`;
}

export interface VanInventoryRosterRow {
  code?: Text;
  name?: Text;
  assigned_user_id?: Text;
  assignee_name?: Text;
  /** A job's key. */
  assignee_role?: Text;
  sku_count?: number | null;
  unit_count?: number | null;
}

export interface VanInventoryRosterCard {
  title: string;
  slug: string | null;
  meta: string;
  status: 'In use' | 'Unassigned';
  statusKind: 'in_use' | 'unassigned';
  canDelete: boolean;
}

export function vanInventoryRosterCard(row: VanInventoryRosterRow): VanInventoryRosterCard {
  // A count that is null or missing becomes 0, so the text never reads "null" or "NaN".
  const [skus, units] = [Number(row.sku_count) || 0, Number(row.unit_count) || 0];
  const counts = `${skus} SKUs / ${units} units`;
  const slug = displayVanInventorySlug(row.code);
  if (!row.assigned_user_id) {
    const canDelete = skus === 0 && units === 0;
    return { title: 'Inventory', slug, meta: counts, status: 'Unassigned', statusKind: 'unassigned', canDelete };
  }
  const job = row.assignee_role?.trim();
  // The plain "agent" job is left out, as is a missing one; both leave a falsy entry that the
  // filter below drops. A manager without a name reads "Assigned · Manager · 1 SKUs / 1 units".
  const holder = [row.assignee_name?.trim() || 'Assigned', job && job !== 'agent' && jobLabel(job), counts];
  return {
    title: displayVanInventoryName(row.name),
    slug,
    meta: holder.filter(Boolean).join(' · '),
    status: 'In use',
    statusKind: 'in_use',
    canDelete: false,
  };
}

/** What has to be typed before a van is deleted. */
export const vanInventoryDeleteConfirmPhrase = (row: { code?: Text }): string =>
  displayVanInventorySlug(row.code) ?? 'DELETE';

export const vanInventoryDeleteConfirmMatches = (typed: string, phrase: string): boolean =>
  typed.trim().toLowerCase() === phrase.trim().toLowerCase();

interface StockLine {
  product_name?: Text;
  sku?: Text;
  barcode?: Text;
  quantity_base?: number | null;
}

/**
 * Null is shown as zero and takes the plural, since only exactly 1 drops the "s".
 */
const counted = (count: number | null | undefined, what: string) =>
  `${formatSummedQuantity(count || 0)} ${what}${count === 1 ? '' : 's'}`;

export const vanStockCountsLabel = (products?: number | null, units?: number | null): string =>
  `${counted(products, 'product')} · ${counted(units, 'unit')}`;

export const vanStockUnitCount = (lines: readonly StockLine[]): number =>
  addBaseQuantities(lines.map((line) => line.quantity_base));

/**
 * `||` rather than `??`, so that a SKU of spaces, trimmed to nothing, gives way to the barcode.
 */
export const vanStockRowSubtitle = (line: StockLine): string | null => line.sku?.trim() || line.barcode?.trim() || null;

export function filterVanStockBySearch<Line extends StockLine>(
  lines: readonly Line[],
  search: string,
): readonly Line[] {
  // The search text is built from a copy that carries `product_name` under `name`; the line itself
  // is not changed.
  return findProducts(lines, search, (line) => searchTextOf({ ...line, name: line.product_name }));
}

/** How a row of the outlet's vans reads: "Esi Quaye", "Unassigned". */
export const vanInventoryAssigneeLabel = (row: VanInventoryRosterRow): string =>
  row.assigned_user_id ? row.assignee_name?.trim() || 'Assigned' : 'Unassigned';
