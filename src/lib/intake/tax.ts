import { isNoAmount, parseNumericCell } from './cells';
import type { BulkCsvLayout } from './layout';

// Which goods the tax column of a price list names free of tax.

const UNTAXED =
  /^(?:no?|non|none|nil|n\/a|false|(?:(?:vat|tva|tax) )?exempt\p{L}*|exon\p{L}*|zero[ -]rated|(?:no|non|un)[ -]?(?:vat|tax)\p{L}*|(?:(?:vat|tva|tax) )?0+(?:[.,]0+)?\s*%?)$/iu;
/** What no program writes beside everything unasked. */
const NAMED = /^(?:(?:vat|tva|tax) )?ex(?:empt|on)\p{L}*$/iu;
const EXEMPT = /^(?:y|yes|oui|true|1|x|exempt\p{L}*|exon\p{L}*)$/iu;
const [LOWEST_RATE, HIGHEST_RATE] = [5, 30];

type Goods = readonly (readonly string[])[];

const figure = (cell = '') => (cell.includes('%') ? null : parseNumericCell(cell));

/** The round rate by which an amount of tax follows a price. */
function rateOf(tax: number, price: number): number | undefined {
  const rate = Math.round((200 * tax) / price) / 2;
  return rate >= LOWEST_RATE && rate <= HIGHEST_RATE && Math.abs((rate * price) / 100 - tax) < 0.01 ? rate : undefined;
}

/** A single 3 beside a price of 20 may be either: what is taxed stays so. */
function followPrices(goods: Goods, { positions, rawHeaders }: BulkCsvLayout): boolean {
  const { tax, price, unit_price, cost, unit_cost } = positions;
  if (/%|rate|taux/i.test(rawHeaders[tax] ?? '')) return false;
  const isMoney = (at: number) =>
    [price, unit_price, cost, unit_cost].includes(at) || /total|amount|montant|price|prix/i.test(rawHeaders[at] ?? '');
  return rawHeaders.some((_, at) => {
    if (at === tax || !isMoney(at)) return false;
    const rates = goods.map((cells) => {
      const [amount, sum] = [figure(cells[tax]) ?? 0, figure(cells[at]) ?? 0];
      return rateOf(amount, sum) ?? rateOf(amount, sum - amount);
    });
    return rates[0] !== undefined && rates.every((rate) => rate === rates[0]);
  });
}

/** A rate stands on many lines, an amount of tax follows the price beside it. */
function areRates(goods: Goods, layout: BulkCsvLayout): boolean {
  const figures = goods.flatMap((cells) => figure(cells[layout.positions.tax]) ?? []);
  const isRepeated = new Set(figures).size <= Math.max(1, figures.length / 3);
  return figures.every((each) => each <= HIGHEST_RATE) && isRepeated && !followPrices(goods, layout);
}

/**
 * Tells the goods that carry no tax by their cell. Where the column doesn't tell goods apart only a word for it does: many
 * programs write 0 beside everything, and an invoice has its amounts there.
 */
export function untaxedBy(goods: Goods, layout: BulkCsvLayout): ((cell: string) => boolean | undefined) | undefined {
  const { tax } = layout.positions;
  if (tax < 0) return undefined;
  if (/exempt|exon|free/i.test(layout.rawHeaders[tax] ?? '')) return (cell) => EXEMPT.test(cell);
  const cells = goods.map(({ [tax]: cell = '' }) => cell);
  const taxed = goods.filter(({ [tax]: cell = '' }) => !isNoAmount(cell) && !UNTAXED.test(cell));
  // Some only mark what is exempt, and leave the others empty.
  const isMarked = cells.some((cell) => /^ex/i.test(cell)) && cells.some(isNoAmount);
  const tellsApart = (taxed.length > 0 || isMarked) && areRates(taxed, layout);
  return (cell) => (tellsApart ? UNTAXED.test(cell) : NAMED.test(cell) || undefined);
}
