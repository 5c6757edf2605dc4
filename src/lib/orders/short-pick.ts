/*
 * Works out what is left of an order when some goods are missing: what comes off for goods and
 * shipping, and whether money goes back or is still due. Each item is first matched with its
 * supply line and split into supplied and unavailable. The goods' value after discount is then
 * spread over the items, and the missing share of each is taken off the total before payments are
 * compared with it. Small helpers turn the finished quote into database columns and a text for the
 * packer. Nothing here saves anything.
 */
import { roundBaseQuantity } from '@/lib/quantities/base';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import { nextShareCents, spreadCents } from '@/lib/sales/undo/goods';
import { numberOr, readRecord } from '@/lib/values/server-row';
import { trimmedText, wordOf } from '@/lib/values/words';

// What an order is worth when not all of it can be supplied. The device and the local server quote alike.

export const ALREADY_DECIDED_MESSAGE = 'This order already has a short-pick decision.';
/** However the server puts it. */
export const SHORT_PICK_DECIDED = /already has a short-pick decision/i;
export const CONNECT_TO_SHORT_PICK_MESSAGE = 'Connect to short-pick a marketplace order.';
export const EXTRA_LINE_MESSAGE = 'A fulfilment line was not on the original order';
export const NOTHING_SHIPS_REASON = 'Unavailable during fulfillment';
export const DEFAULT_SHORT_REASON = 'unavailable';

export interface SupplyLine {
  itemId: string;
  /** In the unit that was ordered. */
  fulfilledSelectedQuantity: number;
  shortReason?: string | null;
}

/**
 * Quantities can be fractions, and floating point leaves dust: 0.1 + 0.2 is slightly more than
 * 0.3, yet supplying 0.3 of it isn't short.
 */
const TOLERANCE = 1e-9;

export const isShort = (supplied: number, ordered: number): boolean => supplied + TOLERANCE < ordered;

/**
 * A selected quantity above zero wins. Zero, a negative or a missing one falls through to the
 * plain quantity.
 */
export const orderedQuantityOf = (item: { quantity?: unknown; selectedQuantity?: unknown }): number =>
  Math.max(0, numberOr(item.selectedQuantity, 0)) || numberOr(item.quantity, 0);

/**
 * Rounds before it clamps, so rounding can't lift the result above what was ordered. With 2
 * ordered, 5 gives 2 and -1 gives 0.
 */
export const withinOrdered = (quantity: number, ordered: number): number =>
  Math.max(0, Math.min(ordered, roundBaseQuantity(quantity)));

export const buildFullSupplyLines = (
  items: readonly { id: string; quantity: number; selectedQuantity?: number | null }[],
): SupplyLine[] => items.map((item) => ({ itemId: item.id, fulfilledSelectedQuantity: orderedQuantityOf(item) }));

/**
 * A line whose item isn't in the map counts as ordered 0, so supplying zero or more of it doesn't
 * make the order partial.
 */
export const isPartialSupply = (lines: readonly SupplyLine[], ordered: ReadonlyMap<string, number>): boolean =>
  lines.some((line) => isShort(line.fulfilledSelectedQuantity, ordered.get(line.itemId) ?? 0));

/**
 * Asks whether zero would be short of the supplied quantity, so dust within the tolerance doesn't
 * count as goods. An empty list supplies nothing.
 */
export const suppliesAnything = (lines: readonly SupplyLine[]): boolean =>
  lines.some((line) => isShort(0, line.fulfilledSelectedQuantity));

/** A row of `sales` or of `sale_items`. */
type Columns = Readonly<Record<string, unknown>>;

/**
 * Wider than the two statuses that paidCentsOf takes as paid in full: a partly paid order is
 * prepaid, but only for the amount on record.
 */
const PREPAID_STATUSES = ['paid', 'completed', 'partially_paid', 'partially_refunded'];

/** An item without a supply line is supplied in full. A line's subtotal holds its tax. */
export function quoteShortPick(
  sale: Columns,
  items: readonly Columns[],
  supply: readonly SupplyLine[],
  currencyCode: string | null | undefined,
) {
  // Stays in the order of the items, because subtotals and values are matched to these lines by
  // position.
  const lines = items.map((item) => decideLine(item, supply));
  const anythingShips = suppliesAnything(lines);
  const subtotals = items.map((item) => wholeCents(item.subtotal_cents));
  // The discount comes off before the spread, so a missing item gives back only what was really
  // charged for it. With 1000 off 9500, an item of 6000 is worth 5368, and half of it is 2684
  // instead of 3000.
  const goodsCents = wholeCents(sumCents(subtotals, (cents) => cents) - wholeCents(sale.discount_cents));
  // As “Undo sale” takes them off: what is supplied is rounded, as at the till.
  const values = spreadCents(goodsCents, subtotals, currencyCode);
  // The position is found by object identity. That works for two equal items too, since decideLine
  // makes a new object for each.
  const shortSupplyGoodsCents = sumCents(lines, (line) => {
    const { fulfilledSelectedQuantity: supplied, unavailableSelectedQuantity: missing } = line;
    return nextShareCents(values[lines.indexOf(line)] ?? 0, supplied + missing, supplied, missing, currencyCode);
  });
  // Shipping is charged in full as long as anything goes out, and dropped only when nothing does.
  const shortSupplyShippingCents = anythingShips ? 0 : wholeCents(sale.shipping_cents);

  // wholeCents turns a negative difference into 0, so at most one of refund and due is above zero.
  // With 10 000 less 3000, a payment of 8000 gives a refund of 1000 and one of 2000 leaves 5000
  // due.
  const reducedCents = wholeCents(wholeCents(sale.total_cents) - shortSupplyGoodsCents - shortSupplyShippingCents);
  const paidCents = paidCentsOf(sale);
  return {
    ok: true,
    code: 'ok',
    message: '',
    lines,
    shortSupplyGoodsCents,
    shortSupplyShippingCents,
    refundCents: wholeCents(paidCents - reducedCents),
    remainingDueCents: wholeCents(reducedCents - paidCents),
    prepaid: paidCents > 0 || PREPAID_STATUSES.includes(wordOf(sale.buyer_payment_status)),
    escrowPath: 'none',
    marketplace: false,
    anythingShips,
  };
}

export type ShortPickQuote = ReturnType<typeof quoteShortPick>;

/** Store credit pays an order as money does. */
function paidCentsOf(sale: Columns): number {
  const total = wholeCents(sale.total_cents);
  // The status outranks the recorded amount: a paid order counts as paid in full even if
  // amount_paid_cents is empty.
  if (['paid', 'completed'].includes(wordOf(sale.buyer_payment_status))) return total;
  // Capped at the total, so money and credit together can't raise the refund above what the order
  // cost.
  return Math.min(total, wholeCents(sale.amount_paid_cents) + creditAppliedCentsFromMetadata(readRecord(sale.source)));
}

function decideLine(item: Columns, supply: readonly SupplyLine[]) {
  const ordered = orderedQuantityOf({ selectedQuantity: item.selected_quantity, quantity: item.quantity });
  // The first supply line for an item counts; a second one for the same item is ignored.
  const said = supply.find(({ itemId }) => itemId === item.id);
  const supplied = said ? withinOrdered(numberOr(said.fulfilledSelectedQuantity, 0), ordered) : ordered;
  // Derived from the clamped quantity, so both parts add up to what was ordered. Rounding removes
  // the dust that a subtraction such as 1.75 - 1.58 leaves.
  const unavailable = roundBaseQuantity(ordered - supplied);
  // A missing or zero factor means the ordered unit is the base unit. With a factor of 12,
  // supplying 1.5 of 2 gives 18 base units and leaves 6 unavailable.
  const factor = numberOr(item.conversion_factor, 0) || 1;
  return {
    itemId: String(item.id),
    fulfilledSelectedQuantity: supplied,
    unavailableSelectedQuantity: unavailable,
    fulfilledBaseQuantity: roundBaseQuantity(supplied * factor),
    unavailableBaseQuantity: roundBaseQuantity(unavailable * factor),
    shortReason: unavailable > 0 ? (trimmedText(said?.shortReason) ?? DEFAULT_SHORT_REASON) : null,
  };
}

/** A line's decision, as each of the tables that hold the line stores it. */
export const decisionColumnsOf = (line: ShortPickQuote['lines'][number]) => ({
  fulfilled_selected_quantity: line.fulfilledSelectedQuantity,
  unavailable_selected_quantity: line.unavailableSelectedQuantity,
  short_reason: line.unavailableSelectedQuantity > 0 ? line.shortReason : null,
});

export const shortSupplyColumnsOf = (quote: ShortPickQuote) => ({
  short_supply_goods_cents: quote.shortSupplyGoodsCents,
  short_supply_shipping_cents: quote.shortSupplyShippingCents,
});

/**
 * False for a quote from quoteShortPick, which sets marketplace to false, even when nothing ships.
 */
export const cancelsOrder = (quote: ShortPickQuote): boolean => quote.marketplace && !quote.anythingShips;

/** What to tell the packer of the money. Null for a paid order of which nothing goes back. */
export function shortPickMoneyText(
  quote: Pick<ShortPickQuote, 'prepaid' | 'refundCents' | 'remainingDueCents'>,
  money: (cents: number) => string,
): string | null {
  if (quote.refundCents > 0) return `Refund ${money(quote.refundCents)}`;
  // An order without prepayment gets this text even at zero due, while a prepaid one needs an open
  // balance.
  return !quote.prepaid || quote.remainingDueCents > 0 ? `Remaining due ${money(quote.remainingDueCents)}` : null;
}
