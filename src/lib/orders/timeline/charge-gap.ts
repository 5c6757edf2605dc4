/*
 * Measures how much of a sale's total its ledger rows leave unexplained. Cases that need no sum
 * are answered first: reversed backfills, a cancelled order, cash on delivery through a
 * marketplace, and a sale paid in full at once. Otherwise the charges are taken off the total, and
 * from the rest go the money collected, the checkout payment that has no row, and store credit
 * that the ledger lacks. Rows are recognised by type and by phrases in their notes, so those
 * phrases act as keys.
 */
import { isMoneyRow } from '@/lib/receivables/credit-balance';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { COD_SHORT_SUPPLY_NOTE } from '@/lib/sales/cod';
import { isCodPaymentMethodName, PAID_AT_ONCE } from '@/lib/sales/payment-methods';
import { LEGACY_PARTIAL_PAYMENT_NOTE_PREFIX } from '@/lib/sales/sale-charge';
import { RETURN_DEBT_REDUCTION_NOTE } from '@/lib/sales/void-rules';
import { wordOf } from '@/lib/values/words';
import { isClearedCheque, isOfType, type LedgerRows, sizeOf, storeCreditAppliedCentsFromRows } from './ledger';
import type { LedgerTimelineRow } from './records';
import type { SaleMetadata } from './totals';

const BACKFILL = '[VESK_BACKFILL:0354-sale-ledger-charge]';
const BACKFILL_REVERSE = '[VESK_BACKFILL_REVERSE:0354-sale-ledger-charge]';
const PAID_NAMES = [...PAID_AT_ONCE, 'paystack', 'hubtel'];

const says = (row: LedgerTimelineRow, words: string) => row.notes?.includes(words) ?? false;
const isBackfill = (row: LedgerTimelineRow) =>
  isOfType(row, 'adjustment') && says(row, BACKFILL) && !says(row, BACKFILL_REVERSE);
/**
 * The link between the two rows is text in the notes: the wording has to stay the same as in the
 * pattern that isPairedBackfill reads.
 */
const isReversed = (row: LedgerTimelineRow, rows: LedgerRows) =>
  rows.some((other) => says(other, `reverses credit_transaction ${row.id}`));

/**
 * Both halves of a backfill and its reversal stay out of the charge. A reversal whose backfill
 * isn't among the rows still counts.
 */
function isPairedBackfill(row: LedgerTimelineRow, rows: LedgerRows): boolean {
  if (isBackfill(row)) return isReversed(row, rows);
  const reversedId = row.notes?.match(/reverses credit_transaction ([\da-f-]{36})/i)?.[1];
  return says(row, BACKFILL_REVERSE) && rows.some(({ id }) => id === reversedId);
}

/**
 * Adjustments keep their sign: a debit of 10000 and an adjustment of -2000 charge 8000.
 */
const chargedCents = (rows: LedgerRows) =>
  sumCents(
    rows.filter((row) => isOfType(row, 'debit') || (isOfType(row, 'adjustment') && !isPairedBackfill(row, rows))),
    (row) => signedCents(row.amountCents),
  );

/**
 * Credit rows are stored below 0, hence the minus: one of -500 adds 500.
 */
const creditOnLedgerCents = (rows: LedgerRows) =>
  storeCreditAppliedCentsFromRows(rows) +
  sumCents(rows, (row) => (isOfType(row, 'credit') ? wholeCents(-row.amountCents) : 0));

export interface ChargeGapFacts {
  orderCancelled?: boolean;
  saleChannel?: string | null;
  paymentMethod?: string | null;
  amountPaidCents?: number | null;
  amountReceivedCents?: number | null;
  txnMetadata?: SaleMetadata;
  useCreditAllocCents?: number;
}

/** How much of the total the ledger doesn't account for. Below 0 it charges more than the total. */
export function orderTimelineLedgerChargeGapCents(
  totalCents: number,
  rows: LedgerRows,
  facts: ChargeGapFacts = {},
): number {
  const [total, paid] = [wholeCents(totalCents), wholeCents(facts.amountPaidCents ?? facts.amountReceivedCents)];
  const backfills = rows.filter((row) => isBackfill(row) && row.amountCents > 0);
  // The length check matters, as `every` is true of an empty list and would end here for sales
  // with no backfill.
  if (backfills.length > 0 && backfills.every((row) => isReversed(row, rows))) return 0;
  if (facts.orderCancelled) return wholeCents(chargedCents(rows));
  if (!rows.some((row) => isOfType(row, 'debit') && row.amountCents > 0)) {
    if (wordOf(facts.saleChannel).startsWith('marketplace') && isCodPaymentMethodName(facts.paymentMethod)) return 0;
    if (PAID_NAMES.includes(wordOf(facts.paymentMethod)) && total > 0 && paid >= total) return 0;
  }

  // These adjustments lower a debt after it was charged. With a total and a debit of 10000 and a
  // return of -3000, counting the return would show 3000 as never charged.
  const gapRows = rows.filter(
    (row) =>
      !(isOfType(row, 'adjustment') && (says(row, RETURN_DEBT_REDUCTION_NOTE) || says(row, COD_SHORT_SUPPLY_NOTE))),
  );
  const uncharged = total - chargedCents(gapRows);
  // Returned before money and credit are taken off, so that an overcharge keeps its own size.
  if (uncharged <= 0) return uncharged;

  const collected = sumCents(rows, (row) => (isClearedCheque(row) || isMoneyRow(row) ? sizeOf(row) : 0));
  const creditOffLedger = wholeCents(wholeCents(facts.useCreditAllocCents) - creditOnLedgerCents(rows));
  const { tendered, isPart } = tenderedAtCheckout(total, paid, facts.txnMetadata);
  const leftARest =
    isPart ||
    (tendered < total && tendered > collected) ||
    gapRows.some((row) => isOfType(row, 'debit') && says(row, LEGACY_PARTIAL_PAYMENT_NOTE_PREFIX));
  // Takes off the checkout money that no row shows. With a total of 10000, no charge and a part
  // payment of 6000 without a row, the gap is the 4000 left to pay; once a row shows the 6000,
  // this is 0 and the gap is the same.
  const tenderedShort = leftARest ? wholeCents(Math.min(tendered - collected, uncharged - creditOffLedger)) : 0;
  return wholeCents(uncharged - collected - tenderedShort - creditOffLedger);
}

function tenderedAtCheckout(total: number, paid: number, metadata: SaleMetadata | undefined) {
  const splitCash = wholeCents(metadata?.splitCashReceivedCents ?? metadata?.split_cash_received_cents);
  const received = wholeCents(metadata?.amountReceivedCents ?? metadata?.amountReceived);
  // Split cash goes before the amount received, which counts as a part payment when the sale is
  // marked partial, as a boolean or as text.
  const part = splitCash || (wordOf(String(metadata?.isPartial)) === 'true' ? received : 0);
  if (part > 0) return { tendered: part, isPart: true };
  // A sale marked as paid in full can still hold a smaller amount received: paid 10000 of 10000
  // with 7000 received gives 7000.
  return { tendered: paid >= total && received > 0 && received < total ? received : paid, isPart: false };
}
