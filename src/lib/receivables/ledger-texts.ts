/*
 * Turns ledger rows into short texts and weaves uses of store credit into the list of rows. The
 * texts come from the status of a cheque or an allocation, and an unknown status yields no text.
 */
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { wordOf } from '@/lib/values/words';
import { chequeStatus, type LedgerAmount } from './credit-balance';
import { timeOf } from './running-balance';

// How single rows of a customer's ledger read on a screen.

export function creditOrderCode(saleId: string | null | undefined): string {
  const reference = saleId ? formatShortOrderReference(saleId) : '';
  return reference ? `#${reference}` : '';
}

const WAITING = 'Not counted in Due until the bank clears it.';
const CHEQUE_NOTES: Readonly<Record<string, string>> = {
  pending: WAITING,
  deposited: WAITING,
  bounced: 'Bounced. Never counted in Due.',
  cancelled: 'Cancelled. Never counted in Due.',
};

export const creditChequeNote = (row: LedgerAmount): string | null =>
  (row.type === 'cheque' && CHEQUE_NOTES[chequeStatus(row.cheque_details) ?? '']) || null;

/**
 * A bounced cheque is named as the cause before the server's note is looked at. Only the last text
 * promises that the money stays as account credit, so a note from the server suppresses it.
 */
export function allocationLineStatusSuffix(status: unknown, ofCheque?: unknown, serverNote?: string | null): string {
  if (wordOf(status) === 'pending') return ' (pending)';
  if (wordOf(status) !== 'reversed') return '';
  if (wordOf(ofCheque) === 'bounced') return ' (cheque bounced, reversed)';
  return serverNote?.trim() ? ' (not applied)' : ' (reversed, not applied, kept as account credit)';
}

type CreditFeedItem<Row, Group> = { kind: 'single'; transaction: Row } | { kind: 'use_credit'; group: Group };

/** Ledger rows, given newest first, with the uses of store credit between them. */
export function mergeCreditHistoryFeed<Row extends { created_at: string | null }, Group extends { createdAt: string }>(
  rows: readonly Row[],
  groups: readonly Group[],
): CreditFeedItem<Row, Group>[] {
  // Sorted as a copy, because taking groups out below empties this array.
  const waiting = [...groups].sort((a, b) => timeOf(b.createdAt) - timeOf(a.createdAt));
  const take = (count: number) => waiting.splice(0, count).map((group) => ({ kind: 'use_credit' as const, group }));
  const feed = rows.flatMap((transaction): CreditFeedItem<Row, Group>[] => {
    // Groups newer than the row go before it. With groups at 12:00 and 10:00 and a row at 11:00,
    // the first comes out, then the row, and the other waits. Equal times put the row first.
    const firstOlder = waiting.findIndex((group) => timeOf(group.createdAt) <= timeOf(transaction.created_at));
    return [...take(firstOlder < 0 ? waiting.length : firstOlder), { kind: 'single', transaction }];
  });
  // What is left is no newer than the last row.
  return [...feed, ...take(waiting.length)];
}
