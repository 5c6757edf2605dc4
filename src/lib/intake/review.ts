import { parseNumericCell } from './cells';
import { describePackaging } from './evidence';
import { barcodeKey } from './library';
import { intakeNameKey } from './merge';
import { readMoney } from './money';
import { type BulkProductRow, type CatalogMatch, isBulkRowBlank } from './row';
import { type PackagingOptions, packagingRowProblem } from './row-problems';
import { rowUnitReviewProblem, type UnitReviewState } from './unit-review';

// What keeps each row of a draft from being imported: one reason a row.

export const REVIEW_REASON_CODES = [
  'failed',
  'catalog',
  'duplicate',
  'photos',
  'price',
  'pack',
  'units',
  'other',
] as const;
export type ReasonCode = (typeof REVIEW_REASON_CODES)[number];

export const SKIPPABLE_REASON_CODES: readonly ReasonCode[] = ['duplicate', 'catalog'];
export const PLACEHOLDER_PRICE_CENTS = 100;

export interface ReviewOptions extends PackagingOptions {
  unitReview?: UnitReviewState | null;
}

export interface ReviewProblem {
  code: ReasonCode;
  message: string;
}

export interface ReviewReason extends ReviewProblem {
  row: BulkProductRow;
}

type CodeField = 'barcode' | 'sku' | 'name';

export interface Duplicate {
  row: BulkProductRow;
  of: BulkProductRow;
  by: CodeField;
  imported?: boolean;
}

export type ReasonCounts = Record<ReasonCode, number>;

export interface BulkReview {
  parseErrors: string[];
  reasons: ReviewReason[];
  rowErrors: { row: BulkProductRow; message: string }[];
  buckets: ReasonCounts;
  duplicateSkus: { sku: string; rows: BulkProductRow[] }[];
  duplicates: Duplicate[];
  placeholderPrices: BulkProductRow[];
  /** Exactly these are imported. */
  ready: BulkProductRow[];
  skipped: ReviewReason[];
}

const FIELD_LABELS: Record<CodeField, string> = { barcode: 'barcode', sku: 'SKU', name: 'name and pack' };

const named = (name: string) => name.trim() || 'another product';

/** `refused`: the server said that the product exists. */
export function catalogMatchMessage(match: CatalogMatch, refused = false): string {
  const where = match.elsewhere ? ' in another catalog' : '';
  const name = `“${named(match.name)}”`;
  if (match.by === 'barcode' && match.loose && !refused)
    return `Looks like ${name}${where} · the same barcode written differently.`;
  const label = FIELD_LABELS[match.by];
  return match.by === 'name' || !(match.elsewhere || refused)
    ? `Already in your catalog as ${name} · same ${label}.`
    : `Your business already uses this ${label} on ${name}${where}.`;
}

export const duplicateMessage = ({ of, by, imported }: Duplicate): string =>
  imported
    ? `Already imported as “${named(of.name)}” · same ${FIELD_LABELS[by]}.`
    : `Same ${FIELD_LABELS[by]} as “${named(of.name)}”.`;

export const isPlaceholderCediPrice = (text: string): boolean =>
  Math.round((readMoney(text) ?? 0) * 100) === PLACEHOLDER_PRICE_CENTS;

/** Sent, and nobody knows what became of it. Asked for again, it goes under its old request. */
export const intakeDraftBlockedFromReady = (row: BulkProductRow): boolean =>
  Boolean(row.publishAttemptAt && !row.publishedProductId && !row.publishError && !row.retrying);

export function countReasons(reasons: readonly { code: ReasonCode }[]): ReasonCounts {
  const counts = Object.fromEntries(REVIEW_REASON_CODES.map((code) => [code, 0])) as ReasonCounts;
  for (const { code } of reasons) counts[code] += 1;
  return counts;
}

function photosProblem({ extraction, capture }: BulkProductRow): string | null {
  if (extraction?.error) return extraction.error;
  if (capture?.photos.some(({ status }) => status === 'saving' || status === 'failed'))
    return 'A photo needs to be saved or retaken before processing.';
  if (extraction?.state === 'staged')
    return capture?.processRequested
      ? 'Process requested. Waiting for uploaded photos or a connection.'
      : 'Photos are ready. Click Process photos to read this product.';
  if (extraction && extraction.state !== 'completed') return 'Image reading is not finished.';
  if (capture?.photos.length && !(capture.sealed && capture.photos.every(({ asset }) => asset)))
    return 'Photos are still uploading.';
  return null;
}

/** Only what the list gave in another currency still has its sign, and what can be read in two ways is marked. */
const listedMessage = (text: string, what: 'price' | 'cost'): string | null => {
  const [, whole = '', part = ''] = /(\d+)\.(\d{3}) \?$/.exec(text) ?? [];
  if (part)
    return `The list says ${whole}.${part}. Type the ${what}: ${whole}${part} or ${Number(`${whole}.${part}`)}?`;
  return parseNumericCell(text) !== null && /[^\d.,\s-]/.test(text)
    ? `The list says ${text}. Type the ${what} in your own currency.`
    : null;
};

const unpricedMessage = ({ unread, price }: BulkProductRow): string => {
  if (unread && !price.trim())
    return `This line doesn’t fit the headings: “${unread}”. Type its price, and what else it says.`;
  return listedMessage(price, 'price') ?? 'Selling price must be greater than 0.';
};

function lowStockProblem({ lowStockThreshold }: BulkProductRow): boolean {
  const text = lowStockThreshold || '10';
  return !/^\d+$/.test(text) || Number(text) > 2_147_483_647;
}

function findRowProblem(row: BulkProductRow, options?: ReviewOptions): ReviewProblem | null {
  const { catalogMatch, publishError } = row;
  const problem = (code: ReasonCode, message: string) => ({ code, message });
  if (catalogMatch && !catalogMatch.include && (!publishError || publishError.kind === 'exists'))
    return problem('catalog', catalogMatchMessage(catalogMatch, Boolean(publishError)));
  if (publishError) return problem('failed', publishError.message);
  const photos = photosProblem(row);
  if (photos) return problem('photos', photos);
  if (!readMoney(row.price)) return problem('price', unpricedMessage(row));
  if (row.cost.trim() && readMoney(row.cost) === null)
    return problem('price', listedMessage(row.cost, 'cost') ?? 'Enter a valid cost, or leave it blank.');
  const pack = packagingRowProblem(row, options);
  if (pack && pack.code !== 'other')
    return problem(pack.code === 'price' || pack.code === 'pack' ? pack.code : 'units', pack.message);
  if (!row.name.trim()) return problem('other', 'Missing product name.');
  if (readMoney(row.stockQty || '0') === null) return problem('other', 'Opening stock must be zero or greater.');
  if (lowStockProblem(row)) return problem('other', 'Low-stock alert must be a whole number, zero or greater.');
  return pack ? problem('other', pack.message) : null;
}

const problems = new WeakMap<BulkProductRow, { under: string; problem: ReviewProblem | null }>();

export function rowReviewProblem(row: BulkProductRow, options?: ReviewOptions): ReviewProblem | null {
  if (isBulkRowBlank(row)) return null;
  const under = `${Boolean(options?.openingStockOff)}:${options?.intakeFractional?.allowFractions !== false}`;
  let known = problems.get(row);
  if (known?.under !== under) {
    known = { under, problem: findRowProblem(row, options) };
    problems.set(row, known);
  }
  if (known.problem || row.publishedProductId) return known.problem;
  const units = rowUnitReviewProblem(row, options?.unitReview);
  return units ? { code: 'units', message: units } : null;
}

interface RowKeys {
  barcode: string | null;
  sku: string | null;
  coded: boolean;
  /** Name and pack: a carton and a single piece of one name are two products. */
  name: string | null;
}

const keysByRow = new WeakMap<BulkProductRow, RowKeys>();

function keysOf(row: BulkProductRow): RowKeys {
  const known = keysByRow.get(row);
  if (known) return known;
  const barcode = barcodeKey(row.barcode);
  const sku = row.sku.trim().toLowerCase() || null;
  const nameKey = intakeNameKey(row.name);
  const { singleUnit, singleContent, generatedFromName: text } = row.packaging ?? {};
  // "Milk 48 pcs" by the piece is the one that another line sells by the carton.
  const packed = singleUnit && text && !singleContent ? { text } : row.packaging;
  const pack = describePackaging(packed ?? { singleUnit: row.uom || 'Piece' });
  const keys = { barcode, sku, coded: Boolean(barcode || sku), name: nameKey ? `${nameKey}|${pack}` : null };
  keysByRow.set(row, keys);
  return keys;
}

/** Works out what a review of this very row needs, so that reviewing thousands can be spread over time. */
export function prepareReview(row: BulkProductRow, options?: ReviewOptions): void {
  rowReviewProblem(row, options);
  keysOf(row);
}

type Holders = Map<string, BulkProductRow>;

const holderOf = (holders: Holders, key: string | null) => (key === null ? undefined : holders.get(key));

function indexImported(imported: readonly BulkProductRow[]) {
  const index = { barcode: new Map(), sku: new Map(), name: new Map(), uncodedName: new Map() } as Record<
    CodeField | 'uncodedName',
    Holders
  >;
  const hold = (holders: Holders, key: string | null, row: BulkProductRow) => {
    if (key !== null && !holders.has(key)) holders.set(key, row);
  };
  for (const row of imported) {
    const keys = keysOf(row);
    hold(index.barcode, keys.barcode, row);
    hold(index.sku, keys.sku, row);
    hold(index.name, keys.name, row);
    if (!keys.coded) hold(index.uncodedName, keys.name, row);
  }
  return index;
}

function findDuplicates(
  rows: readonly BulkProductRow[],
  imported: readonly BulkProductRow[],
  isBlocked: (row: BulkProductRow) => boolean,
): Map<BulkProductRow, Duplicate> {
  const before = indexImported(imported);
  const holders: Record<CodeField, Holders> = { barcode: new Map(), sku: new Map(), name: new Map() };
  const codedNames = new Map<string, { row: BulkProductRow; at: number }>();
  for (const [at, row] of rows.entries()) {
    const keys = keysOf(row);
    for (const by of ['barcode', 'sku', 'name'] as const) {
      const key = by === 'name' && keys.coded ? null : keys[by];
      const holder = holderOf(holders[by], key);
      // The first row that can be imported is the one that the others repeat.
      if (key !== null && (!holder || (isBlocked(holder) && !isBlocked(row)))) holders[by].set(key, row);
    }
    if (keys.coded && keys.name !== null && !codedNames.has(keys.name)) codedNames.set(keys.name, { row, at });
  }

  const duplicates = new Map<BulkProductRow, Duplicate>();
  for (const [at, row] of rows.entries()) {
    const keys = keysOf(row);
    const byName = !row.duplicateOk;
    const coded = byName && !keys.coded && keys.name !== null ? codedNames.get(keys.name) : undefined;
    const earlier = coded && coded.at < at && !(isBlocked(coded.row) && !isBlocked(row)) ? coded.row : undefined;
    const found: [BulkProductRow | undefined, CodeField, boolean][] = [
      [holderOf(before.barcode, keys.barcode), 'barcode', true],
      [holderOf(before.sku, keys.sku), 'sku', true],
      [byName ? holderOf(keys.coded ? before.uncodedName : before.name, keys.name) : undefined, 'name', true],
      [holderOf(holders.barcode, keys.barcode), 'barcode', false],
      [holderOf(holders.sku, keys.sku), 'sku', false],
      [byName && !keys.coded ? holderOf(holders.name, keys.name) : undefined, 'name', false],
      [earlier, 'name', false],
    ];
    const [of, by, wasImported] = found.find(([other]) => other && other !== row && other.id !== row.id) ?? [];
    if (of && by) duplicates.set(row, { row, of, by, ...(wasImported && { imported: true }) });
  }
  return duplicates;
}

function repeatedSkus(rows: readonly BulkProductRow[]): BulkReview['duplicateSkus'] {
  const bySku = new Map<string, BulkProductRow[]>();
  for (const row of rows) {
    const { sku } = keysOf(row);
    if (sku) bySku.set(sku, [...(bySku.get(sku) ?? []), row]);
  }
  return [...bySku].flatMap(([sku, same]) =>
    same.length > 1 ? [{ sku: same[0]?.sku.trim() || sku, rows: same }] : [],
  );
}

export function reviewBulkImport(
  rows: readonly BulkProductRow[],
  parseErrors: readonly string[] = [],
  { imported = [], review }: { imported?: readonly BulkProductRow[]; review?: ReviewOptions } = {},
): BulkReview {
  const filled = rows.filter((row) => !isBulkRowBlank(row));
  const problemOf = new Map(filled.map((row) => [row, rowReviewProblem(row, review)]));
  const isBlocked = (row: BulkProductRow) => Boolean(problemOf.get(row) && !row.publishError && !row.publishAttemptAt);
  const duplicates = findDuplicates(filled, imported, isBlocked);

  const [reasons, skipped, ready]: [ReviewReason[], ReviewReason[], BulkProductRow[]] = [[], [], []];
  for (const row of filled) {
    const problem = problemOf.get(row);
    const duplicate = duplicates.get(row);
    const first = problem?.code === 'failed' || problem?.code === 'catalog' || !duplicate;
    const reason = first ? problem : { code: 'duplicate' as const, message: duplicateMessage(duplicate) };
    if (!reason) ready.push(row);
    else if (row.reviewSkipped && SKIPPABLE_REASON_CODES.includes(reason.code)) skipped.push({ row, ...reason });
    else reasons.push({ row, ...reason });
  }
  return {
    parseErrors: parseErrors.filter((error) => !/^SKU .+ appears on \d+ rows\.$/.test(error)),
    ...counted(reasons),
    duplicateSkus: repeatedSkus(filled),
    duplicates: [...duplicates.values()],
    placeholderPrices: filled.filter(({ price }) => isPlaceholderCediPrice(price)),
    ready,
    skipped,
  };
}

const counted = (reasons: ReviewReason[]): Pick<BulkReview, 'reasons' | 'rowErrors' | 'buckets'> => ({
  reasons,
  rowErrors: reasons.map(({ row, message }) => ({ row, message })),
  buckets: countReasons(reasons),
});

/** The review of a whole draft: what it imported already counts, and what this person may do. */
export function reviewIntakeDraft(
  rows: readonly BulkProductRow[],
  canAdjustStock: boolean,
  imported: readonly BulkProductRow[] = [],
  review?: ReviewOptions,
): BulkReview {
  const isImported = ({ publishedProductId }: BulkProductRow) => Boolean(publishedProductId);
  const result = reviewBulkImport(
    rows.filter((row) => !isImported(row)),
    [],
    { imported: [...rows.filter(isImported), ...imported.filter(isImported)], review },
  );
  const sent = result.ready.filter(intakeDraftBlockedFromReady);
  const open = result.ready.filter((row) => !intakeDraftBlockedFromReady(row));
  const isHeld = ({ stockQty }: BulkProductRow) => !canAdjustStock && (readMoney(stockQty) ?? 0) > 0;
  const stocked = open.filter(isHeld);
  if (!sent.length && !stocked.length) return result;
  const because = (code: ReasonCode, message: string) => (row: BulkProductRow) => ({ row, code, message });
  return {
    ...result,
    ...counted([
      ...result.reasons,
      ...sent.map(
        because(
          'failed',
          'This row was sent for import but has no confirmed result yet. Retry it from Failed or clear it from the draft.',
        ),
      ),
      ...stocked.map(
        because(
          'other',
          'Opening stock requires inventory adjustment access. Set it to zero to import this product without stock.',
        ),
      ),
    ]),
    ready: open.filter((row) => !isHeld(row)),
  };
}
