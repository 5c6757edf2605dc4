import { formatCurrencyInFull } from '@/lib/money';

export type MaybeLine = string | false | null | undefined;

/**
 * A name that holds a control character would be a command to the printer: one that opens the drawer, say. And printers
 * have no sign for the cedi or the naira: "₵5.00" would come out as "C5.00". So both stand as in a receipt's own amounts.
 * An accent that is a character of its own would count as a column.
 */
export const printable = (text: string): string =>
  text
    .normalize('NFC')
    .replace(/[\t\n\r]+/g, ' ')
    .replace(/\p{Cc}/gu, '')
    .replace(/(GH)?₵/g, 'GH₵')
    .replace(/₦/g, 'NGN\u00a0');

export const truncate = (text: string, length: number): string =>
  text.length > length ? `${text.slice(0, length - 2)}..` : text;

/** Some printers lose the last columns, so a line with two ends stops short of the edge. */
export const getPrintableWidth = (width: number): number =>
  width <= 32 ? Math.max(24, width - 2) : Math.max(32, width - 1);

/** Breaks after the last blank or hyphen that fits, and a word that is wider than the paper at its edge. What follows keeps the indent. */
function wrap(text: string, width: number): string[] {
  if (text.length <= width) return [text];
  const indent = text.startsWith('  ') ? '  ' : '';
  const gap = Math.max(text.lastIndexOf(' ', width), text.lastIndexOf('-', width - 1)) + 1;
  const end = gap > indent.length ? gap : width;
  return [text.slice(0, end).trimEnd(), ...wrap(indent + text.slice(end).trimStart(), width)];
}

/** Lines of text for one width and currency. Every text reaches the printer through here. */
export function createPaper(width: number, currencyCode?: string | null) {
  const lineEnd = '\n';
  const printableWidth = getPrintableWidth(width);
  const money = (cents: number) => formatCurrencyInFull(cents, currencyCode);
  /** Each that says something, on a line of its own. Left to itself, the printer would break a long one inside a word. */
  const lines = (...texts: MaybeLine[]) =>
    texts
      .flatMap((text) => (text ? wrap(printable(text), width) : []))
      .map((line) => line + lineEnd)
      .join('');
  /** An amount that doesn't fit beside its label stands under it: a number is never broken. */
  const totalLine = (label: string, value: string) => {
    const [left, right] = [printable(label), printable(value)];
    const isTight = left.length + 1 + right.length > printableWidth;
    return isTight
      ? lines(left, ...wrap(right, printableWidth).map((line) => line.padStart(printableWidth)))
      : `${left.padEnd(printableWidth - right.length)}${right}${lineEnd}`;
  };
  return {
    width,
    currencyCode,
    printableWidth,
    lineEnd,
    money,
    lines,
    totalLine,
    amountLine: (label: string, cents: number) => totalLine(label, money(cents)),
    rule: lines('-'.repeat(width)),
    doubleRule: lines('='.repeat(width)),
  };
}

export type Paper = ReturnType<typeof createPaper>;
