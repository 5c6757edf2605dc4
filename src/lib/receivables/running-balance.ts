/*
 * Adds up a customer's ledger to find what they owed after each row, then attaches those balances
 * to history events and words them for labels. Rows are sorted by the moment they take effect,
 * summed into an index, and the end of that sum is compared with the saved balance before the
 * figures are used. Above 0 the customer owes, below 0 they have store credit. The last functions
 * recognise change that was kept as store credit, so that a share of a payment can be matched with
 * it.
 */
import { isMoneyRow } from '@/lib/receivables/credit-balance';
import { signedCents, sumCents } from '@/lib/sales/cents';
import { CHANGE_TO_CREDIT_NOTE_PREFIX } from '@/lib/sales/recording/ledger-rows';
import { wordOf } from '@/lib/values/words';
import { chequeClearedInstant, parseChequeDetails } from './cheque-details';
import { chequeAffectsBalance, creditRowBalanceAmount } from './credit-balance';

// What a customer owed after each row of their ledger.

export interface BalanceRow {
  id: string;
  createdAt: string | null;
  amountCents: number;
  type: string;
  chequeDetails: unknown;
}

export interface CustomerBalanceIndex {
  afterByCreditTransactionId: Map<string, number>;
  finalCents: number;
}

/**
 * A missing or unreadable date becomes 0, so it sorts first. NaN would make the sort order
 * unpredictable.
 */
export const timeOf = (instant: string | null | undefined): number => Date.parse(instant ?? '') || 0;

export const creditRowMovesBalance = (row: { type?: unknown; cheque_details?: unknown }): boolean =>
  row.type !== 'cheque' || chequeAffectsBalance(row.cheque_details);

/** A cheque enters the balance when it cleared, not when it was handed over. */
export function effectiveInstant(row: Pick<BalanceRow, 'type' | 'createdAt' | 'chequeDetails'>): string | null {
  const hasCleared = row.type === 'cheque' && chequeAffectsBalance(row.chequeDetails);
  // A cleared cheque without a known clearing time falls back to its creation time, as does each
  // row that is not a cleared cheque.
  return (hasCleared && chequeClearedInstant(parseChequeDetails(row.chequeDetails))) || row.createdAt;
}

export function buildCustomerBalanceIndex(rows: readonly BalanceRow[]): CustomerBalanceIndex {
  // Ties on the effective time go to the creation time and then to the id, so the same rows give
  // the same balances whatever order they arrive in. A cheque taken on Monday and cleared on
  // Thursday comes after Wednesday's payment.
  const inOrder = rows
    .map((row) => ({ row, at: timeOf(effectiveInstant(row)), made: timeOf(row.createdAt) }))
    .sort((a, b) => a.at - b.at || a.made - b.made || (a.row.id < b.row.id ? -1 : 1));
  const afterByCreditTransactionId = new Map<string, number>();
  let finalCents = 0;
  for (const { row } of inOrder) {
    const { type, amountCents: amount_cents, chequeDetails: cheque_details } = row;
    // Effects of 5000 and then -2000 store 5000 for the first row and 3000 for the second, which
    // is also the final figure.
    finalCents += creditRowBalanceAmount({ type, amount_cents, cheque_details });
    afterByCreditTransactionId.set(row.id, finalCents);
  }
  return { afterByCreditTransactionId, finalCents };
}

/** A running balance that doesn't end at the saved one is never shown. */
export function creditBalanceAfterById(
  rows: readonly BalanceRow[],
  savedBalanceCents: number | null | undefined,
): Map<string, number> | null {
  // Without rows or a saved balance there is nothing to check against, so the answer is null. A
  // saved balance of 0 is a real one and is compared.
  if (rows.length === 0 || savedBalanceCents == null) return null;
  const index = buildCustomerBalanceIndex(rows);
  // Each figure includes all the rows before it, so one absent row could falsify many. A mismatch
  // therefore withholds the whole map.
  return index.finalCents === signedCents(savedBalanceCents) ? index.afterByCreditTransactionId : null;
}

interface LedgerEvent {
  kind: string;
  creditTransactionId?: string | null;
  settlementMode?: string | null;
  tenderKey?: string | null;
  chequeCreditTransactionId?: string | null;
  chequeStatus?: string | null;
}

/**
 * Reversing a share doesn't count, as shares never move the balance. A cheque is known by its
 * tender or by its link to a cheque row, and counts only once cleared.
 */
function movedBalance(event: LedgerEvent): boolean {
  if (event.kind === 'charge_reversed' || event.kind === 'ledger_charge') return true;
  if (event.kind !== 'tender_payment' || event.settlementMode === 'allocation.reversed') return false;
  const isCheque = event.tenderKey === 'cheque' || Boolean(event.chequeCreditTransactionId);
  return !isCheque || wordOf(event.chequeStatus) === 'cleared';
}

export function annotateCustomerBalances<Event extends LedgerEvent>(
  events: readonly Event[],
  index: CustomerBalanceIndex | null | undefined,
  savedBalanceCents?: number | null,
): (Event & { customerBalanceAfterCents?: number })[] {
  // Unlike creditBalanceAfterById, this goes on when no saved balance is given. On a mismatch the
  // events come back without balances, in a new array.
  if (!index || (savedBalanceCents != null && signedCents(savedBalanceCents) !== index.finalCents)) return [...events];
  return events.map((event) => {
    // Tested against undefined because 0 is a valid balance: the account was settled.
    const after = index.afterByCreditTransactionId.get(event.creditTransactionId ?? '');
    return after !== undefined && movedBalance(event) ? { ...event, customerBalanceAfterCents: after } : event;
  });
}

type MoneyText = (cents: number) => string;

/**
 * Credit is negated before formatting, so -1500 is worded as a positive amount followed by
 * "credit".
 */
function standing(cents: number, money: MoneyText): string {
  if (cents === 0) return 'settled';
  return cents > 0 ? `Due ${money(cents)}` : `${money(-cents)} credit`;
}

export const accountBalanceAfterLabel = (cents: number, money: MoneyText, afterClearing = false): string =>
  `Balance after${afterClearing ? ' it cleared' : ''}: ${standing(cents, money)}`;

export const customerBalanceAfterLabel = (cents: number, money: MoneyText): string =>
  `Customer account after this: ${standing(cents, money)}`;

export const CHANGE_DEPOSITED_TO_STORE_CREDIT_PREFIX = CHANGE_TO_CREDIT_NOTE_PREFIX;

interface NotedRow {
  type?: unknown;
  notes?: unknown;
  amountCents?: unknown;
}

export const isChangeDepositedToStoreCredit = (row: NotedRow): boolean =>
  isMoneyRow(row) && wordOf(row.notes).startsWith(CHANGE_DEPOSITED_TO_STORE_CREDIT_PREFIX.toLowerCase());

const sizeOf = (row: NotedRow) => Math.abs(signedCents(row.amountCents));

/**
 * Sizes are unsigned, so a row of -500 matches a share of 500. Zeros are dropped, or an empty
 * share would match an empty row.
 */
export const changeDepositedToStoreCreditAmounts = (rows: readonly NotedRow[]): Set<number> =>
  new Set(rows.filter(isChangeDepositedToStoreCredit).map(sizeOf).filter(Boolean));

export const changeDepositedToStoreCreditCents = (rows: readonly NotedRow[]): number =>
  sumCents(rows.filter(isChangeDepositedToStoreCredit), sizeOf);

/**
 * The match is on the amount alone: the share must equal one whole change row, not a part of it or
 * a sum of several.
 */
export const isChangeDepositedToStoreCreditAllocationCounterpart = (share: {
  amountCents: unknown;
  ledgerRows: readonly NotedRow[];
}): boolean => changeDepositedToStoreCreditAmounts(share.ledgerRows).has(sizeOf(share));
