// What a report says under its table: reports of the same days differ by what they count.

export const COUNTS_ALL_SALES = 'Counts every sale that wasn’t voided, paid or not, as the day close does.';
export const COUNTS_PAID_SALES =
  'Counts sales that are paid, wholly or in part, or of which goods came back, less returns. Other sales that are wholly owed are in the day close, but not here.';
export const AT_LINE_PRICES = 'Goods stand at the prices of their lines, before a discount on the whole sale.';
export const COUNTS_FLOOR_STOCK =
  'Stock is what lies on the outlets’ floors, without warehouses, vans and what waits in isolation.';
export const COUNTS_WHOLE_TENDERS = `${COUNTS_ALL_SALES} Each stands whole under the tender it was rung up with, before returns. Money in, on Home, counts what was received.`;

/** Goes on from what a sum of sales counts: an order keeps its total, and nobody pays at the door for what is missing. */
export const notSuppliedNote = (cents: number, money: (cents: number) => string): string =>
  cents > 0 ? ` ${money(cents)} of it was ordered and not supplied.` : '';
