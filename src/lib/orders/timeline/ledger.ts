/*
 * Sorts a sale's ledger rows into kinds, adds up what was collected, and tidies the notes shown
 * beside them. The sums use sizeOf and so ignore the sign of an amount, while
 * isOrderCancelReversalRow depends on it. Nothing here keeps state between calls.
 */
import { chequeStatus, isMoneyRow } from '@/lib/receivables/credit-balance';
import { formatCreditNotes } from '@/lib/receivables/credit-notes';
import { isChangeDepositedToStoreCredit } from '@/lib/receivables/running-balance';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { isStoreCreditAppliedDebit } from '@/lib/sales/sale-charge';
import { trimmedText, wordOf } from '@/lib/values/words';
import type { LedgerTimelineRow } from './records';

export type LedgerRows = readonly LedgerTimelineRow[];

export const sizeOf = (of: { amountCents?: unknown }): number => Math.abs(signedCents(of.amountCents));

export const isOfType = (row: { type?: unknown }, ...types: string[]): boolean => types.includes(wordOf(row.type));

export const isClearedCheque = (row: LedgerTimelineRow): boolean =>
  isOfType(row, 'cheque') && chequeStatus(row.chequeDetails) === 'cleared';

/**
 * A cheque without a status falls back to an empty word and so counts as waiting, as does a status
 * that isn't listed here.
 */
export const isWaitingCheque = (row: LedgerTimelineRow): boolean =>
  isOfType(row, 'cheque') && !['cleared', 'cancelled', 'bounced'].includes(chequeStatus(row.chequeDetails) ?? '');

export const storeCreditAppliedCentsFromRows = (rows: LedgerRows): number =>
  sumCents(rows.filter(isStoreCreditAppliedDebit), sizeOf);

/**
 * A row that passes both tests is still added once. The check for kept change limits the money
 * test alone; a cleared cheque counts without it.
 */
export const ledgerCollectionTowardSaleCents = (rows: LedgerRows): number =>
  sumCents(
    rows.filter((row) => isClearedCheque(row) || (isMoneyRow(row) && !isChangeDepositedToStoreCredit(row))),
    sizeOf,
  );

/**
 * With a cap of 5000 and 6200 collected, the result is 5000.
 */
export const clearedPaidCentsFromLedger = (capCents: number, rows: LedgerRows): number =>
  Math.min(wholeCents(capCents), ledgerCollectionTowardSaleCents(rows));

export const linkedLedgerRowIds = (rows: LedgerRows): Set<string> => new Set(rows.map(({ id }) => id).filter(Boolean));

export function saleCancelMeta(row: Readonly<Record<string, unknown>> | null | undefined) {
  // An empty cancelled_at still wins over a filled cancelledAt, because ?? passes over null and
  // undefined alone.
  return {
    cancelledAt: trimmedText(row?.cancelled_at ?? row?.cancelledAt),
    cancelReason: trimmedText(row?.cancel_reason ?? row?.cancelReason),
  };
}

export function channelLabel(sale: { visitId?: string | null; saleChannel?: string | null }): string {
  // The visit is tested first, so a marketplace sale with a visitId is 'Field'.
  if (sale.visitId) return 'Field';
  return wordOf(sale.saleChannel).includes('marketplace') ? 'Online' : 'Till';
}

const CANCEL_NOTE = /^Order cancelled:/i;

export interface SignedRow {
  type?: unknown;
  notes?: string | null;
  amountCents?: unknown;
  amount_cents?: unknown;
}

/**
 * A cancel note on an amount of 0 or more doesn't make a reversal; isChargeLedgerRow then keeps
 * that adjustment as a charge.
 */
export const isOrderCancelReversalRow = (row: SignedRow): boolean =>
  isOfType(row, 'adjustment') &&
  CANCEL_NOTE.test(row.notes ?? '') &&
  signedCents(row.amountCents ?? row.amount_cents) < 0;

export function orderCancelReasonFromNotes(notes: string | null | undefined): string | null {
  const note = notes?.trim() ?? '';
  return CANCEL_NOTE.test(note) ? trimmedText(note.replace(CANCEL_NOTE, '')) : null;
}

export const isChargeLedgerRow = (row: LedgerTimelineRow): boolean =>
  isOfType(row, 'debit')
    ? !isStoreCreditAppliedDebit(row)
    : isOfType(row, 'adjustment') && !isOrderCancelReversalRow(row);

/** A row's note without the id of the sale whose story it stands in. */
export function formatOrderTimelineDetail(notes: string | null, saleId: string, isFullyPaid = false): string | null {
  const [text, id] = [formatCreditNotes(notes, saleId, isFullyPaid), saleId.trim()];
  if (!text || !id) return text || null;
  // Escaping lets an id with dots or brackets match literally. The pattern must stay without the u
  // flag, which rejects escapes such as \-.
  const anyCase = new RegExp(id.replace(/[^\w]/g, '\\$&'), 'gi');
  // A note that held nothing but the id would end up blank, so its text is then kept whole.
  return text.replace(anyCase, '').replace(/\s+/g, ' ').trim() || text;
}
