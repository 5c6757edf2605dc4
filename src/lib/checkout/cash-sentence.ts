/*
 * Puts into words where the cash at checkout goes. The first sentence splits the money received
 * between older debt, this sale and change; further ones add a pending cheque and what the
 * customer still owes. The amounts come in already worked out, and the code here only rounds them
 * and chooses the wording.
 */
import { type PaidLater, paidLaterText } from '@/lib/receivables/debt-lines';

export interface CashSentenceInput extends PaidLater {
  receivedCents: number;
  cashDueCents: number;
  olderCents: number;
  thisSaleCents: number;
  changeCents: number;
  dueAfterCents: number;
  chequeCents: number;
  hasOlderDebt: boolean;
  keepChangeAsCredit: boolean;
  /** Change that is kept lowers a debt then, and may leave no store credit. */
  owesBesideChange?: boolean;
  formatMoney: (cents: number) => string;
}

/**
 * Negative amounts and NaN become 0, so each test against 0 below also covers them.
 */
const whole = (cents: number) => (cents > 0 ? Math.round(cents) : 0);

/** What the cash does, in words that the cashier can say to the customer. */
export function formatCheckoutCashPreview(input: CashSentenceInput): string | null {
  if (whole(input.receivedCents) === 0) {
    return input.hasOlderDebt ? 'Cash clears older debt first, then this sale.' : null;
  }
  const money = (cents: number) => input.formatMoney(whole(cents));
  const parts = [whereCashGoes(input, money)];
  if (whole(input.chequeCents) > 0) {
    parts.push(
      `${money(input.chequeCents)} balance recorded as a pending cheque; it still counts as owed until the cheque clears.`,
    );
  }
  const dueAfter = whole(input.dueAfterCents);
  // "Owes nothing" is said just when older debt was being paid; a plain sale that is settled ends
  // without it.
  if (dueAfter > 0) parts.push(`Customer will owe ${money(dueAfter)}${paidLaterText(input, dueAfter, money)}.`);
  else if (whole(input.olderCents) > 0) parts.push('Customer owes nothing.');
  return parts.join(' ');
}

function whereCashGoes(input: CashSentenceInput, money: (cents: number) => string): string {
  const older = whole(input.olderCents);
  const thisSale = whole(input.thisSaleCents);
  const due = whole(input.cashDueCents);
  const received = `${money(input.receivedCents)} received`;
  const kept = input.owesBesideChange ? 'stays on the account' : 'kept as store credit';
  const change =
    whole(input.changeCents) > 0 && `${money(input.changeCents)} ${input.keepChangeAsCredit ? kept : 'change'}`;

  if (older === 0) {
    return change ? `${received}: ${money(thisSale)} pays this sale, ${change}.` : `${received} for this sale.`;
  }
  // Older debt took all the cash, so nothing reached this sale.
  if (older >= whole(input.receivedCents)) {
    return `${received}: all of it clears older debt.${due > 0 ? ' This sale stays unpaid.' : ''}`;
  }
  // With 5000 received, 2000 for older debt and 4000 due, the remaining 3000 "goes to" the sale;
  // "pays" needs the full 4000.
  const toThisSale = thisSale > 0 && `${money(thisSale)} ${thisSale >= due ? 'pays' : 'goes to'} this sale`;
  return `${received}: ${[`${money(older)} clears older debt`, toThisSale, change].filter(Boolean).join(', ')}.`;
}
