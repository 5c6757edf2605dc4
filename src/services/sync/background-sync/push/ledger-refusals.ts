import { CHEQUE_TAKEN_TWICE_ADVICE } from '@/lib/receivables/cheque-details';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isStoreCreditRefusalCode } from '@/lib/sync/push/push-rejection';
import type { PushResult } from '@/lib/sync/push/push-result';
import { readRecord } from '@/lib/values/server-row';
import { showKeptNotice } from '@/services/messages/kept-notice';
import { syncService } from '@/services/sync/outbox';
import { adoptServerChequeAfterRejectedCancel, adoptServerChequeLifecycle } from './refused-cheque';
import { refusedStoreCreditAlert, reopenRefusedStoreCreditSpend } from './refused-store-credit';
import type { Settlement } from './types';

/** Cheques that the server sees otherwise, and store credit that it doesn't grant, are put right here. */
export async function settleLedgerRefusal(row: OutboxEntry, result: PushResult): Promise<Settlement | null> {
  if (row.entity_type !== 'credit_transactions') return null;
  const isSettled = (await settleCheque(row, result)) || (await settleStoreCredit(row, result));
  if (!isSettled) return null;
  await syncService.markSynced(row.id);
  return 'closed';
}

async function settleCheque(row: OutboxEntry, { code, reason, row: saved, server_row }: PushResult): Promise<boolean> {
  // Left for somebody to decide, who has to hear of it while the customer can still be asked.
  if (code === 'DUPLICATE_CHEQUE') {
    const number = readRecord(parseQueuePayload(row.payload)?.cheque_details)?.cheque_number;
    showKeptNotice({ title: `Cheque ${number ?? ''} was taken twice`, message: CHEQUE_TAKEN_TWICE_ADVICE });
  }
  const serverRow = saved ?? server_row;
  if (!serverRow) return false;
  if (code === 'CHEQUE_CANCEL_REJECTED') {
    await adoptServerChequeAfterRejectedCancel(row.entity_id, serverRow);
    return true;
  }
  if (code !== 'CHEQUE_ATTEMPT_CONFLICT' && reason !== 'cheque_attempt_replay') return false;
  const queuedDetails = parseQueuePayload(row.payload)?.cheque_details;
  await adoptServerChequeLifecycle(row.entity_id, serverRow, { queuedDetails });
  return true;
}

async function settleStoreCredit(row: OutboxEntry, { code = '' }: PushResult): Promise<boolean> {
  if (!isStoreCreditRefusalCode(code)) return false;
  const payload = parseQueuePayload(row.payload);
  const refusal = {
    code,
    creditTransactionId: row.entity_id,
    saleId: String(payload?.transaction_id ?? ''),
    amountCents: typeof payload?.amount_cents === 'number' ? payload.amount_cents : null,
  };
  // Closed in the same step: credit that has become a debt must not go out again and be granted after all.
  const reopened = await reopenRefusedStoreCreditSpend(refusal, {
    inTransaction: (db) => syncService.markAllSynced(db, [{ row }]),
  });
  if (!reopened) return false;
  if (!reopened.alreadyReopened) {
    showKeptNotice({ title: 'Store credit', message: refusedStoreCreditAlert(reopened) });
  }
  return true;
}
