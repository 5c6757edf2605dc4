/*
 * Decides which debts a cheque pays when it clears, and keeps its shares in step with its status.
 * Planning comes first: the open debts and the balance give a list of lines, and nothing is
 * written. Those lines are then handed to the status step, which reverses the old shares before it
 * saves new ones.
 */
import type { ReadDb } from '@/db';
import type { CreditTransactionRow } from '@/db/schema/rows';
import {
  type ChequeClearPlan,
  ChequeClearPlanChangedError,
  chequeClearPlanFingerprint,
  planChequeClearance,
} from '@/lib/receivables/cheque-clear-plan';
import {
  chequeHasCleared,
  parseChequeDetails,
  type SaleOfCheque,
  saleOfCheque,
} from '@/lib/receivables/cheque-details';
import { CHEQUE_RESPLIT_NOTE } from '@/lib/receivables/shares';
import type { AllocationLine } from '@/lib/sales/allocation/oldest-first';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import type { LocalWrite } from '@/services/local-write';
import { listUnpaidCustomerOrders } from '../debt-lines';
import { hasShares } from '../shares/read';
import { persistPaymentAllocations, setAllocationsStatusForCreditTransaction } from '../shares/write';

/** What a cheque would pay if it cleared now. */
export async function computeChequeClearAllocation(
  cheque: {
    storeId: string;
    customerId: string;
    paymentCents: number;
    dueCents?: number | null;
    sale?: SaleOfCheque;
  },
  db?: ReadDb,
): Promise<ChequeClearPlan> {
  const open = await listUnpaidCustomerOrders(cheque.storeId, cheque.customerId, { db, chequeClears: true });
  return planChequeClearance(open, cheque.paymentCents, cheque.dueCents, cheque.sale);
}

/** Call it before the cheque counts as cleared. With a fingerprint, only the plan that the person saw will do. */
export async function planClearedChequeLines(
  db: ReadDb,
  cheque: CreditTransactionRow,
  fingerprint?: string,
): Promise<AllocationLine[]> {
  const { store_id: storeId } = cheque;
  const customerId = cheque.customer_id ?? '';
  // The ledger stores money received as a negative amount, so a row of -800 gives 800 to spread.
  const paymentCents = wholeCents(-signedCents(cheque.amount_cents));
  // A cheque that has cleared gets no lines, so clearing it again can't pay the debts twice.
  if (!storeId || paymentCents === 0 || chequeHasCleared(cheque.cheque_details)) return [];
  // Applied shares mean this money is already spent on debts, and a new plan would spend it again.
  if (await hasShares(db, cheque.id, { storeId, customerId, status: 'applied' })) {
    throw new Error('This uncleared cheque has applied allocations. Review its payment history before clearing.');
  }
  const customer = await db.getFirstAsync<{ cents: number | null }>(
    'SELECT credit_balance_cents AS cents FROM customers WHERE id = ? AND store_id = ?',
    [customerId, storeId],
  );
  if (!customer) throw new Error('Customer not found for this outlet.');

  const dueCents = signedCents(customer.cents);
  const sale = saleOfCheque(cheque.transaction_id, parseChequeDetails(cheque.cheque_details));
  const plan = await computeChequeClearAllocation({ storeId, customerId, paymentCents, dueCents, sale }, db);
  // Without a fingerprint the current plan is accepted as it is. The error carries the balance
  // just read, so the caller can show what is owed now.
  if (fingerprint !== undefined && fingerprint !== chequeClearPlanFingerprint(plan)) {
    throw new ChequeClearPlanChangedError(dueCents);
  }
  return plan.lines;
}

/** Makes the cheque's shares follow its new status. */
export async function applyChequeAllocationStatus(
  write: LocalWrite,
  cheque: CreditTransactionRow,
  status: 'cleared' | 'bounced' | 'cancelled',
  lines: readonly AllocationLine[] = [],
  reuseBouncedHolds = false,
): Promise<void> {
  const { id, store_id: storeId, customer_id: customerId } = cheque;
  if (!storeId || !customerId) return;
  // A bounce reverses shares of whatever status, so those of a cleared cheque are undone too.
  // Clearing and cancelling touch only the pending ones.
  await setAllocationsStatusForCreditTransaction(write, id, 'reversed', storeId, {
    ...(status !== 'bounced' && { onlyFromStatus: 'pending' }),
    ...(status === 'cleared' && { note: CHEQUE_RESPLIT_NOTE }),
  });
  if (status !== 'cleared') return;
  // Runs after the reversal, so the old holds and the new lines don't count side by side.
  await persistPaymentAllocations(write, {
    storeId,
    customerId,
    creditTransactionId: id,
    paymentType: 'payment',
    lines,
    recordedBy: cheque.recorded_by,
    reuseChequeHolds: true,
    reuseBouncedHolds,
  });
}
