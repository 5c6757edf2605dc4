// No caller yet. Returns go by `../undo/`.

import { toBaseQuantity } from '@/lib/quantities/packaging';
import { numberOr } from '@/lib/values/server-row';
import { signedCents, sumCents, wholeCents } from '../cents';
import type { ReturnCode } from '../return-codes';
import { returnDebtReductionCents } from '../void-rules';
import { evaluateReturnEligibility, type RefundWish, resolveRefundTender, WALK_IN_CREDIT_MESSAGE } from './eligibility';
import { countedPaidCents, normalizeSaleSnapshot, type ReturnSaleSnapshot } from './snapshot';

/**
 * Absorbs floating-point noise in fractional quantities: 0.3 less 0.1 less 0.2 ends a hair below
 * 0, and must not count as returning too much.
 */
const TOLERANCE = 1e-9;

/** With what has been given out already, it is the last share and takes the rest. */
export function allocateCents(totalCents: number, part: number, whole: number, alreadyAllocatedCents?: number): number {
  const total = signedCents(totalCents);
  // Written as a negated test so that NaN gives 0 too, as do zero and negative quantities.
  if (!(whole > 0 && part > 0) || total === 0) return 0;
  // From here the part no longer sets the size of the share: 100 with 66 given out leaves 34.
  if (alreadyAllocatedCents !== undefined) return total - signedCents(alreadyAllocatedCents);
  return part + TOLERANCE >= whole ? total : signedCents((total * part) / whole);
}

/** One share for each weight; the last takes what rounding has left. */
export function allocateCentsSlices(totalCents: number, weights: readonly number[]): number[] {
  const whole = sumCents(weights, (weight) => weight);
  // With 100 cents and weights 1, 1, 1 the earlier shares are 33 and 33, and the last gets 34, so
  // the sum stays 100.
  const earlier = weights.slice(0, -1).map((weight) => allocateCents(totalCents, weight, whole));
  const given = sumCents(earlier, (cents) => cents);
  return [...earlier, ...weights.slice(-1).map((weight) => allocateCents(totalCents, weight, whole, given))];
}

export const defaultReturnReasons = () => [
  { code: 'wrong_item', label: 'Wrong item', is_restockable_default: true, sort_order: 10 },
  { code: 'damaged', label: 'Damaged', is_restockable_default: false, sort_order: 20 },
  { code: 'expired', label: 'Expired', is_restockable_default: false, sort_order: 30 },
  { code: 'customer_changed_mind', label: 'Changed mind', is_restockable_default: true, sort_order: 40 },
  { code: 'other', label: 'Other', is_restockable_default: true, sort_order: 90 },
];

/** What is still returnable is named only while `gate` is above 0. */
export function formatPurchasedUomLabel(
  purchased: number,
  returnable: number,
  gate: number,
  unitLabel?: string | null,
) {
  const bought = `Purchased: ${purchased} ${unitLabel || (purchased === 1 ? 'unit' : 'units')}`;
  return gate > 0 ? `${bought} · ${returnable} returnable` : bought;
}

export interface ReturnRequestItem {
  itemId?: string;
  productId?: string;
  returnQuantity: number;
  condition?: string;
  reasonCode?: string;
}

export function findSaleLine(lines: ReturnSaleSnapshot['lines'], { itemId, productId }: ReturnRequestItem) {
  // A product id settles the line only when a single line has it. With two lines of one product
  // the match would be a guess at price and quantity, so the result is null unless the item id
  // fits.
  const ofProduct = lines.filter((line) => productId && line.productId === productId);
  return lines.find(({ id }) => itemId && id === itemId) ?? (ofProduct.length === 1 ? ofProduct[0] : null);
}

export interface ReturnQuoteRequest extends RefundWish {
  sale: unknown;
  requestedItems: readonly ReturnRequestItem[];
  /**
   * Keyed by the id of the sale line, in the unit the line was sold in.
   */
  priorReturnedByLine?: Readonly<Record<string, number>>;
  alreadyRefundedCents?: number;
  priorOutstandingReductionCents?: number;
  /**
   * Null or undefined sets no drawer limit; 0 means that no cash can be paid out.
   */
  drawerCashCents?: number | null;
}

/** Prices a return: first off what is still owed, then as a refund of no more than was paid and the drawer holds. */
export function quoteReturn(request: ReturnQuoteRequest) {
  const sale = normalizeSaleSnapshot(request.sale);
  const eligibility = evaluateReturnEligibility(request.sale);
  const tender = resolveRefundTender({ ...request, sale });
  // Prior returns above the sold quantity leave 0, not a negative rest.
  const remainingByItem = Object.fromEntries(
    sale.lines.map(({ id, selectedQuantity }) => [
      id,
      Math.max(0, selectedQuantity - numberOr(request.priorReturnedByLine?.[id], 0)),
    ]),
  );
  // Refusals carry these facts as well, so a caller can still show the tender and what remains of
  // each line.
  const facts = { ...eligibility, tender, remainingByItem };
  const refuse = (code: ReturnCode, message: string) => ({ ...facts, ok: false as const, code, message });
  if (!eligibility.eligible) return refuse(eligibility.code, eligibility.message);
  if (tender.invalidReason) return refuse('INELIGIBLE_SALE', tender.invalidReason);
  // Catches store credit that the verdict chose by itself. A walk-in sale paid by 'credit' and
  // asked for in cash comes back as store credit with no invalidReason.
  if (tender.method === 'store_credit' && sale.walkIn) return refuse('INELIGIBLE_SALE', WALK_IN_CREDIT_MESSAGE);
  if (request.requestedItems.length === 0) return refuse('NO_ITEMS', 'Return items are required');

  // A working copy, so that items naming the same line draw on one rest while the reported figures
  // stay as they were. With 10 left, 6 passes and leaves 4, and a further 5 is refused.
  const left = { ...remainingByItem };
  const lines = [];
  for (const item of request.requestedItems) {
    const [line, quantity] = [findSaleLine(sale.lines, item), item.returnQuantity];
    if (!(quantity > 0)) return refuse('INVALID_AMOUNT', 'Each return item must have a positive quantity');
    if (!line) return refuse('MISSING_ORIGINAL_LINE', 'Return item was not on the original sale');
    const rest = (left[line.id] ?? 0) - quantity;
    if (rest < -TOLERANCE)
      return refuse('OVER_RETURN', 'Return exceeds remaining returnable quantity for one or more items');
    left[line.id] = rest;
    lines.push(quoteLine(line, item));
  }

  const merchandiseRefundCents = sumCents(lines, (line) => line.refundCents);
  // A replacement hands back goods, so nothing is payable, though the merchandise value is still
  // reported.
  const payableCents = tender.method === 'replacement' ? 0 : merchandiseRefundCents;
  // What earlier refunds took is gone from the sum paid: 4000 paid and 3500 refunded leave at most
  // 500.
  const remainingPaidCents = wholeCents(countedPaidCents(sale) - wholeCents(request.alreadyRefundedCents));
  const outstandingReductionCents = returnDebtReductionCents({
    quoteOutstandingReductionCents: payableCents,
    totalCents: sale.totalCents,
    amountPaidCents: countedPaidCents(sale),
    priorReductionCents: request.priorOutstandingReductionCents ?? 0,
  });
  // Only cash is bound by the drawer. Without a drawer figure the limit equals the payable sum and
  // has no effect.
  const drawerCents = tender.method === 'cash' ? wholeCents(request.drawerCashCents ?? payableCents) : payableCents;
  const places = new Set(lines.map((line) => line.destination));
  // The refund is the smallest of three limits. With 7000 payable, 6000 off the debt and 4000
  // paid, it is 1000, or 300 if the drawer holds no more than that.
  return {
    ...facts,
    ok: true as const,
    lines,
    merchandiseRefundCents,
    taxCreditCents: sumCents(lines, (line) => line.taxCents),
    allocatedDiscountCents: sumCents(lines, (line) => line.allocatedDiscountCents),
    outstandingReductionCents,
    totalRefundCents: Math.min(payableCents - outstandingReductionCents, remainingPaidCents, drawerCents),
    remainingPaidCents,
    destination: places.size > 1 ? 'split' : lines[0]?.destination,
  };
}

function quoteLine(
  line: ReturnSaleSnapshot['lines'][number],
  { returnQuantity, condition, reasonCode }: ReturnRequestItem,
) {
  const { id, selectedQuantity, subtotalCents, taxCents, discountCents, ...goods } = line;
  // Amounts belong to the whole line, so they are scaled by returned over sold quantity: 7 of 10
  // on a subtotal of 10000 is 7000. Earlier returns of the line play no part in it.
  const share = (cents: number) => allocateCents(cents, returnQuantity, selectedQuantity);
  // No condition counts as sellable. Any other word sends the goods to isolation, with restocking
  // left pending.
  const isSellable = !condition || condition === 'sellable';
  return {
    ...goods,
    itemId: id,
    returnQuantity,
    baseQuantity: toBaseQuantity(returnQuantity, line.conversionFactor),
    refundCents: share(subtotalCents),
    taxCents: share(taxCents),
    allocatedDiscountCents: share(discountCents),
    condition: condition || 'sellable',
    reasonCode: reasonCode ?? null,
    restockAction: isSellable ? 'restocked' : 'pending',
    destination: isSellable ? 'current_outlet_floor' : 'isolation',
  };
}
