import { ungroupedFrancs } from '@/lib/money';

// The cells of a product list, undoing what spreadsheets do to them.

/** The cells of a line, and where a quote opened that never closed, inside a text that had begun. */
function scanLine(line: string, delimiter: string, literal: number): { cells: string[]; strayQuote: number } {
  const cells: string[] = [];
  let cell = '';
  let quoted = false;
  let strayQuote = -1;
  for (let at = 0; at < line.length; at += 1) {
    const sign = line[at];
    if (sign === '"' && quoted && line[at + 1] === '"') {
      cell += '"';
      at += 1;
    } else if (sign === '"' && at !== literal) {
      quoted = !quoted;
      strayQuote = quoted && cell.trim() ? at : -1;
    } else if (sign === delimiter && !quoted) {
      cells.push(cell.trim());
      cell = '';
    } else cell += sign;
  }
  return { cells: [...cells, cell.trim()], strayQuote };
}

/**
 * Quotes may open and close anywhere in a cell. One that never closes takes the rest of the line, unless it stands
 * behind a number of inches: `TV 32" LED`.
 */
export function splitDelimitedLine(line: string, delimiter: string): string[] {
  const { cells, strayQuote } = scanLine(line, delimiter, -1);
  return strayQuote < 0 ? cells : scanLine(line, delimiter, strayQuote).cells;
}

const WHOLE_CELLS = /^(?:(?:"(?:[^"]|"")*"|[^",;\t|][^,;\t|]*|)(?:[,;\t|]|$))*$/;
const OPEN_CELL = /(?:^|[,;\t|])"(?![,;\t|])(?:[^"]|"")*$/;
/** A cell that says "the same as above", as it is pasted. A file has it as `""""`. */
const DITTO = /(?<=^|\t)"(?=\t|$)/g;
const MOST_LINES_IN_CELL = 12;

/** A cell as it stands in a line. */
export const quotedCell = (cell: string) => (/["\t;|,]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell);

const SAME = '-*do\\.?-*|ditto|idem';
const HAS_SAME = new RegExp(`(?:^|([,;\t|])) *(?:""""|${SAME}) *(?:$|([,;\t|]))`, 'i');
const IS_SAME = new RegExp(`^(?:"|${SAME})$`, 'i');

function withCellsAbove(line: string, lines: readonly string[]): string {
  const [, before, after] = HAS_SAME.exec(line) ?? [];
  const delimiter = before ?? after;
  if (!delimiter) return line;
  // No title and no headings between the products.
  const upper = splitDelimitedLine(lines.findLast((above) => /\d/.test(above)) ?? '', delimiter);
  const cells = splitDelimitedLine(line, delimiter).map((cell, at) => (IS_SAME.test(cell) ? (upper[at] ?? '') : cell));
  return cells.map(quotedCell).join(delimiter);
}

/**
 * Spreadsheets write a cell of several lines in quotes, which makes one line of the list several. They are joined only
 * where the quotes add up: a stray one must not swallow the products below it.
 */
export function joinWrappedCells(lines: readonly string[]): string[] {
  const joined: string[] = [];
  for (let at = 0; at < lines.length; at += 1) {
    let line = (lines[at] ?? '').replace(DITTO, '""""');
    if (OPEN_CELL.test(line) && !WHOLE_CELLS.test(line)) {
      let whole = line;
      for (let next = at + 1; next < lines.length && next <= at + MOST_LINES_IN_CELL; next += 1) {
        whole += ` ${lines[next]}`;
        if (!WHOLE_CELLS.test(whole)) continue;
        line = whole;
        at = next;
        break;
      }
    }
    joined.push(withCellsAbove(line, joined));
  }
  return joined;
}

/** A barcode exported as `="0012"`, `=0012` or `'0012` is 0012 again. A real formula stays as it is. */
export function unwrapExcelCell(cell: string | null | undefined): string {
  const plain = (cell ?? '').replaceAll('\u00a0', ' ').trim();
  let value = /^=\s*"([\s\S]*)"\s*$/.exec(plain)?.[1] ?? plain;
  if (value.startsWith('=')) {
    const rest = value.replace(/^=\s*/, '').replace(/^["']/, '').replace(/["']$/, '');
    if (/^[\w.\- ]+$/.test(rest)) value = rest;
  }
  value = value.replace(/^'/, '');
  if (value.startsWith('"') && value.endsWith('"')) value = value.slice(1, -1);
  return value.trim();
}

/**
 * How amounts say their currency: by a sign, a code or a word. "N" and "R" count only before digits. Saved in an encoding
 * without the cedi sign, "GH₵" is "GH?".
 */
const CURRENCIES: Record<string, string> = {
  GHS: '₵|¢|gh[sc¢₵?]|cedis?',
  NGN: '₦|ngn|naira|(?:n|(?<=^\\s*)#)(?=\\s*\\d)',
  USD: 'us\\s?\\$|\\$|usd|dollars?',
  EUR: '€|eur|euros?',
  GBP: '£|gbp|pounds?(?! of)',
  KES: 'ksh?s?\\.?|kes',
  XOF: 'f?\\s?cfa|xof|xaf|(?<=\\d\\s*)f(?:rs?|rancs)?\\.?',
  ZAR: 'zar|rands?|r(?=\\s*\\d)',
  TZS: 'tsh?s?\\.?|tzs',
  UGX: 'ush?s?\\.?|ugx',
  RWF: 'frw|rwf',
  JPY: '¥|jpy|cny',
};
const currencyWords = (signs: string) => new RegExp(`(?<![a-z])(?:${signs})(?![a-z])`, 'gi');
const ANY_CURRENCY = currencyWords(Object.values(CURRENCIES).join('|'));
const BY_CODE = new Map(Object.entries(CURRENCIES).map(([code, signs]) => [code, currencyWords(signs)]));
/** Francs of both unions look alike. */
const ownWords = (currency: string) => BY_CODE.get(currency === 'XAF' ? 'XOF' : currency);

const NUMBER = /\d[\d.,]*/g;
const MOST_SHAPES = 500;

/** What stands around the digits is the same for thousands of amounts: "GH₵ 0". */
function byShape(read: (shape: string) => string): (cell: string) => string {
  const known = new Map<string, string>();
  return (cell) => {
    const shape = cell.replace(NUMBER, '0');
    const found = known.get(shape) ?? read(shape);
    if (known.size >= MOST_SHAPES) known.clear();
    known.set(shape, found);
    return found;
  };
}

/** "1,200/=" and "1,200/-" are shillings in full, and "?1,200" lost its sign to an encoding. */
const bareShape = byShape((shape) =>
  shape
    .replace(ANY_CURRENCY, '')
    .replace(/\/[=-]\s*$/, '')
    .replace(/^\s*\?(?=\s*0)/, '')
    .replace(/\s/g, ''),
);

function withoutCurrency(cell: string): string {
  if (!/[^\d.,]/.test(cell)) return cell;
  const numbers = cell.match(NUMBER) ?? [];
  let at = 0;
  return bareShape(cell).replace(/0/g, () => numbers[at++] ?? '');
}

const foreignFinders = new Map<string, (cell: string) => string>();

/** The sign or code by which an amount, or a heading over amounts, names another currency than the outlet's. */
export function foreignCurrency(cell: string, currency = 'GHS'): string {
  const own = ownWords(currency);
  const find =
    foreignFinders.get(currency) ??
    byShape((shape) => (own ? shape.replace(own, '') : shape).match(ANY_CURRENCY)?.[0] ?? '');
  foreignFinders.set(currency, find);
  return /[^\d.,\s-]/.test(cell) ? find(cell) : '';
}

/** Empty, or the dash that spreadsheets show for no amount: "GH₵ -". */
export const isNoAmount = (cell: string): boolean => /^[-–—]*$/.test(withoutCurrency(cell));

/** "1.234,56" and "1,234.56" alike: which sign comes last tells the decimals from the thousands. */
function withDecimalPoint(digits: string): string {
  const comma = digits.lastIndexOf(',');
  if (comma < 0) return digits;
  if (digits.includes('.'))
    return comma > digits.lastIndexOf('.') ? digits.replaceAll('.', '').replace(',', '.') : digits.replaceAll(',', '');
  const groups = digits.length - comma - 1 === 3 || digits.indexOf(',') < comma;
  return groups ? digits.replaceAll(',', '') : digits.replace(',', '.');
}

/** An amount as people and spreadsheets write it, or null. "(12)" is a negative one. */
export function parseNumericCell(cell: string | null | undefined, currency?: string): number | null {
  const written = withoutCurrency(unwrapExcelCell(cell));
  const negative = /^\(.*\)$/.test(written);
  const digits = written.replace(/[()']/g, '');
  if (!/^[\d.,\-+e]+$/i.test(digits)) return null;
  // Some programs write three decimals: "1250.000".
  const isGrouped = /^-?\d{1,3}\./.test(digits);
  const plain = withDecimalPoint(isGrouped ? ungroupedFrancs(digits, currency) : digits);
  if (!/^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(plain)) return null;
  const value = Number(plain);
  if (!Number.isFinite(value)) return null;
  return negative ? -Math.abs(value) : value;
}

export const plainNumber = (value: number): string => String(Number(value.toFixed(6)));

/** An amount as digits and a point. What is none, or isn't the outlet's money, stays as it was written. */
export function amountText(cell: string, currency?: string, hasThousandths = false): string {
  if (isNoAmount(cell)) return '';
  const amount = parseNumericCell(cell, hasThousandths ? undefined : currency);
  return amount === null || amount < 0 || foreignCurrency(cell, currency) ? cell : plainNumber(amount);
}

const HEADING_CURRENCY = /gh[sc¢₵?]|ngn|kes|ksh|usd|cedis?|naira|f?\s?cfa|xof|xaf/gi;

/** "Selling Price (GH₵)" is "selling_price", and "P.U." is "pu". */
export const normalizeHeader = (text: string): string =>
  text
    .replace(/^\ufeff/, '')
    .replaceAll('\u00a0', ' ')
    .trim()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(HEADING_CURRENCY, ' ')
    .replace(/\s*(?:\([^()]*\)|\[[^[\]]*\])\s*/g, ' ')
    .replaceAll('*', '')
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_+|_+$/g, '')
    .replace(/(?<![a-z0-9])([a-z])_(?=[a-z](?:_|$))/g, '$1');

const SEP = /^sep\s*=\s*(\S.*)$/i;

/** The line by which a spreadsheet names its delimiter: never a heading, never data. */
export const isSepDirective = (line: string): boolean => SEP.test(line.trim()) || /^\s*sep\s*=\t/i.test(line);

export const delimiterFromSepLine = (line: string): string | null =>
  /^\s*sep\s*=\t/i.test(line) ? '\t' : (SEP.exec(line.trim())?.[1]?.[0] ?? null);

const CHARGE =
  /^(?:(?:grand |sub[ -]?)?totals?(?: (?:stock|sales|selling|cost|retail|qty|quantity|items?|value|amount|price|ht|ttc))*|[bc]\/f|(?:brought|carried) forward|(?:amount|balance|total)(?: due)?|(?:less )?discount|remise|net [àa] payer|v\.?a\.?t\.?|t\.?v\.?a\.?|tax|(?:nhil|getfund)[a-z /-]*|(?:[a-z0-9-]+ )?lev(?:y|ies)|(?:transport|delivery|livraison|freight|carriage|shipping|handling)(?:ation)?(?: (?:cost|fee|charge)s?)?)\s*(?:\(?\d+(?:\.\d+)?\s*%\)?)?[ :]*(?<!\d)(?:(?<=:\s*)[\d.,]+)?$/i;

/** What adds a list up, and what an invoice charges besides its goods. */
export const isCharge = (cells: readonly string[]) => CHARGE.test(cells.find((cell) => /\p{L}/u.test(cell)) ?? '');
