// No caller yet: only its type is used.

import { formatCurrency } from '@/lib/money';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import { wordOf } from '@/lib/values/words';
import { customerDueCents, storeCreditCents } from './customer-due';
import { isAddedToCreditNote, isUseCreditSettlementNote } from './payment-notes';

// What a settlement will do, and what one did, in plain words.

const salesText = (count: number) => (count === 1 ? '1 sale' : `${count} sales`);

/**
 * The sentence depends on what pays: money alone, credit alone, credit with a cheque, or credit
 * with other money. balanceAfterCents is the balance once this payment is in: above 0 is owed,
 * below 0 is store credit.
 */
export function recordPaymentConfirmSentence(payment: {
  customerName?: string | null;
  creditCents: number;
  moneyCents: number;
  salesCount: number;
  balanceAfterCents: number;
  tenderLabel?: string | null;
  /** False for a cheque. */
  moneyMovesBalance?: boolean;
  currencyCode?: string | null;
}): string {
  // Whole amounts lose their decimals, so 2000 reads ₵20, while 2050 keeps them as ₵20.50.
  const amount = (cents: number) => formatCurrency(cents, payment.currencyCode).replace(/\.00$/, '');
  const { moneyMovesBalance = true } = payment;
  const name = payment.customerName?.trim() || 'Customer';
  const tender = payment.tenderLabel?.trim() || 'cash';
  const [credit, money] = [wholeCents(payment.creditCents), wholeCents(payment.moneyCents)];
  const count = wholeCents(payment.salesCount);
  const balance = signedCents(payment.balanceAfterCents);
  // One signed balance gives both figures, and at most one is above zero: 500 gives ₵5 owed and ₵0
  // credit, -300 gives ₵0 owed and ₵3 credit.
  const [owed, left] = [amount(customerDueCents(balance)), amount(storeCreditCents(balance))];
  const [sales, tendered] = [salesText(count), `${amount(money)} ${tender}`];

  // Credit needs a sale to be spent on, so with no sales only the money is described, even if
  // creditCents is set.
  if (credit === 0 || count === 0) {
    if (money === 0) return `Nothing to record for ${name}.`;
    // balance + money is the balance before the payment. At -2000 after paying 2000 it was 0, so
    // all the money became credit. At -500 it was 1500 owed, so part of it paid a debt and the
    // longer sentence is used. The sum only works when the money moved the balance.
    const onlyAddsCredit = moneyMovesBalance && credit === 0 && count === 0 && balance + money <= 0;
    if (onlyAddsCredit) return `Add ${amount(money)} to ${name}'s credit. New credit: ${left}.`;
    return `Use ${tendered}${count > 0 ? ` to pay ${sales}` : ''}. ${name} will owe ${owed}. Credit left: ${left}.`;
  }

  const nowPaid = count === 1 ? 'This sale is now paid.' : 'These sales are now paid.';
  const paying = `to pay ${sales} (${amount(credit + money)}). ${nowPaid}`;
  const reason = count === 1 ? 'this sale was already taken off it' : 'these sales were already taken off it';
  const creditStays = `${name}'s credit stays ${left} because ${reason}.`;
  if (money === 0) return `Use credit ${paying} ${creditStays}`;
  if (!moneyMovesBalance) {
    return `Use credit (${amount(credit)}) and a ${tendered} ${paying} ${creditStays} The ${tender} does not change it until it clears.`;
  }
  return `Use credit (${amount(credit)}) and ${tendered} ${paying} ${name} will owe ${owed}. Credit stays ${left}: ${reason}, and the ${tendered} is what changed the balance.`;
}

/**
 * A sale count wins over the notes, which are read only when no sale was paid. Null means that no
 * label fits.
 */
export function recordPaymentHistoryLabel(payment: { saleCount: number; notes?: string | null }): string | null {
  if (payment.saleCount > 0) return `Paid ${salesText(payment.saleCount)}`;
  if (isAddedToCreditNote(payment.notes)) return 'Added to credit';
  return isUseCreditSettlementNote(payment.notes) ? 'Used credit' : null;
}

/** The store credit that one settlement spent. */
export interface UseCreditHistoryGroup {
  idempotencyKey: string;
  amountCents: number;
  saleCount: number;
  createdAt: string | null;
}

/** Spent credit is no money in, so only the unfiltered history shows it. */
export function visibleUseCreditHistory(
  groups: readonly UseCreditHistoryGroup[],
  filter: string,
  search?: string | null,
): UseCreditHistoryGroup[] {
  if (filter !== 'all') return [];
  return groups.filter(({ saleCount, amountCents }) => {
    // The search must be one unbroken piece of this text. For 1500 cents and 2 sales, "2 sales 15"
    // is found but "15.00 2 sales" is not.
    const amount = (wholeCents(amountCents) / 100).toFixed(2);
    return `paid ${salesText(saleCount)} ${amount} store credit not money in`.includes(wordOf(search));
  });
}
