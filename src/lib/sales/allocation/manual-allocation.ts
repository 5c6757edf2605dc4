// No caller yet.

import { signedCents, wholeCents } from '../cents';
import { type AllocationLine, sumAllocationLineCents } from './oldest-first';

// A cashier may split a payment by hand instead.

type Ticked = Readonly<Record<string, boolean>>;

/**
 * Both records are keyed by sale id, and an amount can stand there for a sale that isn't ticked.
 */
export interface AllocationFormState {
  selected: Record<string, boolean>;
  /** As typed, in major units. */
  amounts: Record<string, string>;
}

/**
 * Trims the ids and drops lines with a blank id or nothing to pay, so the callers needn't test for
 * these.
 */
function usableLines(lines: readonly AllocationLine[]): AllocationLine[] {
  return lines
    .map((line) => ({ saleId: line.saleId.trim(), amountCents: wholeCents(line.amountCents) }))
    .filter((line) => line.saleId && line.amountCents > 0);
}

/**
 * Writes 1250 cents as "12.50", a text that linesFromAllocationState reads back as 1250.
 */
export function allocationStateFromLines(lines: readonly AllocationLine[]): AllocationFormState {
  const usable = usableLines(lines);
  return {
    selected: Object.fromEntries(usable.map((line) => [line.saleId, true])),
    amounts: Object.fromEntries(usable.map((line) => [line.saleId, (line.amountCents / 100).toFixed(2)])),
  };
}

/**
 * The result follows the order of the debts, and a ticked sale that isn't among them is ignored.
 * "1,250.5" loses its comma, becomes "1250.5e2" and so 125050 cents. An empty field leaves "e2",
 * which is no number, counts as 0 and drops the line.
 */
export function linesFromAllocationState(
  debts: readonly { saleId: string }[],
  selected: Ticked,
  amounts: Readonly<Record<string, string>>,
): AllocationLine[] {
  // The exponent moves the point in the text, where a multiplication could land just below a half.
  const typedCents = (saleId: string) => wholeCents(`${(amounts[saleId] ?? '').replace(/[^\d.]/g, '')}e2`);
  return debts
    .filter(({ saleId }) => selected[saleId])
    .map(({ saleId }) => ({ saleId, amountCents: typedCents(saleId) }))
    .filter((line) => line.amountCents > 0);
}

export function validateAllocationLines(payment: {
  paymentCents: number;
  lines: readonly AllocationLine[];
  remainingBySaleId: ReadonlyMap<string, number>;
}): { ok: true } | { ok: false; message: string } {
  const paymentCents = wholeCents(payment.paymentCents);
  if (paymentCents === 0) return { ok: false, message: 'Enter a valid payment amount' };
  const lines = usableLines(payment.lines);
  const seen = new Set<string>();
  for (const { saleId, amountCents } of lines) {
    // Each line is checked against the full balance, so two lines of 600 on a debt of 1000 would
    // both pass without this test.
    if (seen.has(saleId)) return { ok: false, message: 'Each line can only appear once' };
    seen.add(saleId);
    // A sale missing from the map has a balance of 0, so any amount on it is refused.
    if (amountCents > signedCents(payment.remainingBySaleId.get(saleId))) {
      return { ok: false, message: 'An amount exceeds that line’s remaining balance' };
    }
  }
  // Allocating less than the payment is accepted, and so is allocating nothing.
  if (sumAllocationLineCents(lines) > paymentCents)
    return { ok: false, message: 'Allocated total exceeds the payment amount' };
  return { ok: true };
}

/**
 * A payment of 0 is not exhausted, so sales can be ticked before an amount is entered.
 */
export const isAllocationPaymentExhausted = (paymentCents: number, allocatedCents: number): boolean =>
  wholeCents(paymentCents) > 0 && wholeCents(allocatedCents) >= wholeCents(paymentCents);

/**
 * A ticked sale can be unticked even when the payment is used up; otherwise there would be no way
 * to free money.
 */
export const canToggleAllocationOrder = (line: {
  isSelected: boolean;
  paymentCents: number;
  allocatedCents: number;
}): boolean => line.isSelected || !isAllocationPaymentExhausted(line.paymentCents, line.allocatedCents);

/**
 * A refused toggle returns the same object, an accepted one a copy, so comparing references shows
 * whether anything changed.
 */
export function applyAllocationToggle(
  selected: Ticked,
  saleId: string,
  paymentCents: number,
  allocatedCents: number,
): Ticked {
  const isSelected = Boolean(selected[saleId]);
  return canToggleAllocationOrder({ isSelected, paymentCents, allocatedCents })
    ? { ...selected, [saleId]: !isSelected }
    : selected;
}
