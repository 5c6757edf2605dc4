import { throwIfAborted } from '@/lib/async/abort';
import { breathe } from '@/lib/async/breathe';
import { csvText } from '@/lib/documents/csv';
import { decodeBulkImportBytes, prepareBulkCsv } from '@/lib/documents/decode-text';
import {
  isNoAmount,
  isSepDirective,
  joinWrappedCells,
  parseNumericCell,
  splitDelimitedLine,
  unwrapExcelCell,
} from './cells';
import { cyrb53 } from './cyrb53';
import { planSignature } from './evidence';
import {
  applyAssignments,
  BULK_CSV_HEADERS,
  BULK_IMPORT_FIELDS,
  type BulkCsvColumn,
  type BulkCsvLayout,
  type ColumnField,
  dataLines,
  fieldForColumn,
  type HeaderMode,
  type ImportField,
  layoutForMapping,
  readNumericUnitColumns,
  resolveLayout,
  suggestSimilarHeaders,
} from './layout';
import { type BulkRowPackaging, type PackagingPlan, parsePackaging, plannedPackaging } from './packaging';
import { type PackagingTextReading, readNamePackaging, readPackagingText } from './packaging-text';
import { resolveRowPackaging } from './resolve-packaging';
import { type BulkProductRow, createEmptyBulkRow, isBulkRowBlank, normalizeBulkUom } from './row';
import { isBulkRowValid } from './row-problems';
import { unitName } from './unit-words';

// A product list as text, and the draft rows that it holds.

export interface BulkParseOptions {
  /** Keeps rows that can't be published as they stand: a review will say what is wrong with them. */
  keepInvalidRows?: boolean;
  headerMode?: HeaderMode;
  /** Reads only that many lines. */
  maxRows?: number;
  columnTrust?: 'trusted' | 'suspect';
  /** The quantities are a placeholder. */
  ignoreQuantity?: boolean;
  /** What the quantities count, where no column says so. Unanswered, it is asked for each row. */
  stockUnit?: 'outer' | 'each';
}

export interface BulkParseResult {
  /** In the order of the list. */
  rows: BulkProductRow[];
  /** For the merchant to read. */
  errors: string[];
}

export interface BulkParseProgress {
  dataRowsDone: number;
  totalDataRows: number;
}

interface ProgressOptions {
  signal?: AbortSignal;
  onProgress?: (progress: BulkParseProgress) => void;
}

export interface BulkCsvSniff {
  delimiter: string;
  headerless: boolean;
  dataRowCount: number;
  columns: BulkCsvColumn[];
  error?: string;
}

export interface BulkCsvAnalysis {
  /** The packaging column and the names disagree. */
  packaging?: { compared: number; disagree: number };
  /** Nearly every quantity is the same large number. */
  placeholderQuantity?: { value: string; rows: number };
  /** Nothing says what the quantities count. */
  stockUnitMissing?: true;
}

export const BULK_PARSE_CHUNK_ROWS = 48;
const CHUNKED_FROM_ROWS = 250;
const MOST_ROWS = 5000;
const MOST_SKU_NOTICES = 5;
const ANALYSED_ROWS = 200;
const SAMPLE_LINES = 3;

const NO_COLUMNS = 'Could not find any columns. Try the CSV template.';
const NO_NAME_COLUMN = 'CSV must include a name column (and a price column if you can). Try our CSV template.';
const NO_PRICE_COLUMN = 'No price column found. Selling prices were left blank — fill them before you publish.';
const TOO_MANY_ROWS = `Only the first ${MOST_ROWS} products were read. Add the rest from a second file.`;

const shortenedBarcodes = (count: number) =>
  `${count} ${count === 1 ? 'barcode was' : 'barcodes were'} shortened by the spreadsheet (like 6.00123E+12) and left out. Scan them, or save the list with that column as text.`;

/** As lines, each with whole cells. */
function linesOf(text: string): ReturnType<typeof prepareBulkCsv> {
  const { rawLines, error } = prepareBulkCsv(text);
  return error ? { rawLines, error } : { rawLines: joinWrappedCells(rawLines) };
}

const plainNumber = (value: number) => String(Number(value.toFixed(6)));

/** An amount as digits and a point. What is no amount stays as it was written, for the review to point at. */
function amountText(cell: string): string {
  if (isNoAmount(cell)) return '';
  const amount = parseNumericCell(cell);
  return amount === null || amount < 0 ? cell : plainNumber(amount);
}

/** The level that a cell such as "Carton", "outer" or "each" names; one that it doesn't find matches no level. */
function levelOfCell(cell: string, plan: PackagingPlan | undefined): string | undefined {
  const levels = plan?.levels ?? [];
  const word = cell.toLowerCase();
  if (!word) return undefined;
  if (word === 'outer' && levels[0]) return levels[0].key;
  if (['each', 'single', 'smallest'].includes(word) && levels.length) return levels.at(-1)?.key;
  return levelNamed(cell, levels) ?? 'unmatched-unit';
}

const levelNamed = (word: string, levels: PackagingPlan['levels']) =>
  levels.find(({ name }) => unitName(name) === unitName(word))?.key;

type Cells = (field: ImportField) => string;

/** The digits that a spreadsheet dropped are nowhere in the list, and all such codes look alike. */
const isShortened = (barcode: string) => /^\d([.,]\d+)?e\+\d+$/i.test(barcode);

/** The line that adds a list up is no product. */
const isTotal = (cells: readonly string[]) =>
  /^(grand |sub[ -]?)?totals?\b[ :]*$/i.test(cells.find((cell) => cell !== '') ?? '');

/** Which level cost, price and stock are for. A pack of one unit has nothing to choose. */
function withUnits(packaging: BulkRowPackaging, cells: Cells, options: BulkParseOptions): BulkRowPackaging {
  const plan = plannedPackaging(packaging);
  if (plan.levels.length < 2) return packaging;
  const [outer, each] = [plan.levels[0]?.key, plan.levels.at(-1)?.key];
  // "Bottle, 20.00, 24 in stock": without further columns the unit is what the line's figures are for.
  const ofLine = cells('uom') ? levelNamed(cells('uom'), plan.levels) : undefined;
  const basis = (plain: ImportField, single: ImportField) => {
    if (!cells(single)) return ofLine;
    return cells(plain) ? undefined : each;
  };
  const answered = options.stockUnit && (options.stockUnit === 'outer' ? outer : each);
  const keys = {
    costUnitKey: levelOfCell(cells('cost_unit'), plan) ?? basis('cost', 'unit_cost'),
    priceUnitKey: levelOfCell(cells('selling_unit'), plan) ?? basis('price', 'unit_price'),
    stockUnitKey: levelOfCell(cells('stock_unit'), plan) ?? answered ?? ofLine,
  };
  return { ...packaging, ...Object.fromEntries(Object.entries(keys).filter(([, key]) => key)) };
}

function rowOfCells(cells: Cells, options: BulkParseOptions): BulkProductRow {
  const empty = createEmptyBulkRow();
  const price = amountText(cells('price') || cells('unit_price'));
  const unitPrice = amountText(cells('unit_price'));
  const row = {
    ...empty,
    name: cells('name'),
    price,
    cost: amountText(cells('cost') || cells('unit_cost')),
    sku: cells('sku'),
    barcode: isShortened(cells('barcode')) ? '' : cells('barcode'),
    stockQty: options.ignoreQuantity ? empty.stockQty : amountText(cells('quantity')) || empty.stockQty,
    lowStockThreshold: amountText(cells('low_stock_threshold')) || empty.lowStockThreshold,
    uom: cells('uom') || empty.uom,
    openingStockLocation: cells('opening_location'),
  };
  const packaging = resolveRowPackaging({
    name: row.name,
    cell: cells('packaging'),
    // A price given for one bottle says nothing of the carton.
    price: cells('selling_unit') ? '' : price,
    unitPrice: cells('price') ? unitPrice : '',
    uom: cells('uom'),
    columnTrust: options.columnTrust,
  });
  return packaging ? { ...row, packaging: withUnits(packaging, cells, options) } : row;
}

interface Reader {
  layout: BulkCsvLayout;
  lines: string[];
  options: BulkParseOptions;
  /** Counted while the rows are read. */
  shortened?: number;
}

/** The rows of some lines. Headings that a printed list repeats on each page are no products. */
function readRows(reader: Reader, lines: readonly string[]): BulkProductRow[] {
  const { layout, options } = reader;
  return lines.flatMap((line) => {
    if (layout.headingLines.includes(line)) return [];
    const found = splitDelimitedLine(line, layout.delimiter).map(unwrapExcelCell);
    if (isTotal(found)) return [];
    const cells: Cells = (field) => found[layout.positions[field]] ?? '';
    if (isShortened(cells('barcode'))) reader.shortened = (reader.shortened ?? 0) + 1;
    const row = rowOfCells(cells, options);
    if (isBulkRowBlank(row) || (!options.keepInvalidRows && !isBulkRowValid(row))) return [];
    const { id: _, ...content } = row;
    return [{ ...row, sourceKey: String(cyrb53(JSON.stringify(content))) }];
  });
}

function pushSkuDuplicateNotices(rows: readonly BulkProductRow[], errors: string[]): void {
  const counts = new Map<string, number>();
  for (const { sku } of rows) if (sku.trim()) counts.set(sku.trim(), (counts.get(sku.trim()) ?? 0) + 1);
  const repeated = [...counts].filter(([, count]) => count > 1).slice(0, MOST_SKU_NOTICES);
  errors.push(...repeated.map(([sku, count]) => `SKU ${sku} appears on ${count} rows.`));
}

const missingPrice = ({ headerless, positions }: BulkCsvLayout) =>
  !headerless && positions.price < 0 && positions.unit_price < 0 ? [NO_PRICE_COLUMN] : [];

function finished(rows: BulkProductRow[], { layout, shortened }: Reader): BulkParseResult {
  const errors = [
    ...missingPrice(layout),
    ...(rows.length > MOST_ROWS ? [TOO_MANY_ROWS] : []),
    ...(shortened ? [shortenedBarcodes(shortened)] : []),
  ];
  const kept = rows.slice(0, MOST_ROWS);
  pushSkuDuplicateNotices(kept, errors);
  return { rows: kept, errors };
}

/** Reads a list by the layout that it tells itself. */
export function parseBulkProductsCsv(text: string): BulkParseResult {
  const { rawLines, error } = linesOf(text);
  if (error) return { rows: [], errors: [error] };
  const layout = resolveLayout(rawLines);
  if (!layout) return { rows: [], errors: [NO_NAME_COLUMN] };
  const reader = { layout, lines: dataLines(rawLines, layout), options: {} };
  return finished(readRows(reader, reader.lines), reader);
}

/** Throws what is wrong with the file. */
export const parseBulkProductsFile = (bytes: Uint8Array): BulkParseResult =>
  parseBulkProductsCsv(decodeBulkImportBytes(bytes));

/** What is wrong with a mapping; nothing when it can be used. */
export function bulkMappingIssues(fields: readonly ColumnField[]): string[] {
  const twice = BULK_IMPORT_FIELDS.filter(({ field }) => fields.filter((mapped) => mapped === field).length > 1);
  return [
    ...(fields.includes('name') ? [] : ['Map a column to Product name.']),
    ...twice.map(({ label }) => `${label} is mapped more than once.`),
  ];
}

function readerFor(text: string, fields: readonly ColumnField[], options: BulkParseOptions): Reader | BulkParseResult {
  const issues = bulkMappingIssues(fields);
  if (issues.length) return { rows: [], errors: issues };
  const { rawLines, error } = linesOf(text);
  if (error) return { rows: [], errors: [error] };
  const found = layoutForMapping(rawLines, options.headerMode);
  if (!found) return { rows: [], errors: [NO_COLUMNS] };
  const end = options.maxRows === undefined ? undefined : found.dataStartIndex + options.maxRows;
  return { layout: applyAssignments(found, fields), lines: dataLines(rawLines.slice(0, end), found), options };
}

export function parseBulkProductsWithMapping(
  text: string,
  fields: readonly ColumnField[],
  options: BulkParseOptions = {},
): BulkParseResult {
  const reader = readerFor(text, fields, options);
  return 'errors' in reader ? reader : finished(readRows(reader, reader.lines), reader);
}

/** Lets the screen breathe. */
export async function yieldBulkParseTick(signal?: AbortSignal): Promise<void> {
  throwIfAborted(signal);
  await breathe();
  throwIfAborted(signal);
}

/** The same result as above, read in pieces between which the screen lives on. */
export async function parseBulkProductsWithMappingAsync(
  text: string,
  fields: readonly ColumnField[],
  options: BulkParseOptions = {},
  { signal, onProgress }: ProgressOptions = {},
): Promise<BulkParseResult> {
  const reader = readerFor(text, fields, options);
  if ('errors' in reader) return reader;
  const totalDataRows = reader.lines.length;
  const rows: BulkProductRow[] = [];
  for (let done = 0; done < totalDataRows && rows.length <= MOST_ROWS; done += BULK_PARSE_CHUNK_ROWS) {
    await yieldBulkParseTick(signal);
    rows.push(...readRows(reader, reader.lines.slice(done, done + BULK_PARSE_CHUNK_ROWS)));
    onProgress?.({ dataRowsDone: Math.min(done + BULK_PARSE_CHUNK_ROWS, totalDataRows), totalDataRows });
  }
  return finished(rows, reader);
}

export const estimateBulkCsvDataRows = (text: string): number =>
  Math.max(0, text.split(/\r\n|\r|\n/).filter((line) => line.trim()).length - 1);

/** Long lists are read in pieces where a web page shares its thread with the reading. */
export const shouldChunkBulkCsvParse = (dataRows: number, inBrowser = typeof document !== 'undefined'): boolean =>
  inBrowser && dataRows >= CHUNKED_FROM_ROWS;

function samplesOf(lines: readonly string[], delimiter: string, index: number): string[] {
  const cells = lines.slice(0, SAMPLE_LINES).map((line) => unwrapExcelCell(splitDelimitedLine(line, delimiter)[index]));
  return [...new Set(cells.filter(Boolean))];
}

/** The columns of a list with what they seem to hold, for a person to confirm. */
export function sniffBulkProductsCsv(text: string, options: { headerMode?: HeaderMode } = {}): BulkCsvSniff {
  const refused = (error: string) => ({ delimiter: ',', headerless: false, columns: [], dataRowCount: 0, error });
  const { rawLines, error } = linesOf(text);
  if (error) return refused(error);
  const layout = layoutForMapping(rawLines, options.headerMode);
  if (!layout) return refused(NO_COLUMNS);
  const { delimiter, headerless } = layout;
  const lines = dataLines(rawLines, layout);
  const columns = layout.rawHeaders.map((header, index): BulkCsvColumn => {
    const field = fieldForColumn(layout, index);
    const match = field !== 'skip' && { match: headerless ? ('position' as const) : ('header' as const) };
    return { index, header, samples: samplesOf(lines, delimiter, index), field, ...match };
  });
  const suggested = headerless ? columns : suggestSimilarHeaders(columns);
  return {
    delimiter,
    headerless,
    dataRowCount: lines.length,
    columns: readNumericUnitColumns(rawLines, layout, suggested),
  };
}

const signaturesOf = ({ candidates, single }: PackagingTextReading): string[] => [
  ...candidates.map((candidate) => planSignature(parsePackaging(candidate))),
  ...(single ? [`1|${single}`] : []),
];

/** What has to be asked about a list before it is read. */
export function analyzeBulkProductsCsv(
  text: string,
  fields: readonly ColumnField[],
  headerMode?: HeaderMode,
): BulkCsvAnalysis {
  const { rawLines, error } = linesOf(text);
  const found = error ? null : layoutForMapping(rawLines, headerMode);
  if (!found) return {};
  const { positions, delimiter } = applyAssignments(found, fields);
  const quantities = new Map<string, number>();
  let [named, compared, disagree, packs, positive] = [0, 0, 0, 0, 0];
  for (const line of rawLines.slice(found.dataStartIndex)) {
    if (named === ANALYSED_ROWS) break;
    if (!line.trim() || isSepDirective(line)) continue;
    const cells = splitDelimitedLine(line, delimiter).map(unwrapExcelCell);
    const name = cells[positions.name];
    if (!name) continue;
    named += 1;
    const cell = cells[positions.packaging];
    const inName = readNamePackaging(name);
    const ofName = signaturesOf(inName);
    const ofCell = cell ? signaturesOf(readPackagingText(cell)) : [];
    if (ofName.length && ofCell.length) {
      compared += 1;
      // A name that tells only the size of one is silent about the pack.
      const isSize = (signature: string) => ['', inName.single].includes(signature.split('|')[1]);
      const agrees = (signature: string) => ofName.includes(signature) || Boolean(inName.single && isSize(signature));
      if (!ofCell.some(agrees)) disagree += 1;
    }
    if (ofCell.length || inName.candidates.length) packs += 1;
    const quantity = parseNumericCell(cells[positions.quantity]);
    if (quantity === null) continue;
    if (quantity > 0) positive += 1;
    const value = plainNumber(quantity);
    quantities.set(value, (quantities.get(value) ?? 0) + 1);
  }
  const counted = [...quantities.values()].reduce((sum, rows) => sum + rows, 0);
  const [value = '', rows = 0] = [...quantities].reduce((most, next) => (next[1] > most[1] ? next : most), ['', 0]);
  const placeholder = counted >= 5 && rows >= counted * 0.9 && Number(value) >= 100_000;
  return {
    ...(compared >= 3 && disagree > compared * 0.3 && { packaging: { compared, disagree } }),
    ...(placeholder && { placeholderQuantity: { value, rows } }),
    ...(positive > 0 && !placeholder && positions.stock_unit < 0 && packs > 0 && { stockUnitMissing: true as const }),
  };
}

/** What a list needs besides its plain columns so that a pack comes back as it was. */
const PACK_HEADERS = ['packaging', 'cost_unit', 'selling_unit', 'stock_unit'] as const;

/** By place, since a name that the merchant gave isn't in the text; a level in the middle has only its name. */
function levelCell(plan: PackagingPlan, wanted: string | undefined): string {
  const index = plan.levels.findIndex(({ key }) => key === wanted);
  if (index < 0) return '';
  return index === 0 ? 'outer' : index === plan.levels.length - 1 ? 'each' : (plan.levels[index]?.name ?? '');
}

function packCells({ packaging, stockQty }: BulkProductRow): string[] {
  const plan = packaging && plannedPackaging(packaging);
  if (!packaging || !plan) return PACK_HEADERS.map(() => '');
  // Said in words: read back, an empty cell would leave it to the unit.
  const { costUnitKey = plan.levels[0]?.key, priceUnitKey = plan.levels[0]?.key, stockUnitKey } = packaging;
  const pack = packaging.text || packaging.singleContent || '';
  if (plan.levels.length < 2) return [pack, '', '', ''];
  const counted = levelCell(plan, stockUnitKey) || (Number(stockQty) > 0 ? '?' : '');
  return [pack, levelCell(plan, costUnitKey), levelCell(plan, priceUnitKey), counted];
}

/** The smallest unit as somebody named it, which a pack size alone doesn't tell. */
function unitCell(row: BulkProductRow): string {
  const levels = row.packaging && !row.packaging.singleUnit ? plannedPackaging(row.packaging).levels : [];
  const base = levels.length > 1 ? levels.at(-1)?.name : undefined;
  return row.packaging?.singleUnit || (base && !/^Level \d+$/.test(base) ? base : normalizeBulkUom(row.uom));
}

const oneLine = (cell: string) => cell.replace(/\s*[\r\n]+\s*/g, ' ').trim();

/** Draft rows as a list that reads back: the rows that failed, to be mended and uploaded again. */
export const serializeBulkProductsCsv = (rows: readonly BulkProductRow[]): string =>
  csvText([
    [...BULK_CSV_HEADERS, ...PACK_HEADERS],
    ...rows.map((row) =>
      [
        row.name,
        row.price,
        row.cost,
        row.sku,
        row.barcode,
        row.stockQty,
        row.lowStockThreshold,
        unitCell(row),
        row.openingStockLocation,
        ...packCells(row),
      ].map(oneLine),
    ),
  ]);

/** The rows that failed, as a list to mend and upload again; nothing when none did. */
export function failedImportRowsCsv(rows: readonly BulkProductRow[]): string {
  const failed = rows.filter(({ publishError }) => publishError);
  return failed.length ? serializeBulkProductsCsv(failed) : '';
}

/** The list that people start from. */
export const getBulkImportTemplate = (): string =>
  [
    'name,packaging,cost,price,cost_is_per,price_is_per,quantity,quantity_is_in,sku,barcode,uom',
    'Example Juice 1L (12x1L),12x1L,180,20,Carton,Bottle,2,Carton,EXAMPLE-1,,Bottle',
    'Example Rice 5kg,,90,110,Bag,Bag,10,Bag,EXAMPLE-2,,Bag',
    '',
  ].join('\n');
