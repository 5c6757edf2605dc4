import { isDebitRow } from '@/lib/receivables/sale-debt';
import { sumCents, wholeCents } from '../cents';
import { isStoreCreditAppliedDebit } from '../sale-charge';
import { CANCEL_REFUND_NOTE_PREFIX } from '../void-rules';
import { legCents, OWN_DEBT_KINDS, type UndoLeg } from './legs';

// What calling an order off does to its customer's account.

const CANCEL_CREDIT_NOTE_PREFIX = 'Store credit from cancelled';

interface LedgerRow {
  type?: string | null;
  amount_cents?: number | null;
  notes?: string | null;
}

/**
 * All that the order charged is taken back. The rest brings the account to where the cancel leaves it: money that is handed
 * out comes off it again, and money that the ledger never saw and the customer leaves goes onto it.
 */
export function cancelledAccount(ledger: readonly LedgerRow[], legs: readonly UndoLeg[]) {
  const charges = ledger.filter(({ type }) => type === 'debit' || type === 'adjustment');
  const chargedCents = wholeCents(sumCents(charges, ({ amount_cents }) => amount_cents ?? 0));
  const isOnAccount = ledger.some((row) => isDebitRow(row) && !isStoreCreditAppliedDebit(row));
  const reliefCents = legCents(legs, 'older_debt', 'store_credit', ...(isOnAccount ? OWN_DEBT_KINDS : []));
  return { chargedCents, restCents: chargedCents - reliefCents };
}

export const ORDER_CANCELLED_NOTE = 'Order cancelled:';
export const orderCancelledNote = (reason: unknown): string => `${ORDER_CANCELLED_NOTE} ${reason ?? ''}`;

export const cancelRestNote = (restCents: number, order: string): string =>
  `${restCents > 0 ? CANCEL_REFUND_NOTE_PREFIX : CANCEL_CREDIT_NOTE_PREFIX} order #${order}`;

export const isCancelRestNote = (notes: unknown): boolean =>
  [CANCEL_REFUND_NOTE_PREFIX, CANCEL_CREDIT_NOTE_PREFIX].some((prefix) => String(notes ?? '').startsWith(prefix));
