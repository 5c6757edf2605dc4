import { isCharge, isNoAmount, normalizeHeader, parseNumericCell } from './cells';
import {
  type ColumnField,
  countsPack,
  FIELDS,
  isBeforeTax,
  isEitherCount,
  namesOf,
  readHeading,
  TOO_SMALL,
  unitInAmount,
  unitNamedBy,
} from './headings';
import { type BulkCsvLayout, cellsOfLine, dataLines, LINES_TO_JUDGE_BY } from './layout';
import { isPackagingMeasureUnit, isPackagingWrapperUnit, wrapperRank } from './packaging-text';
import { capitalised, countNounName, pluralUnit } from './unit-words';

// What the columns of a list are read into, and what is asked about them. The words of a heading are read. Whatever rests on
// the figures below it, or on a heading that can be meant in two ways, is only proposed.

/** An answer to what a column holds. */
export interface ColumnChoice {
  label: string;
  field: ColumnField;
  /** The price beside it is that of one item, then. */
  isOfPack?: true;
}

export interface BulkCsvColumn {
  index: number;
  header: string;
  samples: string[];
  /** Of an open column the one that is proposed. */
  field: ColumnField;
  /** The list doesn't say for sure what it holds: a person has to. */
  isOpen?: true;
  /** What it may be, where only a few things are likely. */
  choices?: readonly ColumnChoice[];
  /** How the field was found. */
  match?: 'header' | 'similar' | 'position' | 'numeric';
}

/** Beside the price of a whole pack the other one is that of one item, whichever is answered first. */
export function withChoice(
  fields: readonly ColumnField[],
  columns: readonly BulkCsvColumn[],
  at: number,
  { field, isOfPack }: Omit<ColumnChoice, 'label'>,
): ColumnField[] {
  const isPackPrice = (index: number) =>
    fields[index] === 'price' && columns[index]?.choices?.some((one) => one.isOfPack);
  const unitOf = (index: number) => unitNamedBy(columns[index]?.header ?? '');
  const holdsIt = (held: ColumnField, index: number) =>
    held === 'price' && wrapperRank(unitOf(index)) > wrapperRank(unitOf(at));
  // A packet is what the carton beside it holds.
  if (isOfPack && isPackagingWrapperUnit(unitOf(at)) && fields.some(holdsIt)) return fields.with(at, 'unit_price');
  const isTakenBack = field !== 'price' && isPackPrice(at);
  const others = fields.map((held, index) => {
    if (isOfPack && held === 'price') return 'unit_price';
    return isTakenBack && held === 'unit_price' && columns[index]?.field !== held ? 'price' : held;
  });
  const isOfOne = fields.some((_, index) => index !== at && isPackPrice(index));
  return others.with(at, isOfOne && !isOfPack && field === 'price' ? 'unit_price' : field);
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
  const headings = columns.map(({ header }) => normalizeHeader(header));
  const suggestions = columns.map(({ field }, at) => {
    if (field !== 'skip') return null;
    const heading = headings[at] ?? '';
    // A second "Stock" is no slip of "Stack".
    if (FIELDS.some(({ field: other, names }) => taken.has(other) && names.includes(heading))) return null;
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

/** "S/N", "Batch No", "HS Code". */
const SERIAL_OR_CODE = /^(?:sn|sno|nos|serial|line|row)$|(?:^|_)(?:no|code|id|barcode)$/;
/** What follows from cost, price and quantity. */
const WORKED_OUT = /^(?:(?:gross_)?profit|(?:profit_)?margin|marge|mark_?up|variance|ecart)$/;
/** "VAT 16%", "Tax rate", "Montant TVA". A discount lowers the cost beside it. */
const TAX = /^(?:(?:rate|taux|amount|montant|de)_)*(?:vat|tva|tax|taxe)(?:_(?:rate|amount|code|\d+))*$/;
const SUM = /(?:^|_)(?:total|amount|montant|value|valeur)(?:_|$)/;
/** A price that says that the shop asks it. */
const ASKED =
  /(?:^|_)(?:sell|selling|sales?|retail|rrp|srp|mrp|recommended|sp|pv|vente|public|detail|new|current)(?:_|$)/;
const MONEY = /price|prix|(?:^|_)rate|tarif|wholesale|retail|dealer|gros|before_tax/;

const SOLD: ColumnChoice = { label: 'What you sell at', field: 'price' };
const PAID: ColumnChoice = { label: 'What you paid', field: 'cost' };
const IN_STOCK: ColumnChoice = { label: 'What is in stock', field: 'quantity' };
const OF_PACK: ColumnChoice = { label: 'The price of a whole pack', field: 'price', isOfPack: true };
const OF_ONE: ColumnChoice = { label: 'The price of one', field: 'unit_price' };
const PACKED: ColumnChoice = { label: 'How many are in a pack', field: 'packaging' };
const SIZE: ColumnChoice = { label: 'The weight or size of one', field: 'size' };

interface List {
  layout: BulkCsvLayout;
  /** The first products. */
  products: readonly (readonly string[])[];
  /** Those before the one in question with what is proposed for them. */
  columns: readonly BulkCsvColumn[];
}

/** What is proposed for a column, and asked. */
type Doubt = Pick<BulkCsvColumn, 'field' | 'choices' | 'match'>;

const has = ({ columns }: List, ...fields: ColumnField[]) => columns.some(({ field }) => fields.includes(field));
const cellsOf = ({ products }: List, { index }: BulkCsvColumn) =>
  products.flatMap(({ [index]: cell = '' }) => (isNoAmount(cell) ? [] : [cell]));
/** "24 PKT" is one where nobody has said what else it is. */
function holdsAmounts(list: List, column: BulkCsvColumn, withUnits = false): boolean {
  const cells = cellsOf(list, column);
  const plain = (cell: string) => (withUnits ? cell.replace(/(?<=\d)\s*[a-z]+\.?$/i, '') : cell);
  const isAmount = (cell: string) => parseNumericCell(unitInAmount(cell)?.amount ?? plain(cell)) !== null;
  return cells.length > 0 && cells.filter(isAmount).length >= cells.length * 0.8;
}
const headingOf = ({ layout }: List, { index, header }: BulkCsvColumn) =>
  layout.headers[index] || normalizeHeader(header);
const isPrice = ({ field }: BulkCsvColumn) => field === 'price' || field === 'unit_price';
const saysAsked = ({ header }: BulkCsvColumn) => ASKED.test(normalizeHeader(header)) && !isBeforeTax(header);

/** Without headings only its place tells what a column holds. Amounts are rather stock than codes, or than costs above the price. */
function byPlace(list: List, column: BulkCsvColumn): Doubt | undefined {
  if (!list.layout.headerless) return undefined;
  // "10 pcs" and "1" may stand in one column.
  const isGuessed = (one: BulkCsvColumn) => one.field !== 'name' && holdsAmounts(list, one, one.field !== 'packaging');
  // Amounts that stand alone are the price, where they are read so.
  const isAlone = list.columns.filter(isGuessed).length < 2;
  if (!isGuessed(column) || (isAlone && column.field === 'price')) return undefined;
  const priceAt = list.columns.find(({ field }) => field === 'price')?.index ?? -1;
  const isCost = ({ [column.index]: cost = '', [priceAt]: price = '' }: readonly string[]) =>
    (parseNumericCell(cost) ?? 0) <= (parseNumericCell(price) ?? 0);
  const isNoCost = column.field === 'cost' && !list.products.every(isCost);
  const isStock = !has(list, 'quantity') && (isNoCost || column.field === 'sku');
  return {
    field: isStock ? 'quantity' : column.field,
    choices: [SOLD, PAID, IN_STOCK, PACKED],
  };
}

const priceOf = (unit: string): ColumnChoice => ({
  label: `The price of one ${unit}`,
  ...(isPackagingWrapperUnit(unit) ? { field: 'price', isOfPack: true } : { field: 'unit_price' }),
});
const inStock = (unit: string) => `${capitalised(pluralUnit(unit).toLowerCase())} in stock`;

/** "Carton qty", and "24" below "Packing". */
function packOrStock(list: List, column: BulkCsvColumn): Doubt | undefined {
  const { field, header } = column;
  const unit = unitNamedBy(header).toLowerCase();
  const packed = unit ? { ...PACKED, label: `How many are in one ${unit}` } : PACKED;
  if (isEitherCount(header)) {
    const stock = { label: inStock(unit), field: 'quantity' } as const;
    return { field: field === 'skip' ? 'packaging' : field, choices: [packed, stock] };
  }
  const isBare = field === 'packaging' && !countsPack(header) && readHeading(header)?.field !== 'packaging';
  if (!isBare || !cellsOf(list, column).some((cell) => /^\d+$/.test(cell) && cell !== '1')) return undefined;
  // "Pack" may stand over prices, as "Carton" does.
  return { field, choices: [packed, ...(unit ? [priceOf(unit)] : []), SIZE] };
}

/** "400g" below "Qty", and "Weight" beside the price of a box and that of a kilogram. */
function sizeOrCount(list: List, column: BulkCsvColumn): Doubt | undefined {
  const { layout, columns } = list;
  if (column.field === 'quantity' && !layout.units[column.index] && !has(list, 'size', 'uom', 'packaging')) {
    const cells = cellsOf(list, column);
    const sizes = cells.filter((cell) => /\d/.test(cell) && isPackagingMeasureUnit(cell));
    if (sizes.length && sizes.length >= cells.length / 2) return { field: 'size', choices: [SIZE, IN_STOCK] };
  }
  const unitOf = (field: ColumnField) => layout.units[columns.find((one) => one.field === field)?.index ?? -1] ?? '';
  const isSoldBoth = isPackagingWrapperUnit(unitOf('price')) && isPackagingMeasureUnit(unitOf('unit_price'));
  const isWeight =
    ['skip', 'size'].includes(column.field) && /(^|_)(weight|wt|poids)(_|$)/.test(headingOf(list, column));
  if (!isSoldBoth || !isWeight || has(list, 'packaging')) return undefined;
  return { field: 'packaging', choices: [{ label: 'What a whole pack holds', field: 'packaging' }, SIZE] };
}

/** "100ml/15L" and "2kg per acre": how much one uses, and no medicine's strength. */
const USED_ON = /\d.*(?:\/|\bper\b)\s*[\d.,]*\s*(?:l|lt?rs?|lit(?:er|re)s?|kgs?|kilos?|ha|hectares?|acres?)\b/i;

function doseToUse(list: List, column: BulkCsvColumn): Doubt | undefined {
  if (column.field !== 'size' || !/^(?:dose|dosage)$/.test(headingOf(list, column))) return undefined;
  const cells = cellsOf(list, column);
  const used = cells.filter((cell) => USED_ON.test(cell));
  return used.length && used.length >= cells.length / 2 ? { field: 'skip', choices: [SIZE] } : undefined;
}

const AMOUNT_OF_UNIT: Partial<Record<ColumnField, 'unit_price' | 'unit_cost' | 'packaging'>> = {
  selling_unit: 'unit_price',
  cost_unit: 'unit_cost',
  uom: 'unit_price',
  stock_unit: 'packaging',
};

/** "12" is no name for a unit: a "selling unit" full of amounts is the price of one, and "Qty/unit" counts what is in it. */
function amountsForUnits(list: List, column: BulkCsvColumn): Doubt | undefined {
  const target = AMOUNT_OF_UNIT[column.field];
  if (!target || !holdsAmounts(list, column)) return undefined;
  if (has(list, target) || (column.field === 'uom' && has(list, 'price')))
    return { field: 'skip', choices: [OF_ONE, PACKED, IN_STOCK] };
  return { field: target, match: 'numeric' };
}

/** "Carton" and "Piece" alone rather head prices, "Cartons" and "Pcs" stock. */
function unitAlone(list: List, column: BulkCsvColumn): Doubt | undefined {
  const word = normalizeHeader(column.header).replace(/^(?:per|par)_/, '');
  const unit = (countNounName(word) ?? (word === 'each' ? 'Piece' : undefined))?.toLowerCase();
  if (column.field !== 'skip' || !unit || !holdsAmounts(list, column, true)) return undefined;
  const isPack = isPackagingWrapperUnit(unit);
  const price = isPack ? 'price' : 'unit_price';
  const stock = isPack || !has(list, 'quantity') ? 'quantity' : 'unit_quantity';
  const likely = /s$/.test(word) ? stock : price;
  return {
    field: has(list, likely) ? 'skip' : likely,
    choices: [
      priceOf(unit),
      { label: inStock(unit), field: stock },
      ...(isPack && !has(list, 'packaging') ? [{ ...PACKED, label: `How many are in one ${unit}` }] : []),
    ],
  };
}

/** The price of an invoice, of a supplier, and one before tax may be what the shop pays. */
function soldOrPaid(list: List, column: BulkCsvColumn): Doubt | undefined {
  if (!isPrice(column) || list.layout.headerless || saysAsked(column)) return undefined;
  const hasCost = has(list, 'cost', 'unit_cost');
  const isInvoiced = !hasCost && has(list, 'quantity') && list.columns.some((one) => SUM.test(headingOf(list, one)));
  const isBesideAsked = list.columns.some((one) => isPrice(one) && saysAsked(one));
  const isOpen = isInvoiced || isBeforeTax(column.header) || (isBesideAsked && column.field === 'price');
  if (!isOpen) return undefined;
  return {
    field: isBesideAsked && hasCost ? 'skip' : hasCost || (isBesideAsked && !isInvoiced) ? column.field : 'cost',
    choices: [{ ...SOLD, field: column.field }, PAID],
  };
}

/**
 * Amounts that nothing is read into, unless their heading says that they tell nothing new. Of "Refill price" and "Stock count"
 * one word is understood.
 */
function unexplained(list: List, column: BulkCsvColumn): Doubt | undefined {
  const heading = headingOf(list, column);
  // "#" and "N°" number the products where they stand first. Elsewhere "N", "₦" and "GH₵" head prices.
  const isSerial = column.index === 0 && /^n?$/.test(heading);
  const saysNothing =
    isSerial || heading === TOO_SMALL || [SERIAL_OR_CODE, WORKED_OUT, TAX].some((words) => words.test(heading));
  // Products are numbered below "Item", too.
  const isNumbered = namesOf('name').includes(heading);
  const isSum = SUM.test(heading) && has(list, 'quantity') && has(list, 'price', 'unit_price', 'cost', 'unit_cost');
  if (column.field !== 'skip' || saysNothing || isNumbered || isSum || !holdsAmounts(list, column, true))
    return undefined;
  const isNamed = (field: 'price' | 'cost' | 'quantity') =>
    namesOf(field).some((name) => heading.startsWith(`${name}_`) || heading.endsWith(`_${name}`));
  // "Stock price" is what the stock was bought at, or is sold at.
  const isStockPrice = isNamed('quantity') && /(?:^|_)(?:price|cost|prix)(?:_|$)/.test(heading);
  const isStock = isNamed('quantity') && !isStockPrice;
  const isMoney = !isStock && (isNamed('price') || isNamed('cost') || MONEY.test(heading));
  const [hasPrice, hasCost] = [has(list, 'price', 'unit_price'), has(list, 'cost', 'unit_cost')];
  // "Carton" beside it may turn out to be no price.
  const isSure = (field: ColumnField) => list.columns.some((one) => one.field === field && !one.isOpen);
  // Beside "Retail price" that of one is also what traders pay for it.
  const isForTraders = !saysAsked(column) && list.columns.some((one) => one.field === 'price' && saysAsked(one));
  const choices: ColumnChoice[] = [
    ...(isMoney && !hasPrice ? [SOLD] : []),
    ...(isMoney && hasPrice && !(isSure('price') && isSure('unit_price')) ? [OF_PACK] : []),
    ...(isMoney && has(list, 'price') && !has(list, 'unit_price') && !isForTraders ? [OF_ONE] : []),
    ...(isMoney && !hasCost ? [PAID] : []),
    ...(isStock && !has(list, 'quantity', 'unit_quantity') ? [IN_STOCK] : []),
  ];
  const guess =
    SUM.test(heading) || isStockPrice
      ? undefined
      : choices.find(({ field, isOfPack }) => !isOfPack && isNamed(field as 'price'));
  // "Price" over "Carton" and "Piece" seems to stand over the stock beside them too.
  const isOnlyCost = choices.length === 1 && choices[0] === PAID;
  return { field: guess?.field ?? 'skip', ...(choices.length && !isOnlyCost && { choices }) };
}

/** In this order: the first that has something to ask about a column does. */
const DOUBTS = [byPlace, packOrStock, sizeOrCount, doseToUse, amountsForUnits, unitAlone, soldOrPaid, unexplained];

/** The columns with what is proposed for those of which the list leaves open what they hold. */
export function withDoubts(
  lines: readonly string[],
  layout: BulkCsvLayout,
  columns: readonly BulkCsvColumn[],
): BulkCsvColumn[] {
  const products = dataLines(lines.slice(0, layout.dataStartIndex + LINES_TO_JUDGE_BY), layout)
    .map((line) => cellsOfLine(line, layout).cells)
    // Headings that are repeated between the products say nothing of what stands below them.
    .filter((cells) => !isCharge(cells) && cells.some((cell) => /\d/.test(cell)));
  // Without headings a list has columns that it doesn't reach.
  const isThere = ({ index }: BulkCsvColumn) => !layout.headerless || products.some((cells) => cells[index]);
  const read = columns.map((column) => (isThere(column) ? column : { ...column, field: 'skip' as const }));
  for (const [at, column] of read.entries()) {
    const list = { layout, products, columns: read };
    const doubt = DOUBTS.map((asks) => asks(list, column)).find((found) => found !== undefined);
    if (doubt) read[at] = { ...column, ...doubt, isOpen: true };
  }
  return read;
}
