import { throwIfAborted } from '@/lib/async/abort';
import { breathe } from '@/lib/async/breathe';
import { csvText } from '@/lib/documents/csv';
import { decodeBulkImportBytes, prepareBulkCsv } from '@/lib/documents/decode-text';
import { isCharge, joinWrappedCells, parseNumericCell, plainNumber } from './cells';
import { type BulkCsvColumn, suggestSimilarHeaders, withDoubts } from './columns';
import { planSignature } from './evidence';
import { BULK_CSV_HEADERS, BULK_IMPORT_FIELDS, type ColumnField, TOO_SMALL } from './headings';
import {
  applyAssignments,
  type BulkCsvLayout,
  cellsOfLine,
  dataLines,
  fieldForColumn,
  type HeaderMode,
  hasCommasInAmounts,
  isPlainText,
  layoutForMapping,
  otherHeadings,
  resolveLayout,
  stackBlocks,
} from './layout';
import {
  joinUnitLines,
  type LeftOutLine,
  type LineOptions,
  type LineReader,
  newLineReader,
  readListLines,
  tellSizesApart,
  withPiecesMeant,
} from './list-rows';
import { readMoney } from './money';
import { type PackagingLevel, parsePackaging, plannedPackaging } from './packaging';
import {
  isPackagingWrapperUnit,
  type PackagingTextReading,
  readNamePackaging,
  readPackagingText,
} from './packaging-text';
import { type BulkProductRow, normalizeBulkUom } from './row';
import { levelAmounts, rowPackaging } from './row-packaging';
import { isBulkRowValid, lowStockOf } from './row-problems';
import { type SaidKind, unitOf } from './said';
import { untaxedBy } from './tax';
import { countedUnitName } from './unit-words';

// A product list as text, and the draft rows that it holds.

export interface BulkParseOptions extends LineOptions {
  /** Keeps rows that can't be published as they stand: a review will say what is wrong with them. */
  keepInvalidRows?: boolean;
  headerMode?: HeaderMode;
  /** Reads only that many lines. */
  maxRows?: number;
}

export interface BulkParseResult {
  /** In the order of the list. */
  rows: BulkProductRow[];
  /** For the merchant to read. */
  errors: string[];
  /** Lines that became no product. */
  leftOut?: LeftOutLine[];
  /** For each amount of a pack whose unit the list leaves open, the first product to ask by, also once it is answered. */
  unnamed?: LineReader['unnamed'];
  /** The first amount like "1.250", which may be more than a thousand or one and a quarter. */
  pointed?: string;
  /** What the list says nothing of. */
  lacks?: SaidKind[];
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
}

export const BULK_PARSE_CHUNK_ROWS = 48;
const CHUNKED_FROM_ROWS = 250;
const MOST_ROWS = 5000;
const MOST_SKU_NOTICES = 5;
const ANALYSED_ROWS = 200;
const SAMPLE_LINES = 3;

const NO_COLUMNS = 'Could not find any columns. Try the CSV template.';
const PLAIN_TEXT =
  'This is a text, not a list. Put the prices in a column of their own: one product a line, its name, then a semicolon or a tab, then its price.';
const COMMAS_IN_AMOUNTS =
  'Commas stand between the columns of this list and inside its amounts, so “1,250” may be one amount or two. Put semicolons between its columns, as in “Fan; 1,250; 12”, or copy it from a spreadsheet.';
const twoLists = (headings: string) =>
  `These are two lists: one has the headings “${headings.replace(/[\t;|,]+/g, ' ').trim()}”. Copy each with its headings, and paste them one after the other.`;
const NO_NAME_COLUMN = 'CSV must include a name column (and a price column if you can). Try our CSV template.';
const NO_PRICE_COLUMN = 'No price column found. Selling prices were left blank — fill them before you publish.';
const TOO_MANY_ROWS = `Only the first ${MOST_ROWS} products were read. Add the rest from a second file.`;

const shortenedCodes = (count: number) =>
  `${count} ${count === 1 ? 'code was' : 'codes were'} shortened by the spreadsheet (like 6.00123E+12) and left out. Scan them, or save the list with that column as text.`;

/** As lines, each with whole cells. */
function linesOf(text: string): ReturnType<typeof prepareBulkCsv> {
  const { rawLines, error } = prepareBulkCsv(text);
  return error ? { rawLines, error } : { rawLines: [...stackBlocks(joinWrappedCells(rawLines))] };
}

function pushSkuDuplicateNotices(rows: readonly BulkProductRow[], errors: string[]): void {
  const counts = new Map<string, number>();
  for (const { sku } of rows) if (sku.trim()) counts.set(sku.trim(), (counts.get(sku.trim()) ?? 0) + 1);
  const repeated = [...counts].filter(([, count]) => count > 1).slice(0, MOST_SKU_NOTICES);
  errors.push(...repeated.map(([sku, count]) => `SKU ${sku} appears on ${count} rows.`));
}

interface Reader extends LineReader {
  lines: string[];
  options: BulkParseOptions;
}

function newReader(layout: BulkCsvLayout, lines: string[], options: BulkParseOptions = {}): Reader {
  const isTold = layout.positions.tax >= 0;
  const goods = isTold ? lines.map((line) => cellsOfLine(line, layout).cells).filter((cells) => !isCharge(cells)) : [];
  return { ...newLineReader(layout, options), lines, options, isUntaxed: untaxedBy(goods, layout) };
}

const missingPrice = ({ headerless, positions }: BulkCsvLayout) =>
  !headerless && positions.price < 0 && positions.unit_price < 0 ? [NO_PRICE_COLUMN] : [];

/** "Price per tablet", where the list counts strips. */
const tooSmall = ({ layout, itemHeaded = 'strip', small, hasSmall }: LineReader): string[] =>
  Object.values(small).map((at) => {
    const smallest = countedUnitName(itemHeaded).toLowerCase();
    const where = hasSmall ? ' for what comes in packs' : '';
    return `“${layout.rawHeaders[at]}” is left out${where}: the smallest unit that comes in is the ${smallest}.`;
  });

function lackedBy(layout: BulkCsvLayout, lines: readonly string[]): SaidKind[] {
  const { positions } = layout;
  // Nobody filled in an empty column, and a list without headings has columns that it doesn't reach.
  const isThere = (at: number) => at >= 0 && lines.some((line) => cellsOfLine(line, layout).cells[at]);
  const columns = {
    price: [positions.price, positions.unit_price],
    cost: [positions.cost, positions.unit_cost],
    stock: [positions.quantity, positions.unit_quantity],
  };
  return (['price', 'cost', 'stock'] as const).filter((kind) => !columns[kind].some(isThere));
}

function finished(read: BulkProductRow[], reader: Reader): BulkParseResult {
  const { layout, lines, shortened, options, leftOut, unnamed, pointed } = reader;
  const meant = options.profile === 'weighed' ? withPiecesMeant(read) : read;
  const joined = joinUnitLines(tellSizesApart(meant));
  const rows = options.keepInvalidRows ? joined : joined.filter(isBulkRowValid);
  const errors = [
    ...missingPrice(layout),
    ...tooSmall(reader),
    ...(rows.length > MOST_ROWS ? [TOO_MANY_ROWS] : []),
    ...(shortened ? [shortenedCodes(shortened)] : []),
  ];
  const kept = rows.slice(0, MOST_ROWS);
  pushSkuDuplicateNotices(kept, errors);
  return {
    rows: kept,
    errors,
    lacks: lackedBy(layout, lines),
    ...(leftOut.length && { leftOut }),
    ...(Object.keys(unnamed).length && { unnamed }),
    ...(pointed && { pointed }),
  };
}

/** Reads a list by the layout that it tells itself. */
export function parseBulkProductsCsv(text: string): BulkParseResult {
  const { rawLines, error } = linesOf(text);
  if (error) return { rows: [], errors: [error] };
  const layout = resolveLayout(rawLines);
  if (!layout) return { rows: [], errors: [NO_NAME_COLUMN] };
  if (hasCommasInAmounts(dataLines(rawLines, layout), layout)) return { rows: [], errors: [COMMAS_IN_AMOUNTS] };
  const reader = newReader(layout, dataLines(rawLines, layout));
  return finished(readListLines(reader, reader.lines), reader);
}

/** Throws what is wrong with the file. */
export const parseBulkProductsFile = (bytes: Uint8Array): BulkParseResult =>
  parseBulkProductsCsv(decodeBulkImportBytes(bytes));

/** The columns of amounts of which neither the list nor a person has said what they are. */
export const openColumns = (columns: readonly BulkCsvColumn[], settled: readonly number[] = []): BulkCsvColumn[] =>
  columns.filter(({ isOpen, index }) => isOpen && !settled.includes(index));

/**
 * What is wrong with a mapping; nothing when it can be used. `settled` are the columns that a person assigned or left out.
 */
export function bulkMappingIssues(
  fields: readonly ColumnField[],
  columns: readonly BulkCsvColumn[] = [],
  settled: readonly number[] = [],
): string[] {
  const twice = BULK_IMPORT_FIELDS.filter(({ field }) => fields.filter((mapped) => mapped === field).length > 1);
  return [
    ...(fields.includes('name') ? [] : ['Map a column to Product name.']),
    ...twice.map(({ label }) => `${label} is mapped more than once.`),
    ...openColumns(columns, settled).map(({ header }) => `Say what “${header}” holds, or leave it out.`),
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
  const reader = newReader(applyAssignments(found, fields), dataLines(rawLines.slice(0, end), found), options);
  const above = rawLines.slice(0, found.dataStartIndex - found.headingLines.length).filter((line) => /\d/.test(line));
  for (const line of above) reader.leftOut.push({ text: cellsOfLine(line, found).cells.filter(Boolean).join(' ') });
  return reader;
}

export function parseBulkProductsWithMapping(
  text: string,
  fields: readonly ColumnField[],
  options: BulkParseOptions = {},
): BulkParseResult {
  const reader = readerFor(text, fields, options);
  return 'errors' in reader ? reader : finished(readListLines(reader, reader.lines), reader);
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
    rows.push(...readListLines(reader, reader.lines.slice(done, done + BULK_PARSE_CHUNK_ROWS)));
    onProgress?.({ dataRowsDone: Math.min(done + BULK_PARSE_CHUNK_ROWS, totalDataRows), totalDataRows });
  }
  return finished(rows, reader);
}

export const estimateBulkCsvDataRows = (text: string): number =>
  Math.max(0, text.split(/\r\n|\r|\n/).filter((line) => line.trim()).length - 1);

/** Long lists are read in pieces where a web page shares its thread with the reading. */
export const shouldChunkBulkCsvParse = (dataRows: number, inBrowser = typeof document !== 'undefined'): boolean =>
  inBrowser && dataRows >= CHUNKED_FROM_ROWS;

function samplesOf(lines: readonly string[], layout: BulkCsvLayout, index: number): string[] {
  return [...new Set(lines.slice(0, SAMPLE_LINES).flatMap((line) => cellsOfLine(line, layout).cells[index] || []))];
}

/** The columns of a list with what they seem to hold, for a person to confirm. */
export function sniffBulkProductsCsv(text: string, options: { headerMode?: HeaderMode } = {}): BulkCsvSniff {
  const refused = (error: string) => ({ delimiter: ',', headerless: false, columns: [], dataRowCount: 0, error });
  const { rawLines, error } = linesOf(text);
  if (error) return refused(error);
  const layout = layoutForMapping(rawLines, options.headerMode);
  if (!layout) return refused(NO_COLUMNS);
  const { delimiter, headerless } = layout;
  if ((headerless || layout.positions.name < 0) && isPlainText(rawLines, layout)) return refused(PLAIN_TEXT);
  if (hasCommasInAmounts(dataLines(rawLines, layout), layout)) return refused(COMMAS_IN_AMOUNTS);
  const other = options.headerMode ? undefined : otherHeadings(rawLines, layout);
  if (other) return refused(twoLists(other));
  const lines = dataLines(rawLines, layout);
  const columns = layout.rawHeaders.map((header, index): BulkCsvColumn => {
    const field = fieldForColumn(layout, index);
    const match = field !== 'skip' && { match: headerless ? ('position' as const) : ('header' as const) };
    return { index, header, samples: samplesOf(lines, layout, index), field, ...match };
  });
  const similar = headerless ? columns : suggestSimilarHeaders(columns);
  const named = similar.map((column, at) => (layout.headers[at] === TOO_SMALL ? (columns[at] ?? column) : column));
  return { delimiter, headerless, dataRowCount: lines.length, columns: withDoubts(rawLines, layout, named) };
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
  const layout = applyAssignments(found, fields);
  const { positions } = layout;
  const quantities = new Map<string, number>();
  let [compared, disagree] = [0, 0];
  for (const line of dataLines(rawLines, layout).slice(0, ANALYSED_ROWS)) {
    const { cells } = cellsOfLine(line, layout);
    const name = cells[positions.name];
    if (!name) continue;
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
    const quantity = parseNumericCell(cells[positions.quantity]);
    if (quantity === null) continue;
    const value = plainNumber(quantity);
    quantities.set(value, (quantities.get(value) ?? 0) + 1);
  }
  const counted = [...quantities.values()].reduce((sum, rows) => sum + rows, 0);
  const [value = '', rows = 0] = [...quantities].reduce((most, next) => (next[1] > most[1] ? next : most), ['', 0]);
  const placeholder = counted >= 5 && rows >= counted * 0.9 && Number(value) >= 100_000;
  return {
    ...(compared >= 3 && disagree > compared * 0.3 && { packaging: { compared, disagree } }),
    ...(placeholder && { placeholderQuantity: { value, rows } }),
  };
}

/** What a list needs besides its plain columns so that a pack comes back as it was. */
const PACK_HEADERS = ['packaging', 'cost_unit', 'selling_unit', 'stock_unit', 'unit_price'] as const;

function packCells(row: BulkProductRow): string[] {
  const { packaging } = row;
  const plan = packaging && plannedPackaging(packaging);
  if (!packaging || !plan) return PACK_HEADERS.map(() => '');
  if (plan.levels.length < 2) return [packaging.text || packaging.singleContent || '', '', '', '', ''];
  // Said in words: read back, an empty cell would leave it to the unit.
  const per = (key: string | undefined, amount: string) => unitOf(plan, key) || (readMoney(amount) ? '?' : '');
  const { costUnitKey, priceUnitKey, stockUnitKey, sellOverrides } = packaging;
  const ofItem = sellOverrides && levelAmounts(row, plan.levels.at(-1) as PackagingLevel, plan).sell;
  const pack = plan.levels[0]?.name ?? '';
  return [
    // "10 PIECES" and "12x1l" alone are read as a carton.
    isPackagingWrapperUnit(pack) ? packaging.text.replace(/^(?=\d)/, `${pack}/`) : packaging.text,
    per(costUnitKey, row.cost),
    ofItem ? 'outer' : per(priceUnitKey, row.price),
    per(stockUnitKey, row.stockQty),
    ofItem ? String(ofItem) : '',
  ];
}

/** The price of the whole pack, where its items have one of their own. */
function priceCell(row: BulkProductRow): string {
  const [outer] = rowPackaging(row).levels;
  const whole = row.packaging?.sellOverrides && outer ? levelAmounts(row, outer).sell : null;
  return whole ? String(whole) : row.price;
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
    [...BULK_CSV_HEADERS, ...PACK_HEADERS, 'tax_exempt'],
    ...rows.map((row) =>
      [
        row.name,
        priceCell(row),
        row.cost,
        row.sku,
        row.barcode,
        row.stockQty,
        Number.isInteger(lowStockOf(row)) ? String(lowStockOf(row)) : row.lowStockThreshold,
        unitCell(row),
        row.openingStockLocation,
        ...packCells(row),
        row.taxExempt ? 'yes' : '',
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
