import { insertOneRow, updateOneRow } from '@/db/one-row';
import type { PaymentBalanceAllocationRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { isEarlierBalanceLineId } from '@/lib/receivables/earlier-balance';
import { type ShareLine, usableLines } from '@/lib/receivables/settlement';
import {
  canReopenShare,
  nextShareVersion,
  reopenedShareNote,
  type ShareStatus,
  shareIdFor,
  withAppendedNote,
} from '@/lib/receivables/shares';
import { wordOf } from '@/lib/values/words';
import type { LocalWrite } from '@/services/local-write';
import { refreshSalePaidStateForAllocations } from '../sale-paid-state';

/** One on the earlier balance has no sale, and a table of its own. */
type Share = PaymentBalanceAllocationRow & { sale_id?: string };

const tableOf = (saleId: string | undefined) =>
  saleId === undefined ? 'payment_balance_allocations' : 'payment_allocations';

export interface SharesOfPayment {
  storeId: string;
  customerId: string;
  creditTransactionId: string;
  /** The type of the payment's ledger row. */
  paymentType: string;
  lines: readonly ShareLine[];
  recordedBy?: string | null;
  createdAt?: string;
  /** For a cheque that clears: a share that was set aside for it pays again, in place of a second one. */
  reuseChequeHolds?: boolean;
  /** Also one that an earlier bounce took back. */
  reuseBouncedHolds?: boolean;
}

/** Writes and queues the shares of one payment, and leaves the paid state of their sales to the caller. */
export async function insertPaymentAllocationRowsInTxn(write: LocalWrite, payment: SharesOfPayment): Promise<void> {
  if (payment.paymentType === 'cheque') {
    if (payment.lines.length > 0) console.warn('[paymentAllocation] Ignored allocation lines for an uncleared cheque');
    return;
  }
  const at = payment.createdAt ?? nowIso();
  for (const line of usableLines(payment.lines)) {
    const share = newShare(payment, line, at);
    const held = payment.reuseChequeHolds ? await findHeldShare(write, share) : null;
    if (held) {
      await reopenShare(write, held, line.amountCents, at, Boolean(payment.reuseBouncedHolds));
    } else {
      await insertOneRow(write.db, tableOf(share.sale_id), share);
      await queueShare(write, 'create', share);
    }
    write.touch([tableOf(share.sale_id)]);
  }
}

/** The same, and the sales show what they were paid. */
export async function persistPaymentAllocations(write: LocalWrite, payment: SharesOfPayment): Promise<void> {
  await insertPaymentAllocationRowsInTxn(write, payment);
  await refreshPaidSales(
    write,
    payment.storeId,
    usableLines(payment.lines).map((line) => line.saleId),
  );
}

export async function refreshPaidSales(write: LocalWrite, storeId: string, lineIds: readonly string[]): Promise<void> {
  const saleIds = lineIds.filter((id) => !isEarlierBalanceLineId(id));
  if (saleIds.length === 0) return;
  await refreshSalePaidStateForAllocations(storeId, saleIds, { tx: write.tx });
  write.touch(['sales', 'transactions']);
}

const newShare = (payment: SharesOfPayment, line: ShareLine, at: string) => ({
  id: line.id || shareIdFor(payment.creditTransactionId, line.saleId),
  store_id: payment.storeId,
  customer_id: payment.customerId,
  credit_transaction_id: payment.creditTransactionId,
  ...(!isEarlierBalanceLineId(line.saleId) && { sale_id: line.saleId }),
  amount_cents: line.amountCents,
  status: 'applied',
  recorded_by: payment.recordedBy ?? null,
  created_at: at,
  updated_at: at,
  deleted_at: null,
  version: 1,
});

/** The server calls the outlet of a share its tenant. */
function queueShare(write: LocalWrite, operation: 'create' | 'update', share: Omit<Share, 'server_note'>) {
  const { store_id, ...columns } = share;
  const payload = { ...columns, tenant_id: store_id };
  return write.enqueue({ entityType: tableOf(share.sale_id), entityId: share.id, operation, payload });
}

function findHeldShare({ db }: LocalWrite, like: Omit<Share, 'server_note'>): Promise<Share | null> {
  const sale = like.sale_id === undefined ? [] : [like.sale_id];
  return db.getFirstAsync<Share>(
    `SELECT * FROM ${tableOf(like.sale_id)} WHERE credit_transaction_id = ? AND store_id = ? AND customer_id = ?
       AND deleted_at IS NULL${sale.length > 0 ? ' AND sale_id = ?' : ''}`,
    [like.credit_transaction_id, like.store_id, like.customer_id, ...sale],
  );
}

async function reopenShare(write: LocalWrite, held: Share, cents: number, at: string, reuseBouncedHolds: boolean) {
  if (!canReopenShare(held, reuseBouncedHolds)) {
    throw new Error(
      'An earlier allocation is recorded as payment history. Review the customer’s payment history before clearing this cheque.',
    );
  }
  const changes = {
    amount_cents: cents,
    status: 'applied',
    server_note: withAppendedNote(held.server_note?.trim() ?? null, reopenedShareNote(held.amount_cents)),
    updated_at: at,
    version: nextShareVersion(held.version),
  };
  await updateOneRow(write.db, tableOf(held.sale_id), held.id, changes);
  await queueShare(write, 'update', { ...held, ...changes });
}

export interface ShareStatusChange {
  onlyFromStatus?: ShareStatus;
  /** Appended to the notes of each share that changes. */
  note?: string;
  /** For what the server never took: no version step, and nothing queued. */
  localOnly?: boolean;
}

/** Moves the shares of one payment. Those of sales that aren't on this device are left alone. */
export async function setAllocationsStatusForCreditTransaction(
  write: LocalWrite,
  paymentId: string,
  status: ShareStatus,
  storeId: string,
  { onlyFromStatus, note, localOnly }: ShareStatusChange = {},
): Promise<void> {
  const now = nowIso();
  const moving = (await readSharesOfPayment(write, paymentId, storeId)).filter(
    (share) => wordOf(share.status) !== status && (!onlyFromStatus || wordOf(share.status) === onlyFromStatus),
  );
  for (const share of moving) {
    const changes = {
      status,
      server_note: withAppendedNote(share.server_note, note),
      updated_at: now,
      version: localOnly ? share.version : nextShareVersion(share.version),
    };
    await updateOneRow(write.db, tableOf(share.sale_id), share.id, changes);
    if (!localOnly) await queueShare(write, 'update', { ...share, ...changes });
    write.touch([tableOf(share.sale_id)]);
  }
  // A pending share never paid anything, so taking it back changes no sale.
  if (onlyFromStatus === 'pending' && status === 'reversed') return;
  await refreshPaidSales(
    write,
    storeId,
    moving.flatMap((share) => share.sale_id ?? []),
  );
}

async function readSharesOfPayment({ db }: LocalWrite, paymentId: string, storeId: string): Promise<Share[]> {
  const read = (table: string, condition = '') =>
    db.getAllAsync<Share>(
      `SELECT share.* FROM credit_transactions payment CROSS JOIN ${table} share ON share.credit_transaction_id = payment.id
       WHERE payment.id = ?1 AND payment.store_id = ?2 AND share.store_id = ?2 AND share.customer_id = payment.customer_id
         AND share.deleted_at IS NULL ${condition}`,
      [paymentId, storeId],
    );
  const saleIsHere = `AND EXISTS (SELECT 1 FROM sales sale WHERE sale.id = share.sale_id AND sale.store_id = ?2
    AND sale.customer_id = share.customer_id)`;
  return [...(await read('payment_allocations', saleIsHere)), ...(await read('payment_balance_allocations'))];
}
