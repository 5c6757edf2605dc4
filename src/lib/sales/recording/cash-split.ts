import { type MoneyFormatter, paymentFromSaleNote } from '../allocation/breakdown-text';
import {
  type AllocationLine,
  buildOldestFirstAllocationLines,
  type OpenDebt,
  sumAllocationLineCents,
} from '../allocation/oldest-first';
import { signedCents, wholeCents } from '../cents';

/** Stands for the sale being paid, which has no id yet. */
export const THIS_CHECKOUT_SALE_ID = '__this_checkout_sale__';

export interface CheckoutCashSplit {
  thisSaleCents: number;
  olderCents: number;
  olderLines: AllocationLine[];
  changeCents: number;
  note: string | null;
}

/**
 * Cash clears older debts first, even when it was meant for this sale, but not when that is an order: the same money would
 * be asked for again at the door. Only what is left after both is change.
 */
export function splitCheckoutCashOldestFirst(checkout: {
  olderDebts: readonly OpenDebt[];
  saleRemainingCents: number;
  isOrder?: boolean;
  cashCents: number;
  formatMoney?: MoneyFormatter;
}): CheckoutCashSplit {
  const { formatMoney } = checkout;
  const cashCents = wholeCents(checkout.cashCents);
  const thisSale = { saleId: THIS_CHECKOUT_SALE_ID, remainingCents: wholeCents(checkout.saleRemainingCents) };
  const older = checkout.olderDebts.filter(({ saleId }) => saleId && saleId !== THIS_CHECKOUT_SALE_ID);
  const debts = checkout.isOrder ? [thisSale, ...older] : [...older, thisSale];
  const lines = buildOldestFirstAllocationLines(debts, cashCents);
  const olderLines = lines.filter((line) => line.saleId !== THIS_CHECKOUT_SALE_ID);
  const [paidCents, olderCents] = [sumAllocationLineCents(lines), sumAllocationLineCents(olderLines)];
  const note =
    formatMoney &&
    paymentFromSaleNote({
      contextSaleId: THIS_CHECKOUT_SALE_ID,
      paymentCents: cashCents,
      debtsOldestFirst: debts,
      applied: lines,
      contextRemainingBeforeCents: thisSale.remainingCents,
      formatMoney,
    });
  return {
    thisSaleCents: paidCents - olderCents,
    olderCents,
    olderLines,
    changeCents: cashCents - paidCents,
    note: note ?? null,
  };
}

export function checkoutDueAfterPaymentCents(checkout: {
  dueBeforeCents: number;
  olderClearedCents: number;
  saleUnpaidCents: number;
}): number {
  const { dueBeforeCents, olderClearedCents, saleUnpaidCents } = checkout;
  return wholeCents(signedCents(dueBeforeCents) - wholeCents(olderClearedCents) + wholeCents(saleUnpaidCents));
}
