/*
 * Turns a sale's payment method and the cheque details in its metadata into words.
 * resolveCashChequeSplit settles whether cash and a cheque were combined;
 * displayedSalePaymentMethod and returnSheetTender build on its answer, and both read a split
 * without cash as a cheque alone. No state is kept between calls, so a label follows from the sale
 * passed in.
 */
import { codCollectedTenderFromSource } from '@/lib/orders/cod-tender';
import { chequeStatus } from '@/lib/receivables/credit-balance';
import { signedCents } from '@/lib/sales/cents';
import { isTenderId, TENDERS } from '@/lib/sales/tenders';
import { isRecord } from '@/lib/values/guards';
import { readRecord } from '@/lib/values/server-row';
import { trimmedText, wordOf } from '@/lib/values/words';
import { metadataOf } from './receipt-rules';

// A sale's tender in words, from its own header. Where the customer's ledger knows better, see ledger-tenders.ts.

export interface SaleTender {
  payment_method?: string | null;
  total_amount_cents?: number | null;
  metadata?: unknown;
}

export interface CashChequeSplit {
  cashCents: number;
  chequeCents: number;
  chequeLabel: string;
}

export interface ReturnSheetTender {
  label: string;
  statusNote: 'bounced' | 'cancelled' | 'not cleared' | null;
  cashBackNote: string | null;
}

export const CHEQUE_ISSUED_LABEL = 'Issued';
export const CHEQUE_DEPOSITED_LABEL = 'Deposited · awaiting clearance';
export const CHEQUE_BOUNCED_STATUS_LABEL = 'Cheque bounced';

const CLEARANCE_LABELS = new Map([
  ['cleared', 'Cheque cleared'],
  ['bounced', CHEQUE_BOUNCED_STATUS_LABEL],
  ['cancelled', 'Cheque cancelled'],
  ['deposited', CHEQUE_DEPOSITED_LABEL],
]);

export const chequeDetailsOf = (source: unknown): Record<string, unknown> | null =>
  isRecord(source) ? readRecord(source.cheque_details ?? source.chequeDetails) : null;

export function chequeLabel(details: unknown): string {
  const number = trimmedText(readRecord(details)?.cheque_number);
  return number ? `Cheque ${number}` : 'Cheque';
}

/**
 * An id that is no known tender prints with spaces for its underscores, and an empty one as a
 * dash. A sale paid on delivery also gets, in brackets, the tender it was collected in, once the
 * source tells it.
 */
export function formatSalePaymentMethodLabel(method: string | null | undefined, source?: unknown): string {
  const id = wordOf(method);
  if (id === 'cheque') return chequeLabel(chequeDetailsOf(source));
  const name = isTenderId(id) ? TENDERS[id].names.tile : id.replaceAll('_', ' ') || '—';
  const collected = id === 'cod' && codCollectedTenderFromSource(source);
  return collected ? `${name} (${TENDERS[collected].names.order})` : name;
}

export function resolveCashChequeSplit(sale: SaleTender): CashChequeSplit | null {
  const metadata = metadataOf(sale);
  const details = chequeDetailsOf(metadata);
  const total = signedCents(sale.total_amount_cents);
  const written = signedCents(details?.amount_cents);
  const method = wordOf(sale.payment_method);
  if (method === 'cheque') {
    const cashCents = signedCents(metadata.amountReceived ?? metadata.splitCashReceivedCents);
    // The amount written on the cheque wins over the remainder. Without one, a total of 10000 with
    // 4000 in cash leaves 6000 for the cheque, and cash above the total leaves 0.
    const chequeCents = written || Math.max(0, total - cashCents);
    return cashCents > 0 ? { cashCents, chequeCents, chequeLabel: chequeLabel(details) } : null;
  }
  // A sale filed as cash is split only if its cheque has a positive amount and the total is
  // positive. A cheque of 10000 on a total of 10000 gives a split with 0 in cash, where the branch
  // above gives null instead.
  if (method !== 'cash' || written <= 0 || total <= 0) return null;
  return { cashCents: Math.max(0, total - written), chequeCents: written, chequeLabel: chequeLabel(details) };
}

export function displayedSalePaymentMethod(
  payment_method: string | null | undefined,
  metadata: unknown,
  total_amount_cents?: number | null,
): string {
  const split = resolveCashChequeSplit({ payment_method, metadata, total_amount_cents });
  // Zero cash comes only from a sale filed as cash whose cheque covers the total. Without this
  // test it would be called cash.
  return split && split.cashCents <= 0 ? split.chequeLabel : formatSalePaymentMethodLabel(payment_method, metadata);
}

/** Null for a sale without a cheque. */
export function formatChequeClearanceStatus({ payment_method, metadata }: SaleTender): string | null {
  const details = chequeDetailsOf(metadata);
  if (!details && wordOf(payment_method) !== 'cheque') return null;
  // A status outside the map, or none at all, reads as issued.
  return CLEARANCE_LABELS.get(chequeStatus(details) ?? '') ?? CHEQUE_ISSUED_LABEL;
}

/** Goods paid by a cheque alone bring no cash back until the bank has paid it. */
export function returnSheetTender(sale: {
  paymentMethod?: string | null;
  totalCents?: number | null;
  metadata?: unknown;
}): ReturnSheetTender {
  const { paymentMethod, totalCents, metadata } = sale;
  const label = displayedSalePaymentMethod(paymentMethod, metadata, totalCents);
  const split = resolveCashChequeSplit({ payment_method: paymentMethod, total_amount_cents: totalCents, metadata });
  // The split outranks the method: a cash sale covered by its cheque counts as a cheque alone, and
  // a cheque sale with cash in it does not.
  const isChequeAlone = split ? split.cashCents <= 0 : wordOf(paymentMethod) === 'cheque';
  const status = chequeStatus(chequeDetailsOf(metadata));
  if (!isChequeAlone || status === 'cleared') return { label, statusNote: null, cashBackNote: null };
  // Deposited, unknown and absent statuses all become not cleared, so cash is held back unless the
  // cheque is known to be paid.
  const statusNote = status === 'bounced' || status === 'cancelled' ? status : 'not cleared';
  const what = { bounced: 'bounced', cancelled: 'was cancelled', 'not cleared': 'has not cleared' }[statusNote];
  return { label, statusNote, cashBackNote: `This cheque ${what}. No cash is handed back.` };
}
