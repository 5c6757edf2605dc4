/*
 * Turns the text of a CSV file into headers, records, samples and a suggested mapping, or into an
 * error with empty tables. `sniffCsv` lets `findHeader` choose the header line and delimiter from
 * the first lines, then has `tokenize` read the whole text with that delimiter. The two meet only
 * by line number, so both must count "\r\n", "\r" and "\n" as one break each. The caller supplies
 * the known column names through its scoring and mapping functions.
 */
import { WEB_PAGE_MESSAGE } from './decode-text';

// Reads what a spreadsheet saved, whatever its delimiter and whatever stands above the header.

export interface CsvRecord {
  /** The line of the file on which the record starts, counted from 1. */
  line: number;
  /**
   * Quotes are already resolved, but the text is otherwise raw: pass it through `cleanCell` before
   * use.
   */
  cells: string[];
}

export interface CsvSniffResult<Target> {
  headers: string[];
  /**
   * Counted from 1 like `CsvRecord.line`; 0 when the file was refused.
   */
  headerRow: number;
  delimiter: string;
  rowCount: number;
  /**
   * One list for each header, in the same order, with up to three different values.
   */
  samples: string[][];
  suggestedMapping: Target[];
  records: CsvRecord[];
  error?: string;
}

interface SniffOptions<Target> {
  subject: string;
  /**
   * Must give 0 when no cell is a known name, since any positive score beats the choice by width.
   */
  aliasScore(cells: readonly string[]): number;
  suggestMapping(headers: readonly string[]): Target[];
}

const DELIMITERS: Readonly<Record<string, string>> = { ',': 'Comma', ';': 'Semicolon', '\t': 'Tab', '|': 'Pipe' };
const NULL_MARKERS = ['-', '--', '---', 'n/a', 'na', 'nil', 'nill', 'none', 'null', '0', '.'];
const HEADER_LINES = 12;
const SAMPLES = 3;
const EMPTY = 'Empty CSV file';

/**
 * A "sep=" line can name a delimiter outside the table, which is then shown in quotes.
 */
export const delimiterLabel = (delimiter: string): string => DELIMITERS[delimiter] ?? `"${delimiter}"`;
export const isTextNullMarker = (text: string): boolean => NULL_MARKERS.includes(text.trim().toLowerCase());
/**
 * The whole text must be a marker: "N/A" and "0" become empty, "0.5" stays.
 */
export const blankPlaceholder = (text: string): string => (isTextNullMarker(text) ? '' : text);

export function sniffCsv<Target>(raw: string, options: SniffOptions<Target>): CsvSniffResult<Target> {
  const refuse = (error: string) => {
    return {
      headers: [],
      headerRow: 0,
      delimiter: ',',
      rowCount: 0,
      samples: [],
      suggestedMapping: [],
      records: [],
      error,
    };
  };
  const text = raw.replace(/^\uFEFF+/, '');
  if (/^\s*<(!doctype|html|\?xml)/i.test(text)) return refuse(WEB_PAGE_MESSAGE);
  if (/^\s*[{[]/.test(text)) return refuse(`This looks like JSON, not a ${options.subject} CSV. Use the CSV template.`);
  const found = findHeader(text, options.aliasScore);
  if (!found) return refuse(EMPTY);

  const { delimiter, headerRow } = found;
  const { records: all, unclosedQuoteLine: open } = tokenize(text, delimiter);
  if (open) return refuse(`Row ${open} opens a quote (") that is never closed. Fix that cell and try again.`);
  // No record starts on the chosen line if that line lies inside a quoted cell opened further up.
  const header = all.find(({ line }) => line === headerRow);
  if (!header) return refuse('Could not find a header row.');

  // A blank heading gets a name by position, so the third becomes "Column 3" and later columns
  // don't shift.
  const headers = header.cells.map((cell, column) => cleanCell(cell) || `Column ${column + 1}`);
  // Drops what stands above the header and rows in which each cell is blank after cleaning.
  const records = all.filter(({ line, cells }) => line > headerRow && cells.some(cleanCell));
  const samples = headers.map((_, column) => samplesOf(records, column));
  const suggestedMapping = options.suggestMapping(headers);
  return { headers, headerRow, delimiter, rowCount: records.length, samples, suggestedMapping, records };
}

/**
 * Tries each delimiter on each of the first lines. The best score wins; without any, the line with
 * the most filled cells does, so a title in one cell loses to a header of four. Equal splits keep
 * their order, which favours the earlier line.
 */
function findHeader(text: string, aliasScore: (cells: readonly string[]) => number) {
  const splits: { headerRow: number; delimiter: string; width: number; score: number }[] = [];
  let delimiters = Object.keys(DELIMITERS);
  for (const [place, line] of text.split(/\r\n|\r|\n/, HEADER_LINES).entries()) {
    // A line such as "sep=;" settles the delimiter for the lines after it and can't be the header
    // itself.
    const named = /^\s*"?sep *= *(.)/i.exec(line)?.[1];
    if (named) delimiters = [named];
    if (named || !line.trim()) continue;
    for (const delimiter of delimiters) {
      const cells = splitLine(line, delimiter);
      const score = aliasScore(cells);
      const width = cells.filter((cell) => cell.trim()).length;
      // The 0.2 lets a comma split with two known names (2.2) beat an equal one by semicolon (2).
      // A score of 0 stays 0, so the bonus alone can't win.
      splits.push({ headerRow: place + 1, delimiter, width, score: score && score + (delimiter === ',' ? 0.2 : 0) });
    }
  }
  const most = (by: 'score' | 'width') => splits.filter((split) => split[by] > 0).sort((a, b) => b[by] - a[by])[0];
  return most('score') ?? most('width');
}

function samplesOf(records: readonly CsvRecord[], column: number): string[] {
  const values = new Set<string>();
  for (const { cells } of records) {
    const value = cleanCell(cells[column]);
    if (value && values.add(value).size === SAMPLES) break;
  }
  return [...values];
}

export function tokenize(text: string, delimiter: string): { records: CsvRecord[]; unclosedQuoteLine?: number } {
  const records: CsvRecord[] = [];
  const plain = text.replace(/\r\n?/g, '\n');
  let record: CsvRecord = { line: 1, cells: [] };
  let cell = '';
  let line = 1;
  // Both flag and position: 0 outside quotes, otherwise the line on which the open quote began.
  let quoteLine = 0;
  for (let at = 0; at < plain.length; at += 1) {
    const char = plain.charAt(at);
    if (char === '\n') line += 1;
    if (quoteLine) {
      if (char !== '"') cell += char;
      else if (plain[at + 1] === '"') cell += plain.charAt(++at);
      else quoteLine = 0;
    } else if (char === '"' && !cell.trim()) {
      // Only at the start of a cell: further on it is an inch mark.
      quoteLine = line;
      // Drops the blanks between the delimiter and the opening quote.
      cell = '';
    } else if (char === delimiter || char === '\n') {
      record.cells.push(cell);
      cell = '';
      if (char !== '\n') continue;
      records.push(record);
      record = { line, cells: [] };
    } else cell += char;
  }
  if (quoteLine) return { records, unclosedQuoteLine: quoteLine };
  // Saves a last row without a line break. After a final break both are empty, so no extra record
  // appears.
  if (cell || record.cells.length > 0) records.push({ ...record, cells: [...record.cells, cell] });
  return { records };
}

/**
 * For a single line while the delimiter is still being sought. Here a quote switches the state
 * anywhere in a cell, and one left open isn't reported.
 */
export function splitLine(line: string, delimiter: string): string[] {
  const cells: string[] = [];
  let cell = '';
  let isQuoted = false;
  for (let at = 0; at < line.length; at += 1) {
    const char = line.charAt(at);
    if (char === '"' && isQuoted && line[at + 1] === '"') cell += line.charAt(++at);
    else if (char === '"') isQuoted = !isQuoted;
    else if (char !== delimiter || isQuoted) cell += char;
    else {
      cells.push(cell);
      cell = '';
    }
  }
  return [...cells, cell];
}

/** Without the tricks by which a spreadsheet keeps a number as text. */
export function cleanCell(cell: string | null | undefined): string {
  const text = (cell ?? '').replaceAll('\u00A0', ' ').trim();
  // ="0012" becomes 0012. An empty ="" gives an empty text, hence the comparison with undefined.
  const forced = /^= *"(.*)"$/s.exec(text)?.[1];
  if (forced !== undefined) return forced.trim();
  // Takes "=" only from before digits, as in "=+254 700", and one leading apostrophe, as in
  // "'0712". A formula such as "=A1+B1" keeps its sign.
  return text
    .replace(/^= *(?=[+\d][\d -]*$)/, '')
    .replace(/^'/, '')
    .trim();
}

/** Without accents: "Téléphone" is "telephone". */
export const normalizeHeader = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/([a-z0-9])([A-Z])/g, '$1_$2')
    .toLowerCase()
    .replace(/\([^)]*\)/g, ' ')
    .replaceAll('*', '')
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '');

/**
 * The names in `aliases` must already have the form `normalizeHeader` gives, such as "unit_price".
 * Each target counts once, however many of its names occur; with a weight of 3 for one target and
 * none for another, both together score 4.
 */
export function scoreHeadersByAliases(
  cells: readonly string[],
  aliases: Readonly<Record<string, readonly string[]>>,
  weights: Readonly<Record<string, number>> = {},
): number {
  const words = cells.map(normalizeHeader);
  const matched = Object.entries(aliases).filter(([, names]) => names.some((name) => words.includes(name)));
  return matched.reduce((score, [target]) => score + (weights[target] ?? 1), 0);
}

/**
 * Compares without regard to case and spacing, drops blanks and keeps the first spelling: "Red",
 * "red " and " " leave "Red".
 */
export function uniqueParts(parts: readonly string[]): string[] {
  const keys = parts.map((part) => part.toLowerCase().replace(/\s+/g, ' ').trim());
  return parts.filter((_, at) => keys[at] && keys.indexOf(keys[at]) === at).map((part) => part.trim());
}
