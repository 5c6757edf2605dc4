import { isNoAmount, parseNumericCell } from './cells';

// Which goods the tax column of a price list names free of tax.

const UNTAXED = /^(?:no|non|none|nil|n\/a|exempt\p{L}*|exon\p{L}*|zero[ -]rated|0+(?:[.,]0+)?\s*%?)$/iu;
const EXEMPT = /^(?:y|yes|oui|true|1|x|exempt\p{L}*|exon\p{L}*)$/iu;
const HIGHEST_RATE = 30;

/** A rate stands on many lines, an amount of tax follows the price beside it. */
function areRates(cells: readonly string[]): boolean {
  const figures = cells.flatMap((cell) => (cell.includes('%') ? [] : (parseNumericCell(cell) ?? [])));
  return figures.every((figure) => figure <= HIGHEST_RATE) && new Set(figures).size <= Math.max(1, figures.length / 3);
}

/**
 * Tells the goods that carry no tax by their cell. Nothing where the column doesn't tell goods apart: many programs write
 * 0 beside everything, and an invoice has its amounts there.
 */
export function untaxedBy(heading: string, cells: readonly string[]): ((cell: string) => boolean) | undefined {
  if (/exempt|exon|free/i.test(heading)) return (cell) => EXEMPT.test(cell);
  const taxed = cells.filter((cell) => !isNoAmount(cell) && !UNTAXED.test(cell));
  // Some only mark what is exempt, and leave the others empty.
  const isMarked = cells.some((cell) => /^ex/i.test(cell)) && cells.some(isNoAmount);
  return (taxed.length || isMarked) && areRates(taxed) ? (cell) => UNTAXED.test(cell) : undefined;
}
