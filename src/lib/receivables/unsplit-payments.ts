/*
 * Recognises payments whose split over sales was not stored, picks the label that explains this,
 * and works out a split to show in its place. The note and type tests feed isPlainCollection,
 * which the label functions build on. spreadUnsplitPayments takes amounts in cents and returns
 * allocation lines by payment id without changing its inputs.
 */
import { isPaymentRow } from '@/lib/receivables/credit-balance';
import {
  type AllocationLine,
  buildOldestFirstAllocationLines,
  type OpenDebt,
} from '@/lib/sales/allocation/oldest-first';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { wordOf } from '@/lib/values/words';
import { creditRowBalanceAmount, type LedgerAmount } from './credit-balance';
import { ADDED_TO_CREDIT_NOTE, PAYMENT_IDEMPOTENCY_NOTE_PREFIX, USE_CREDIT_NOTE_PREFIX } from './payment-notes';
import { sumLines } from './settlement';

// Some payments lowered the due, but no share says which sales they paid. These rules only say how that is shown.

type Text = string | null | undefined;

export const LEGACY_PAYMENT_ORDER_TRACKING_LABEL =
  'Payment before debt tracking — account balance unchanged; split not stored.';
export const LEGACY_PAYMENT_SPLIT_ONLY_LABEL =
  'Applied to debt split is not stored on this device. Due still moved when the payment cleared.';
export const LEGACY_UNALLOCATED_PAYMENT_DISPLAY_LABEL =
  'Order split was not saved — shown oldest-first on open orders. Customer Due is already correct.';
export const LEGACY_UNALLOCATED_ORDER_ATTRIBUTION_LABEL =
  'Some payments are not linked to orders on this till — shown oldest-first.';
export const SALE_ALLOCATIONS_NOT_LOADED_LABEL = 'Some payments are still downloading to this till';
export const ACCOUNT_COLLECT_NOTE_PREFIX = 'payment_ref:';

/**
 * Compared with the start of what wordOf makes of a note, so the wording here must match the notes
 * that checkout writes.
 */
const CHECKOUT_NOTE_PREFIXES = [
  'cheque tender ',
  'partial payment for transaction',
  'change deposited to store credit from transaction',
  'overpayment applied to clear debt on transaction',
];

/**
 * Unlike the checkout prefixes, these are looked for anywhere in the note, and one match is enough
 * to hide the label.
 */
const TRACKED_ELSEWHERE_MARKS = [
  ADDED_TO_CREDIT_NOTE,
  USE_CREDIT_NOTE_PREFIX,
  'payment recorded from outstanding',
  'momo recorded from outstanding',
  'cheque recorded from outstanding',
  'cod collected from outstanding',
];

export const isTrackedCollectCreditType = (type: Text): boolean => isPaymentRow({ type });

export const isAccountCollectLedgerNote = (notes: Text): boolean =>
  wordOf(notes).startsWith(ACCOUNT_COLLECT_NOTE_PREFIX);

export const isCheckoutSaleLinkedPaymentNote = (notes: Text): boolean =>
  CHECKOUT_NOTE_PREFIXES.some((prefix) => wordOf(notes).startsWith(prefix));

/** Money that neither a checkout nor a settlement took. */
export const isPlainCollection = (type: Text, notes: Text): boolean =>
  isTrackedCollectCreditType(type) &&
  !isAccountCollectLedgerNote(notes) &&
  !isCheckoutSaleLinkedPaymentNote(notes) &&
  !wordOf(notes).includes(PAYMENT_IDEMPOTENCY_NOTE_PREFIX);

/**
 * A payment lowers the balance, so its amount is negated: −4000 gives a pool of 4000 cents to
 * spread.
 */
export const collectPoolCents = (row: LedgerAmount): number => wholeCents(-creditRowBalanceAmount(row));

interface ShownPayment {
  paymentType: Text;
  hasAllocationRows: boolean;
  notes?: Text;
  /** The sale that it was taken for, which needs no split. */
  saleId?: Text;
}

/**
 * Stored allocation rows or a sale of its own already say what the payment paid, so either one
 * hides the label. Otherwise it must be a plain collection whose note has none of the marks.
 */
export const showLegacyPaymentTrackingLabel = ({
  paymentType,
  hasAllocationRows,
  notes,
  saleId,
}: ShownPayment): boolean =>
  !hasAllocationRows &&
  !saleId &&
  isPlainCollection(paymentType, notes) &&
  !TRACKED_ELSEWHERE_MARKS.some((mark) => wordOf(notes).includes(mark));

/**
 * Null means that no label is due. A payment flagged as unallocated gets the oldest-first wording
 * before its effect is looked at; for the rest, a zero effect says the balance did not change, and
 * any other says the due still moved.
 */
export function legacyPaymentTrackingLabel(
  payment: ShownPayment & { balanceEffectCents?: number; unallocatedLegacyCollect?: boolean },
): string | null {
  if (!showLegacyPaymentTrackingLabel(payment)) return null;
  if (payment.unallocatedLegacyCollect) return LEGACY_UNALLOCATED_PAYMENT_DISPLAY_LABEL;
  return signedCents(payment.balanceEffectCents) === 0
    ? LEGACY_PAYMENT_ORDER_TRACKING_LABEL
    : LEGACY_PAYMENT_SPLIT_ONLY_LABEL;
}

export interface UnallocatedCollectCredit {
  id: string;
  createdAt: string | null;
  poolCents: number;
}

/** How each payment would have paid the debts, both oldest first, as far as the due says that they were paid. */
export function spreadUnsplitPayments(
  payments: readonly UnallocatedCollectCredit[],
  debts: readonly OpenDebt[],
  dueCents: number,
): Map<string, AllocationLine[]> {
  let open = debts;
  // The most that all payments together may cover: debts of 100 and 50 with a due of 90 leave 60.
  let coverLeft = wholeCents(sumCents(debts, (debt) => debt.remainingCents) - dueCents);
  const splits = new Map<string, AllocationLine[]>();
  // Payments are taken in the order given, so the caller must pass the oldest first. With 60 to
  // cover, pools of 40 and 50 get 40 and then only 20, which leaves 90 open, the same as the due.
  for (const { id, poolCents } of payments) {
    const lines = buildOldestFirstAllocationLines(open, Math.min(poolCents, coverLeft));
    const paid = new Map(lines.map((line) => [line.saleId, line.amountCents]));
    // Later payments must see what earlier ones left, or two could pay the same debt. The debts
    // are copied, so the caller's objects stay as they were.
    open = open.map((debt) => ({ ...debt, remainingCents: debt.remainingCents - (paid.get(debt.saleId) ?? 0) }));
    coverLeft -= sumLines(lines);
    // Set even when nothing was left to cover, so each payment id has an entry.
    splits.set(id, lines);
  }
  return splits;
}
