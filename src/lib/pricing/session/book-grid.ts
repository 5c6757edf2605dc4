/*
 * Turns the text typed into price book cells into changes to save, with counts and warnings, and
 * hands those changes to the shared batch and save helpers. The grid keeps its texts in a map
 * beside BulkUnitRow rows and reads them strictly through parseBookCellState; the short list keeps
 * a draft in each PriceBookDraftRow and reads it with parseMoneyToCents alone. Both settle a
 * cell's state in stateOf and count through summarised. A grid save builds the changes, plans and
 * runs batches, then applies the results to the rows.
 */
import { unformatMoney } from '@/lib/money';
import { type BatchProgress, type PriceSaveResult, planBatches, remaining, runBatches } from './batches';
import {
  formatCents,
  MAX_PRICE_CENTS,
  PRICE_UPDATE_MAX_PRODUCTS,
  PRICE_UPDATE_MAX_ROWS,
  parseMoneyToCents,
} from './money-cells';
import type { PriceSaveChange } from './review';
import { type BulkUnitRow, rowKey, type SoldUnit } from './rows';
import { applySaveResults } from './saving';

// A price book's cells. A unit that the book doesn't price sells at its public price, so an emptied cell takes the
// book's price away.

export const PRICE_BOOK_MAX_PRODUCTS = PRICE_UPDATE_MAX_PRODUCTS;
export const PRICE_BOOK_MAX_ROWS = PRICE_UPDATE_MAX_ROWS;

export interface PriceBookGridRow extends SoldUnit {
  book_price_cents?: number | null;
  public_price_cents?: number | null;
  cost_cents?: number | null;
  outlet_override_count?: number;
  book_row_id?: string | null;
  snapshot_token?: string;
  public_snapshot_token?: string;
}

export type BookCellState = 'set' | 'clear' | 'unchanged' | 'invalid';
export type PriceBookWarning = 'above_public' | 'below_cost';
/**
 * The token is optional here because the short list's rows carry none, while changes from the grid
 * take theirs from the row's snapshot_token.
 */
export type BookPriceChange = Omit<PriceSaveChange, 'expected_token'> & { expected_token?: string };

export const priceBookRowKey = (productId: string, uomId: string): string =>
  rowKey({ product_id: productId, uom_id: uomId });

/**
 * The book's price becomes current_cents, the saved value that typed text is compared with, and
 * the public price moves to public_cents beside it. Missing amounts become null, which stateOf
 * relies on to tell an unpriced unit from one priced at 0.
 */
export function priceBookGridRowToBulkUnitRow(row: PriceBookGridRow): BulkUnitRow {
  const { book_price_cents, public_price_cents, cost_cents, book_row_id: _, ...unit } = row;
  return {
    ...unit,
    key: rowKey(row),
    current_cents: book_price_cents ?? null,
    public_cents: public_price_cents ?? null,
    cost_cents: cost_cents ?? null,
    outlet_override_count: row.outlet_override_count ?? 0,
    snapshot_token: row.snapshot_token ?? '',
  };
}

export const priceBookGridRowsToBulkUnitRows = (rows: readonly PriceBookGridRow[]): BulkUnitRow[] =>
  rows.map(priceBookGridRowToBulkUnitRow);

function stateOf(text: string, savedCents: number | null, cents: number | null): BookCellState {
  // Blank text has to be handled before the null check below, or emptying a cell would count as
  // invalid. With 1250 saved, an empty cell means clear; with nothing saved, it means unchanged. A
  // typed 0 is neither: it sets a price of zero.
  if (!text.trim()) return savedCents === null ? 'unchanged' : 'clear';
  if (cents === null) return 'invalid';
  return cents === savedCents ? 'unchanged' : 'set';
}

/**
 * Takes 12, 12., 12.5 and .5, but no sign, no letters and no empty text.
 */
const AMOUNT = /^(\d+(\.\d*)?|\.\d+)$/;

/** What a typed cell means. Only plain amounts count: "12abc" is a slip, not 12. */
export function parseBookCellState(text: string, savedCents: number | null): { state: BookCellState; cents?: number } {
  const plain = unformatMoney(text);
  const cents = AMOUNT.test(plain) ? parseMoneyToCents(plain) : null;
  const state = stateOf(text, savedCents, cents);
  // Cents come back only with the state set, so callers must supply their own value for clear.
  if (state !== 'set' || cents === null) return { state };
  // An amount above the limit is turned into invalid here, after stateOf has already called it
  // set.
  return cents > MAX_PRICE_CENTS ? { state: 'invalid' } : { state, cents };
}

const WARNINGS = {
  above_public: {
    code: 'above_public',
    label: 'Above public',
    hint: 'Book price is higher than the public price. It still saves.',
    tone: 'amber',
  },
  below_cost: {
    code: 'below_cost',
    label: 'Below cost',
    hint: 'Book price is under the unit cost. It still saves.',
    tone: 'red',
  },
} as const;

export type PriceBookWarningDisplay = (typeof WARNINGS)[PriceBookWarning];

/**
 * Equal prices give no warning, and an unknown public price or cost skips its comparison. A book
 * price of 1500 against a public price of 1200 and a cost of 1600 gives both warnings,
 * above_public first.
 */
export function previewPriceBookWarnings(prices: {
  bookCents: number | null | undefined;
  publicCents: number | null | undefined;
  costCents: number | null | undefined;
}): PriceBookWarning[] {
  const { bookCents, publicCents, costCents } = prices;
  if (bookCents == null) return [];
  return [
    ...(publicCents != null && bookCents > publicCents ? (['above_public'] as const) : []),
    ...(costCents != null && bookCents < costCents ? (['below_cost'] as const) : []),
  ];
}

/**
 * The result follows the order of WARNINGS, not that of the codes. Unknown codes are dropped and
 * repeated ones show once.
 */
export const warningDisplaysFor = (codes?: readonly string[] | null): PriceBookWarningDisplay[] =>
  Object.values(WARNINGS).filter(({ code }) => codes?.includes(code));

export const describeSaveWarnings = (
  warnings: readonly { code: string; book_price_cents?: number | null }[],
): string[] =>
  warnings.map(({ code, book_price_cents }) => {
    // A code without a display is shown as it stands, so that a warning is not lost. A known one
    // reads like "above public: 12.50".
    const [known] = warningDisplaysFor([code]);
    return `${known?.label.toLowerCase() ?? code}: ${formatCents(book_price_cents)}`;
  });

/** A cell that nobody typed in shows the saved price. */
const cellText = (row: BulkUnitRow, texts: ReadonlyMap<string, string>) =>
  texts.get(row.key) ?? formatCents(row.current_cents);

export const buildSingleBookChanges = (
  rows: readonly BulkUnitRow[],
  texts: ReadonlyMap<string, string>,
): PriceSaveChange[] =>
  rows.flatMap((row) => {
    // The null default is what a cleared cell sends as its price, which takes the book's price
    // away. Untouched cells go through the same parsing, but their text is the saved price
    // formatted, so they come out unchanged: 1250 shows as 12.50 and reads back as 1250.
    const { state, cents = null } = parseBookCellState(cellText(row, texts), row.current_cents);
    const { product_id, uom_id, snapshot_token: expected_token } = row;
    return state === 'set' || state === 'clear'
      ? [{ product_id, uom_id, sell_price_cents: cents, expected_token }]
      : [];
  });

export interface PriceBookDraftSummary {
  setCount: number;
  clearCount: number;
  invalidCount: number;
  warningRowCount: number;
  /** Cells that would send a change. */
  dirty: number;
}

/**
 * Invalid cells are counted but stay out of dirty, because the change builders skip them.
 */
function summarised(cells: readonly { state: BookCellState; warned: boolean }[]): PriceBookDraftSummary {
  const counted = (wanted: BookCellState) => cells.filter(({ state }) => state === wanted).length;
  const [setCount, clearCount, invalidCount] = [counted('set'), counted('clear'), counted('invalid')];
  const warningRowCount = cells.filter(({ warned }) => warned).length;
  return { setCount, clearCount, invalidCount, warningRowCount, dirty: setCount + clearCount };
}

export const summarizeSingleBookDrafts = (
  rows: readonly BulkUnitRow[],
  texts: ReadonlyMap<string, string>,
): PriceBookDraftSummary =>
  summarised(
    rows.map((row) => {
      const { state, cents } = parseBookCellState(cellText(row, texts), row.current_cents);
      const prices = { bookCents: cents, publicCents: row.public_cents, costCents: row.cost_cents };
      // Only a newly set price is compared. A cleared cell has no book price left to warn about,
      // and an unchanged one would repeat a warning about what is already saved.
      return { state, warned: state === 'set' && previewPriceBookWarnings(prices).length > 0 };
    }),
  );

/** One cell of a short list that is edited in place, read as leniently as the other money cells. */
export interface PriceBookDraftRow
  extends Pick<
    PriceBookGridRow,
    'product_id' | 'uom_id' | 'name' | 'sku' | 'barcode' | 'unit_label' | 'is_default_sell'
  > {
  key: string;
  public_price_cents?: number | null;
  cost_cents?: number | null;
  saved_book_cents: number | null;
  book_row_id: string | null;
  draft: string;
}

/**
 * Rows past the cap are cut off and truncated is set, so a caller can tell that the list is not
 * the whole book. Each draft starts as the saved price, or empty where the book has none.
 */
export const buildPriceBookDraftRows = (
  rows: readonly PriceBookGridRow[],
  cap = PRICE_BOOK_MAX_ROWS,
): { rows: PriceBookDraftRow[]; truncated: boolean } => ({
  rows: rows.slice(0, cap).map((row) => ({
    key: rowKey(row),
    product_id: row.product_id,
    uom_id: row.uom_id,
    name: row.name,
    sku: row.sku,
    barcode: row.barcode,
    unit_label: row.unit_label,
    is_default_sell: row.is_default_sell,
    public_price_cents: row.public_price_cents,
    cost_cents: row.cost_cents,
    saved_book_cents: row.book_price_cents ?? null,
    book_row_id: row.book_row_id ?? null,
    draft: formatCents(row.book_price_cents),
  })),
  truncated: rows.length > cap,
});

export const draftSetCents = (text: string): number | undefined => parseMoneyToCents(text) ?? undefined;

/**
 * Applies neither the AMOUNT pattern nor the price limit, so a text that parseBookCellState calls
 * invalid can count as set here.
 */
export const classifyPriceBookCell = (text: string, savedCents: number | null): BookCellState =>
  stateOf(text, savedCents, parseMoneyToCents(text));

const draftState = ({ draft, saved_book_cents }: PriceBookDraftRow) => classifyPriceBookCell(draft, saved_book_cents);

export const draftWarnings = (row: PriceBookDraftRow): PriceBookWarning[] =>
  draftState(row) === 'set'
    ? previewPriceBookWarnings({
        bookCents: draftSetCents(row.draft),
        publicCents: row.public_price_cents,
        costCents: row.cost_cents,
      })
    : [];

export const buildPriceBookChanges = (rows: readonly PriceBookDraftRow[]): BookPriceChange[] =>
  rows.flatMap((row) => {
    const state = draftState(row);
    const { product_id, uom_id } = row;
    if (state !== 'set' && state !== 'clear') return [];
    // A set state already implies an amount that parses, so null is what a clear sends.
    return [{ product_id, uom_id, sell_price_cents: state === 'set' ? (draftSetCents(row.draft) ?? null) : null }];
  });

export const summarizePriceBookDrafts = (rows: readonly PriceBookDraftRow[]): PriceBookDraftSummary =>
  summarised(rows.map((row) => ({ state: draftState(row), warned: draftWarnings(row).length > 0 })));

/**
 * Counts products, not rows: three units of one product count once.
 */
export const countDistinctProducts = (rows: readonly { product_id: string }[]): number =>
  new Set(rows.map(({ product_id }) => product_id)).size;

/**
 * All units of a product stay in one batch, in the order in which products first appear. Products
 * with 300 and 250 changed units go into two batches, since 550 is over the limit of 500 rows.
 */
export const planBookGridBatches = (changes: readonly PriceSaveChange[]): PriceSaveChange[][] => planBatches(changes);

/**
 * Batches go out one at a time. If send throws, every unit of that batch gets an error result and
 * the next batch still runs.
 */
export const runBookGridBatches = (
  batches: readonly PriceSaveChange[][],
  send: (changes: PriceSaveChange[]) => Promise<PriceSaveResult[]>,
  onProgress?: (progress: BatchProgress) => void,
) => runBatches(batches, send, onProgress);

/**
 * Goes by each unit's latest answer, so one that failed and was saved on a second try is not sent
 * again. A change without any answer is not returned either.
 */
export const remainingBookGridChanges = (changes: readonly PriceSaveChange[], results: readonly PriceSaveResult[]) =>
  remaining(changes, results);

/** The grid after a save. */
export const applyBookGridSaveResults = (
  rows: readonly BulkUnitRow[],
  changes: readonly PriceSaveChange[],
  results: readonly PriceSaveResult[],
  reloaded: readonly BulkUnitRow[] = [],
): BulkUnitRow[] => applySaveResults(rows, changes, results, { reloaded });
