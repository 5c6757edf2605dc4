/** Text in `quoted` stands in quotes even when nothing in it needs them. */
export type CsvCell = string | number | null | undefined | { quoted: string | null | undefined };

/** An amount or a phone number. Nothing made only of these signs can call anything in a spreadsheet. */
const NUMBER_OR_PHONE = /^(-?\d+(\.\d+)?|\+\d[\d ()-]*)$/;

function csvCell(cell: CsvCell): string {
  const isQuoted = typeof cell === 'object' && cell !== null;
  const text = String((isQuoted ? cell.quoted : cell) ?? '');
  // A spreadsheet would run a name such as "=HYPERLINK(…)" as a formula.
  const safe = /^\s*[=+\-@]/.test(text) && !NUMBER_OR_PHONE.test(text) ? `'${text}` : text;
  return isQuoted || /[",\r\n]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

/** Major units with two decimals, without grouping or sign of a currency. */
export const csvMoney = (cents: number | null | undefined): string => ((cents ?? 0) / 100).toFixed(2);

/** Every CSV file of the application is written here. No line break follows the last row. */
export const csvText = (rows: readonly (readonly CsvCell[])[], lineBreak: '\n' | '\r\n' = '\n'): string =>
  rows.map((row) => row.map(csvCell).join(',')).join(lineBreak);

/** A table with every cell in quotes, as the till's reports write it. */
export const buildCsv = (
  headers: readonly string[],
  rows: readonly (readonly (string | number | null | undefined)[])[],
) => csvText([headers, ...rows].map((row) => row.map((cell) => ({ quoted: String(cell ?? '') }))));

/** Several such tables, each with its header as its first row, an empty line between them. */
export const quotedCsvBlocks = (...blocks: (string | number | null | undefined)[][][]): string =>
  blocks.map(([headers = [], ...rows]) => buildCsv(headers.map(String), rows)).join('\n\n');

/** What a person opens: without the mark Excel takes the file for its old character set, and "·" turns into "Â·". */
export const csvFile = (text: string): string => (text.startsWith('\uFEFF') ? text : `\uFEFF${text}`);
