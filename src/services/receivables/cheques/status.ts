import type { CreditTransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { assertChequeClearScope } from '@/lib/receivables/cheque-clear-plan';
import {
  applyChequeRePresentation,
  applyChequeStatus,
  type ChequeActor,
  type ChequeDetails,
  chequeBounceKey,
  chequePresentationAttempt,
  chequeStatus,
  isRePresentedChequeAwaitingFirstClearance,
} from '@/lib/receivables/cheque-details';
import type { ChequeAction } from '@/lib/receivables/cheque-list';
import { writeLocally } from '@/services/local-write';
import { applyChequeAllocationStatus, planClearedChequeLines } from './clearance';
import { readCheque, saveCheque } from './stored-cheque';

export type { ChequeAction };

/** The cheque as the person saw it. It may have moved since, on another till or by a sync. */
export interface ChequeGuard {
  storeId: string;
  customerId: string;
  /** To present it again: the bounce that was on the screen. */
  bounceKey?: string | null;
  /** To clear it: the plan that was confirmed, and the presentation that it was made for. */
  fingerprint?: string;
  attemptId?: string | null;
}

const TABLES = [
  'customers',
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
  'sales',
  'transactions',
];

export function updateChequeStatus(
  id: string,
  action: ChequeAction,
  actor?: ChequeActor | null,
  guard?: ChequeGuard,
): Promise<CreditTransactionRow> {
  return writeLocally({ reason: 'cheque-status', tables: TABLES, label: `updateChequeStatus:${id}` }, async (write) => {
    const { row, details } = await readCheque(write.db, id);
    if (guard) assertChequeClearScope(row, guard.storeId, guard.customerId);
    assertStillAsSeen(details, action, guard);

    const at = nowIso();
    if (action === 'represent') {
      const attemptId = newId();
      return saveCheque(write, row, {
        details: applyChequeRePresentation(details, attemptId, at, actor),
        at,
        attemptId,
      });
    }
    if (chequeStatus(details) === action) return row;

    const lines = action === 'cleared' ? await planClearedChequeLines(write.db, row, guard?.fingerprint) : [];
    const saved = await saveCheque(write, row, { details: applyChequeStatus(details, action, at, actor), at });
    if (action !== 'deposited') {
      await applyChequeAllocationStatus(write, row, action, lines, isRePresentedChequeAwaitingFirstClearance(details));
    }
    return saved;
  });
}

function assertStillAsSeen(details: ChequeDetails | null, action: ChequeAction, guard?: ChequeGuard): void {
  if (action === 'represent' && (!guard?.bounceKey || guard.bounceKey !== chequeBounceKey(details))) {
    throw new Error('The cheque status changed. Reopen it to check the latest bounce.');
  }
  const namesAttempt = guard?.fingerprint !== undefined && guard.attemptId !== undefined;
  if (namesAttempt && guard.attemptId !== chequePresentationAttempt(details)) {
    throw new Error('The cheque was presented again. Reopen it to review the latest attempt.');
  }
}
