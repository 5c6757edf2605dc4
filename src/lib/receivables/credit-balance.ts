import { readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';

/** A row of a customer's ledger, as far as its effect on the balance goes. */
export interface LedgerAmount {
  type?: unknown;
  amount_cents?: unknown;
  /** An object, or its JSON text. */
  cheque_details?: unknown;
}

export function chequeStatus(details: unknown): string | null {
  const status = readRecord(details)?.status;
  return (typeof status === 'string' && status.trim().toLowerCase()) || null;
}

/** The money on a cheque isn't real until the bank has cleared it. */
export const chequeAffectsBalance = (details: unknown): boolean => chequeStatus(details) === 'cleared';

/** Money that was received. What a cheque brings isn't real yet. */
export const isMoneyRow = ({ type }: { type?: unknown }): boolean => ['payment', 'mobile_money'].includes(wordOf(type));

export const isPaymentRow = (row: { type?: unknown }): boolean => isMoneyRow(row) || wordOf(row.type) === 'cheque';

/** What a ledger row adds to the customer's balance. */
export function creditRowBalanceAmount(row: LedgerAmount | null | undefined): number {
  if (!row || (row.type === 'cheque' && !chequeAffectsBalance(row.cheque_details))) return 0;
  const amount = Number(row.amount_cents);
  return Number.isFinite(amount) ? amount : 0;
}

/** How far the balance moves when a row is written, changed or taken away. */
export const chequeBalanceDelta = (
  before: LedgerAmount | null | undefined,
  after: LedgerAmount | null | undefined,
): number => creditRowBalanceAmount(after) - creditRowBalanceAmount(before);
