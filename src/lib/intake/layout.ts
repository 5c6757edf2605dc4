import {
  delimiterFromSepLine,
  isNoAmount,
  isSepDirective,
  normalizeHeader,
  parseNumericCell,
  splitDelimitedLine,
  unwrapExcelCell,
} from './cells';

// What the columns of a product list hold.

/** In the order in which they are offered; `names` are headings as `normalizeHeader` writes them, the best first. */
const FIELDS = [
  {
    field: 'name',
    label: 'Product name',
    names: [
      'name',
      'product_name',
      'product',
      'item_name',
      'item',
      'product_description',
      'item_description',
      'description',
      'products',
      'items',
      'particulars',
      'description_of_goods',
      'goods',
      'title',
    ],
  },
  {
    field: 'price',
    label: 'Selling price',
    names: [
      'price',
      'selling_price',
      'sell_price',
      'sales_price',
      'sale_price',
      'retail_price',
      'retail',
      'selling',
      'new_price',
      'list_price',
      'rate',
      'sp',
    ],
  },
  {
    field: 'cost',
    label: 'Cost',
    names: [
      'cost',
      'cost_price',
      'buying_price',
      'buying_cost',
      'purchase_price',
      'supplier_price',
      'wholesale_cost',
      'landed_cost',
      'cp',
    ],
  },
  {
    field: 'sku',
    label: 'SKU',
    names: [
      'sku',
      'item_code',
      'product_code',
      'stock_code',
      'code',
      'item_no',
      'item_number',
      'part_no',
      'reference',
      'ref',
    ],
  },
  {
    field: 'barcode',
    label: 'Barcode',
    names: ['barcode', 'bar_code', 'ean', 'ean13', 'upc', 'gtin', 'barcode_number'],
  },
  {
    field: 'quantity',
    label: 'Opening stock',
    names: [
      'quantity',
      'qty',
      'opening_stock',
      'stock_quantity',
      'stock_qty',
      'opening_qty',
      'qty_on_hand',
      'qty_in_stock',
      'stock_on_hand',
      'closing_stock',
      'on_hand',
      'in_stock',
      'stock',
      'balance',
    ],
  },
  {
    field: 'low_stock_threshold',
    label: 'Low-stock alert',
    names: [
      'low_stock_threshold',
      'low_stock',
      'low_stock_alert',
      'reorder_level',
      'reorder_point',
      'min_stock',
      'minimum_stock',
    ],
  },
  { field: 'uom', label: 'Unit', names: ['uom', 'unit', 'unit_of_measure', 'units', 'measure'] },
  {
    field: 'opening_location',
    label: 'Stock location',
    names: ['opening_location', 'opening_stock_location', 'stock_location', 'location', 'warehouse'],
  },
  {
    field: 'packaging',
    label: 'Packaging',
    names: [
      'packaging',
      'packaging_stack',
      'contents',
      'content',
      'stack',
      'pack_size',
      'packing',
      'pack',
      'carton_size',
      'case_size',
      'pcs_per_carton',
      'pcs_per_ctn',
      'pcs_ctn',
      'pieces_per_carton',
      'qty_per_carton',
      'qty_per_ctn',
      'units_per_carton',
    ],
  },
  {
    field: 'unit_price',
    label: 'Price of one unit',
    names: [
      'unit_price',
      'price_per_unit',
      'price_each',
      'each_price',
      'piece_price',
      'price_per_piece',
      'single_price',
    ],
  },
  {
    field: 'unit_cost',
    label: 'Cost of one unit',
    names: ['unit_cost', 'cost_per_unit', 'cost_each', 'piece_cost', 'cost_per_piece'],
  },
  { field: 'cost_unit', label: 'Cost is per', names: ['cost_unit', 'cost_basis', 'cost_is_per', 'cost_per'] },
  {
    field: 'selling_unit',
    label: 'Price is per',
    names: ['selling_unit', 'price_unit', 'price_basis', 'price_is_per', 'price_per', 'sold_by'],
  },
  {
    field: 'stock_unit',
    label: 'Quantity is in',
    names: ['stock_unit', 'quantity_unit', 'quantity_is_in', 'qty_unit'],
  },
] as const;

export type ImportField = (typeof FIELDS)[number]['field'];
/** What a column of a list is read into. */
export type ColumnField = ImportField | 'skip';

export const BULK_IMPORT_FIELDS: readonly { field: ImportField; label: string }[] = FIELDS.map(({ field, label }) => ({
  field,
  label,
}));

/** The first nine columns of a list as the application writes it, and of one without headings. */
export const BULK_CSV_HEADERS = [
  'name',
  'selling_price',
  'cost',
  'sku',
  'barcode',
  'quantity',
  'low_stock_threshold',
  'uom',
  'opening_location',
] as const;

const namesOf = (wanted: ImportField): readonly string[] => FIELDS.find(({ field }) => field === wanted)?.names ?? [];

const ALL = FIELDS.map(({ field }) => field);
/** Found by their headings before a layout is built; the others follow from the headings alone. */
const PLAIN = ALL.slice(0, 9);
/** In a layout these answer to fewer names than in a suggestion. */
const STRICT: Partial<Record<ImportField, readonly string[]>> = {
  packaging: ['packaging', 'packaging_stack', 'contents', 'content', 'stack'],
  cost_unit: ['cost_unit', 'cost_basis'],
  selling_unit: ['selling_unit', 'price_unit', 'price_basis'],
  stock_unit: ['stock_unit', 'quantity_unit'],
};

const DELIMITERS = [',', '\t', ';', '|'];
/** A heading stands among the first lines, below a title or an address. */
const HEADING_LINES = 12;

export interface BulkCsvLayout {
  delimiter: string;
  headerless: boolean;
  /** The first line that may hold data. */
  dataStartIndex: number;
  /** As printed lists repeat them on each page. */
  headingLines: string[];
  headers: string[];
  /** As people see the columns. */
  rawHeaders: string[];
  /** Which column feeds a field; -1 where none does. */
  positions: Record<ImportField, number>;
}

export type HeaderMode = 'present' | 'absent';

/** The column with the best of the names; of two with one name the leftmost. */
export function headerIndex(headers: readonly string[], names: readonly string[]): number {
  const best = names.find((name) => headers.includes(name));
  return best === undefined ? -1 : headers.indexOf(best);
}

const isData = (line: string) => Boolean(line.trim()) && !isSepDirective(line);

/** The lines that hold products, from the layout's first on. */
export const dataLines = (lines: readonly string[], { dataStartIndex }: BulkCsvLayout): string[] =>
  lines.slice(dataStartIndex).filter(isData);

export function recognizedScore(headers: readonly string[]): { score: number; hasName: boolean; hasPrice: boolean } {
  const has = (field: ImportField) => headerIndex(headers, namesOf(field)) >= 0;
  const others = PLAIN.slice(2).filter(has).length;
  const [hasName, hasPrice] = [has('name'), has('price')];
  return { score: (hasName ? 10 : 0) + (hasPrice ? 10 : 0) + others, hasName, hasPrice };
}

/** A name and an amount side by side are a product, not headings. */
export function looksLikeHeaderlessData(cells: readonly string[]): boolean {
  const name = unwrapExcelCell(cells[0]);
  const amount = parseNumericCell(cells[1]);
  return (
    cells.length >= 2 && name.length >= 2 && !namesOf('name').includes(normalizeHeader(name)) && (amount ?? -1) >= 0
  );
}

const PACK_WORDS = ['carton', 'ctn', 'case', 'box', 'pack', 'bale', 'outer', 'bulk'];
const ONE_WORDS = ['unit', 'each', 'single', 'piece', 'pc', 'pcs', 'pce', 'bottle', 'btl'];

interface PerUnit {
  field: 'price' | 'cost';
  of: 'pack' | 'one';
}

/** "ctn_price" is the price of a pack, "selling_price_per_piece" that of one unit. */
function perUnit(header: string): PerUnit | null {
  const words = header.split('_').filter((word) => word !== 'per');
  const of = [...PACK_WORDS, ...ONE_WORDS].find((word) => words.includes(word));
  const amount = words.filter((word) => word !== of).join('_');
  const field = (['price', 'cost'] as const).find((each) => namesOf(each).includes(amount));
  return of && field ? { field, of: PACK_WORDS.includes(of) ? 'pack' : 'one' } : null;
}

const isNamed = (header: string) =>
  FIELDS.some(({ field, names }) => !field.startsWith('unit_') && (names as readonly string[]).includes(header));

/** Beside a price for the carton, a plain price is that of one unit. */
function withPricesPerUnit(headers: readonly string[]): string[] {
  const next = [...headers];
  for (const field of ['price', 'cost'] as const) {
    const at = (of: PerUnit['of']) =>
      headers.findIndex((header) => {
        const found = isNamed(header) ? null : perUnit(header);
        return found?.field === field && found.of === of;
      });
    const [pack, one, plain] = [at('pack'), at('one'), headerIndex(headers, namesOf(field))];
    if (one >= 0) next[one] = `unit_${field}`;
    if (pack < 0 || (plain >= 0 && one >= 0)) continue;
    next[pack] = field;
    if (plain >= 0) next[plain] = `unit_${field}`;
  }
  return next;
}

interface Headings {
  /** As people see the columns. */
  shown: string[];
  headers: string[];
  /** How many lines they take from the heading line on. */
  lines: number;
}

/** A cell merged over several columns comes with its text in the first of them. */
const spread = (cells: readonly string[]) => {
  let last = '';
  return cells.map((cell) => {
    last = cell || last;
    return last;
  });
};

/**
 * The headings of a line, with what a line above or below it adds: "Price" over "Carton" and "Piece". Only prices and
 * costs are told by two lines; any other text there is a title.
 */
function headingsOf(lines: readonly string[], index: number, delimiter: string): Headings {
  const cellsAt = (at: number) => splitDelimitedLine(lines[at] ?? '', delimiter);
  const own = cellsAt(index);
  const plain = own.map(normalizeHeader);
  const below = cellsAt(index + 1);
  const isUnitWord = (cell: string) => [...PACK_WORDS, ...ONE_WORDS, ''].includes(normalizeHeader(cell));
  const isProduct = Boolean(below[headerIndex(plain, namesOf('name'))]);
  const hasLineBelow = !isProduct && below.some((cell) => normalizeHeader(cell)) && below.every(isUnitWord);
  const above = index > 0 ? cellsAt(index - 1) : [];
  const [upper, lower] = hasLineBelow ? [spread(own), below] : [above.length > 1 ? spread(above) : [], own];
  const first = index + (hasLineBelow ? 2 : 1);
  const products = lines.slice(first, first + 5).map((line) => splitDelimitedLine(line, delimiter));
  // A heading spreads over all that follows it, also over "Pack" with its sizes.
  const holdsAmounts = (at: number) =>
    products.every((cells) => isNoAmount(cells[at] ?? '') || parseNumericCell(cells[at]) !== null);
  const told = own.map((cell, at) => {
    const isTold = Boolean(upper[at] && lower[at]);
    // "Price (ctn)" says in brackets what the price is for.
    const both = isTold ? `${upper[at]} ${lower[at]}` : cell;
    const said = isTold || cell.includes('(') ? perUnit(normalizeHeader(both.replace(/[()]/g, ' '))) : null;
    const amount = said && holdsAmounts(at) ? said : null;
    if (!amount) return { shown: cell, header: plain[at] ?? '' };
    return { shown: both, header: `${amount.of === 'one' ? 'unit' : 'carton'}_${amount.field}` };
  });
  return {
    shown: told.map(({ shown }) => shown),
    headers: withPricesPerUnit(told.map(({ header }) => header)),
    lines: hasLineBelow ? 2 : 1,
  };
}

const NOWHERE = Object.fromEntries(ALL.map((field) => [field, -1])) as Record<ImportField, number>;

export function layoutFromHeaderRow(
  lines: readonly string[],
  lineIndex: number,
  delimiter: string,
  plain: Partial<Record<ImportField, number>>,
  headerless: boolean,
): BulkCsvLayout {
  const found = headingsOf(lines, lineIndex, delimiter);
  const count = headerless ? Math.max(found.headers.length, BULK_CSV_HEADERS.length) : found.headers.length;
  const headers = Array.from({ length: count }, (_, index) => found.headers[index] ?? '');
  const positions = { ...NOWHERE, ...plain };
  for (const field of ALL.slice(9)) positions[field] = headerIndex(headers, STRICT[field] ?? namesOf(field));
  if (positions.unit_price === positions.price) positions.unit_price = -1;
  if (positions.unit_cost === positions.cost) positions.unit_cost = -1;
  const dataStartIndex = headerless ? lineIndex : lineIndex + found.lines;
  return {
    delimiter,
    headerless,
    dataStartIndex,
    headingLines: lines.slice(lineIndex, dataStartIndex),
    headers,
    rawHeaders: headers.map((_, index) => (headerless ? '' : found.shown[index]) || `Column ${index + 1}`),
    positions,
  };
}

const byPlace = Object.fromEntries(PLAIN.map((field, index) => [field, index]));
const byHeading = (headers: readonly string[]) =>
  Object.fromEntries(PLAIN.map((field) => [field, headerIndex(headers, namesOf(field))]));

interface Heading {
  index: number;
  delimiter: string;
  headers: string[];
  rank: number;
}

function bestHeading(lines: readonly string[]): Heading | null {
  let best: Heading | null = null;
  for (const [index, line] of lines.slice(0, HEADING_LINES).entries()) {
    if (!isData(line)) continue;
    for (const delimiter of DELIMITERS) {
      const { headers } = headingsOf(lines, index, delimiter);
      const { score, hasName } = recognizedScore(headers);
      const rank = score + (delimiter === ',' ? 0.2 : 0);
      if (hasName && rank > (best?.rank ?? 0)) best = { index, delimiter, headers, rank };
    }
  }
  return best;
}

function headerlessLayout(lines: readonly string[]): BulkCsvLayout | null {
  const directive = lines.find(isSepDirective);
  const fixed = directive === undefined ? null : delimiterFromSepLine(directive);
  const fitting = (line: string) =>
    (fixed ? [fixed] : DELIMITERS).find((delimiter) => looksLikeHeaderlessData(splitDelimitedLine(line, delimiter)));
  const first = lines.findIndex((line) => isData(line) && fitting(line) !== undefined);
  return first < 0 ? null : layoutFromHeaderRow(lines, first, fitting(lines[first] ?? '') ?? ',', byPlace, true);
}

/** The layout that the list itself tells, or null. */
export function resolveLayout(lines: readonly string[]): BulkCsvLayout | null {
  const heading = bestHeading(lines);
  if (!heading) return headerlessLayout(lines);
  return layoutFromHeaderRow(lines, heading.index, heading.delimiter, byHeading(heading.headers), false);
}

function widestLine(lines: readonly string[]): { index: number; delimiter: string } | null {
  let widest: { index: number; delimiter: string; cells: number } | null = null;
  for (const [index, line] of lines.slice(0, HEADING_LINES).entries()) {
    if (!isData(line)) continue;
    for (const delimiter of DELIMITERS) {
      const cells = splitDelimitedLine(line, delimiter).filter(Boolean).length;
      if (cells > (widest?.cells ?? 0)) widest = { index, delimiter, cells };
    }
  }
  return widest;
}

/** Takes the widest line for the headings, and leaves it to the person to say what they mean. */
export function fallbackHeaderLayout(lines: readonly string[]): BulkCsvLayout | null {
  const widest = widestLine(lines);
  return widest && layoutFromHeaderRow(lines, widest.index, widest.delimiter, {}, false);
}

/** The layout for a list whose columns a person maps. With a header mode they said whether it has headings. */
export function layoutForMapping(lines: readonly string[], headerMode?: HeaderMode): BulkCsvLayout | null {
  const found = resolveLayout(lines);
  if (!headerMode) return found ?? fallbackHeaderLayout(lines);
  if (headerMode === 'present') return found && !found.headerless ? found : fallbackHeaderLayout(lines);
  if (found?.headerless) return found;
  const widest = widestLine(lines);
  // What was taken for headings is a product too.
  const first = found ? { index: found.dataStartIndex - 1, delimiter: found.delimiter } : widest;
  return headerlessLayout(lines) ?? (first && layoutFromHeaderRow(lines, first.index, first.delimiter, byPlace, true));
}

/** What a column feeds. One that names both the unit and the selling unit is the latter only beside a packaging column. */
export function fieldForColumn({ positions }: BulkCsvLayout, index: number): ColumnField {
  const order: ImportField[] = [
    ...PLAIN.slice(0, 7),
    ...(positions.packaging >= 0 ? (['selling_unit'] as const) : []),
    ...PLAIN.slice(7),
    ...ALL.slice(9),
  ];
  return order.find((field) => positions[field] === index) ?? 'skip';
}

export const applyAssignments = (layout: BulkCsvLayout, fields: readonly ColumnField[]): BulkCsvLayout => ({
  ...layout,
  positions: Object.fromEntries(ALL.map((field) => [field, fields.indexOf(field)])) as Record<ImportField, number>,
});

export interface BulkCsvColumn {
  index: number;
  header: string;
  samples: string[];
  field: ColumnField;
  /** How the field was found. */
  match?: 'header' | 'similar' | 'position' | 'numeric';
}

/** One letter replaced, added or left out, in words long enough for that to be a slip. */
function isSlipOf(a: string, b: string): boolean {
  if (a === b || Math.min(a.length, b.length) < 5 || Math.abs(a.length - b.length) > 1) return false;
  let same = 0;
  while (a[same] === b[same] && same < a.length) same += 1;
  const after = (text: string, skipped: number) => text.slice(same + skipped);
  if (a.length === b.length) return after(a, 1) === after(b, 1);
  return a.length > b.length ? after(a, 1) === after(b, 0) : after(a, 0) === after(b, 1);
}

/** Gives skipped columns the free field that their heading nearly names. Two that resemble one field stay skipped. */
export function suggestSimilarHeaders(columns: readonly BulkCsvColumn[]): BulkCsvColumn[] {
  const taken = new Set(columns.map(({ field }) => field));
  const suggestions = columns.map(({ field, header }) => {
    if (field !== 'skip') return null;
    const heading = normalizeHeader(header);
    const fitting = FIELDS.filter(
      (candidate) =>
        !taken.has(candidate.field) && candidate.names.some((name) => name === heading || isSlipOf(name, heading)),
    );
    const [only] = fitting;
    if (!only || fitting.length > 1) return null;
    return { field: only.field, match: only.names.some((name) => name === heading) ? 'header' : 'similar' } as const;
  });
  return columns.map((column, index) => {
    const suggestion = suggestions[index];
    const alone = suggestions.filter((other) => other?.field === suggestion?.field).length === 1;
    return suggestion && alone ? { ...column, ...suggestion } : column;
  });
}

const AMOUNT_SAMPLE = 200;
const AMOUNT_OF_UNIT: Partial<Record<ColumnField, 'unit_price' | 'unit_cost'>> = {
  selling_unit: 'unit_price',
  cost_unit: 'unit_cost',
  uom: 'unit_price',
};

/** A "selling unit" column full of amounts is the price of one unit. So is one for the unit, where no other has prices. */
export function readNumericUnitColumns(
  lines: readonly string[],
  layout: BulkCsvLayout,
  columns: readonly BulkCsvColumn[],
): BulkCsvColumn[] {
  const read = [...columns];
  for (const [at, column] of columns.entries()) {
    const target = AMOUNT_OF_UNIT[column.field];
    if (!target || read.some(({ field }) => field === target)) continue;
    const cells: string[] = [];
    for (const line of lines.slice(layout.dataStartIndex)) {
      if (cells.length === AMOUNT_SAMPLE) break;
      const cell = isData(line) && unwrapExcelCell(splitDelimitedLine(line, layout.delimiter)[column.index]);
      if (cell) cells.push(cell);
    }
    const amounts = cells.filter((cell) => parseNumericCell(cell) !== null).length;
    if (cells.length < 2 || amounts < cells.length * 0.8) continue;
    const isPriced = column.field === 'uom' && read.some(({ field }) => field === 'price');
    // "12" is no name for a unit, whatever else the column holds.
    read[at] = isPriced
      ? { index: column.index, header: column.header, samples: column.samples, field: 'skip' }
      : { ...column, field: target, match: 'numeric' };
  }
  return read;
}
