/*
 * Builds the one snapshot of a sale that the return rules read, and works out how much of its
 * money counts as paid. A small field reader hides the spelling of keys, and lines, cheque rows
 * and the sale itself all go through it. Cheque figures come from the ledger rows if any are
 * cheques, else from the sale's own fields. The paid sum is then taken from the finished snapshot,
 * not from the raw record.
 */
import { chequeStatus } from '@/lib/receivables/credit-balance';
import { isRecord } from '@/lib/values/guards';
import { numberOr, readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { signedCents, wholeCents } from '../cents';

// A past sale in one form, whichever of its records it comes from and however that spells its keys.

function fieldsOf(value: unknown) {
  const record = isRecord(value) ? value : {};
  // Reads paymentMethod, then payment_method, and gives null if neither is set. Values such as 0,
  // false and '' are kept and don't fall through.
  return (key: string) => record[key] ?? record[key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)] ?? null;
}

export const isDefaultCustomerFlag = (value: unknown): boolean =>
  [true, 1, '1', 't', 'true'].some((yes) => yes === value);

/**
 * A conversion factor that is missing or 0 becomes 1, so a line is then counted in its base unit.
 */
export function normalizeSaleLine(line: unknown) {
  const field = fieldsOf(line);
  const selectedQuantity = numberOr(field('selectedQuantity'), numberOr(field('quantity'), 0));
  return {
    id: String(field('id') ?? ''),
    productId: field('productId'),
    productName: String(field('productName') ?? ''),
    selectedQuantity,
    conversionFactor: numberOr(field('conversionFactor'), 1) || 1,
    selectedUomId: field('selectedUomId'),
    selectedUomName: field('selectedUomName'),
    selectedUomAbbreviation: field('selectedUomAbbreviation'),
    unitPriceCents: signedCents(field('unitPriceCents')),
    subtotalCents: signedCents(field('subtotalCents')),
    taxCents: signedCents(field('taxCents')),
    discountCents: signedCents(field('discountCents')),
  };
}

/**
 * A higher rank is worse. A status not listed, such as 'pending', ranks 1.
 */
const UNCLEARED_RANKS: Record<string, number> = { bounced: 4, cancelled: 3, deposited: 2 };

/** The worst state among a sale's cheques speaks for them all. */
export function saleChequeFromLedgerRows(rows: unknown) {
  // A row without a type is taken for a cheque.
  const cheques = (Array.isArray(rows) ? rows : [])
    .map(fieldsOf)
    .filter((field) => ['', 'cheque'].includes(wordOf(field('type'))));
  // Null, unlike a summary of zeros, lets the snapshot fall back on the sale's own cheque fields.
  if (cheques.length === 0) return null;
  const summary = { chequeStatus: 'cleared', clearedChequeCents: 0, unclearedChequeCents: 0 };
  let worst = 0;
  for (const field of cheques) {
    // The spelling is made uniform because the ranks know 'cancelled' alone.
    const status = (chequeStatus(field('chequeDetails')) || 'pending').replace('canceled', 'cancelled');
    summary[status === 'cleared' ? 'clearedChequeCents' : 'unclearedChequeCents'] += Math.abs(
      signedCents(field('amountCents')),
    );
    const rank = UNCLEARED_RANKS[status] ?? 1;
    // A cleared cheque never replaces the status, and on a tie the later row wins. Cleared 3000
    // and bounced 2000 give 'bounced', with both sums kept apart.
    if (status !== 'cleared' && rank >= worst) [worst, summary.chequeStatus] = [rank, status];
  }
  return summary;
}

export function normalizeSaleSnapshot(sale: unknown) {
  const field = fieldsOf(sale);
  const metadata = fieldsOf(field('metadata'));
  const [paymentMethod, totalCents] = [wordOf(field('paymentMethod')), signedCents(field('totalCents'))];
  const details = readRecord(field('chequeDetails') ?? metadata('chequeDetails'));
  const chequeCents = signedCents(fieldsOf(details)('amountCents'));
  // A cash sale may carry a cheque for part of its total: 10000 with a cheque of 6000 means 4000
  // in cash.
  const besideCheque = paymentMethod === 'cash' && chequeCents > 0 ? totalCents - chequeCents : 0;
  // The first array wins even when it is empty, so items are not read beside an empty lines array.
  const lines = [field('lines'), field('items')].find(Array.isArray) ?? [];
  // An empty buyer status gives way to the till's. A sale without a customer id counts as walk-in,
  // whatever its flags say.
  return {
    id: String(field('id') ?? ''),
    paymentState: wordOf(field('buyerPaymentStatus') || field('paymentStatus')),
    buyerPaid: Boolean(field('buyerPaid')),
    fulfillmentStatus: wordOf(field('fulfillmentStatus')),
    paymentMethod,
    totalCents,
    amountPaidCents: signedCents(field('amountPaidCents') ?? field('amountReceivedCents')),
    ...(saleChequeFromLedgerRows(field('chequeLedgerRows')) ?? {
      chequeStatus: wordOf(field('chequeStatus') ?? (details && (details.status ?? 'pending'))),
      clearedChequeCents: wholeCents(field('clearedChequeCents')),
      unclearedChequeCents: wholeCents(field('unclearedChequeCents')),
    }),
    splitCashCents: wholeCents(
      paymentMethod === 'cheque' ? (metadata('amountReceived') ?? metadata('splitCashReceivedCents')) : besideCheque,
    ),
    walkIn:
      !String(field('customerId') ?? '').trim() ||
      field('walkIn') === true ||
      [field('isDefaultCustomer'), field('isDefault')].some(isDefaultCustomerFlag),
    storeFundsStatus: wordOf(field('storeFundsStatus')),
    escrowStatus: wordOf(field('escrowStatus')),
    payoutStatus: wordOf(field('payoutStatus')),
    lines: lines.map(normalizeSaleLine),
  };
}

export type ReturnSaleSnapshot = ReturnType<typeof normalizeSaleSnapshot>;

/**
 * The method alone isn't enough, since a cash sale can have a cheque beside it.
 */
export const hasCheque = (sale: ReturnSaleSnapshot): boolean =>
  sale.paymentMethod === 'cheque' || sale.chequeStatus !== '';

/** A cheque counts only once it has cleared. */
export function countedPaidCents(sale: ReturnSaleSnapshot): number {
  const { clearedChequeCents: cleared, unclearedChequeCents: uncleared, splitCashCents: split } = sale;
  const paid = wholeCents(sale.amountPaidCents);
  // A total of 0 or less sets no cap.
  const capped = (cents: number) => (sale.totalCents > 0 ? Math.min(cents, sale.totalCents) : cents);
  if (!hasCheque(sale)) return capped(paid);
  // With no cleared amount, a status of 'cleared' vouches for the paid figure; otherwise just the
  // cash part counts.
  if (cleared === 0) return sale.chequeStatus === 'cleared' ? capped(paid) : split;
  // The paid figure may include both cheque sums, the cleared one or neither, so the first
  // difference that isn't negative is taken as the cash. Paid 10000 with 6000 cleared and 1000
  // uncleared gives 3000, and 9000 counts.
  const beside = split || ([paid - cleared - uncleared, paid - cleared].find((cents) => cents >= 0) ?? paid);
  return capped(beside + cleared);
}
