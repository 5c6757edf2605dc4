import { type ReadDb, type SqlRow, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { onTurn } from '@/db/on-turn';
import { getOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import type { GateRole } from '@/lib/permissions/roles';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import {
  ALLOCATION_DECIDER_NEEDED_MESSAGE,
  ALLOCATION_MANUAL_RETRY_REASON,
  ALLOCATION_REVIEW_DECISION_REASON,
  canDecideOrphanPayment,
  describeOrderForCard,
  isOrphanPaymentReviewItem,
  type OrphanPaymentChoice,
  type OrphanPaymentDetails,
} from '@/lib/sync/review/allocation-review';
import { filledText } from '@/lib/values/server-row';
import { keepLocalAllocationAsCustomerCredit } from '@/services/receivables/refused-allocations';
import { localDataEvents } from '@/stores/local-data-events';

// A payment was put on an order that the server never got. An owner or manager says what happens to the money.

/** What the decision card shows. Whatever can't be found is left out of it. */
export async function loadOrphanPaymentDetails(
  db: ReadDb,
  payload: QueuePayload | null,
  lastError: string | null = null,
): Promise<OrphanPaymentDetails> {
  const idOf = (key: string) => filledText(payload?.[key]);
  const find = async (sql: string, id: string | null): Promise<SqlRow | null> =>
    id === null ? null : db.getFirstAsync(sql, [id]).catch(() => null);

  const saleId = idOf('sale_id');
  const customer = await find('SELECT name FROM customers WHERE id = ?', idOf('customer_id'));
  const payment = await find(
    'SELECT created_at, recorded_by FROM credit_transactions WHERE id = ?',
    idOf('credit_transaction_id'),
  );
  const collector = await find(
    'SELECT first_name, last_name, username FROM users WHERE id = ?',
    filledText(payment?.recorded_by) ?? idOf('recorded_by'),
  );
  const sale = await find('SELECT placed_at, created_at, total_cents FROM sales WHERE id = ?', saleId);
  const receipt = await find(
    `SELECT receipt_number FROM receipts WHERE transaction_id = ? AND deleted_at IS NULL
     ORDER BY generated_at DESC LIMIT 1`,
    saleId,
  );
  const outlet = await find('SELECT currency_code FROM stores WHERE id = ?', outletOf(payload));
  const currency = filledText(outlet?.currency_code);
  const needsDecider = lastError === ALLOCATION_DECIDER_NEEDED_MESSAGE;

  return {
    customerName: String(customer?.name ?? '').trim() || null,
    amountCents: Math.max(0, Math.round(Number(payload?.amount_cents)) || 0),
    currency,
    paidAt: filledText(payment?.created_at) ?? idOf('created_at'),
    collectorName: collector && personName(collector),
    orderLabel: describeOrderForCard({
      receiptNumber: filledText(receipt?.receipt_number),
      placedAt: filledText(sale?.placed_at) ?? filledText(sale?.created_at),
      totalCents: typeof sale?.total_cents === 'number' ? sale.total_cents : null,
      currency,
    }),
    balanceIncludesPayment: payment !== null,
    needsDecider,
    pendingChoice: needsDecider ? (decisionIn(payload)?.choice ?? null) : null,
  };
}

const outletOf = (payload: QueuePayload | null): string | null =>
  filledText(payload?.tenant_id) ?? filledText(payload?.store_id);

function personName({ first_name, last_name, username }: SqlRow): string | null {
  const parts = [first_name, last_name].map((part) => String(part ?? '').trim()).filter(Boolean);
  return parts.join(' ') || String(username ?? '').trim() || null;
}

function decisionIn(payload: QueuePayload | null): { id: string | null; choice: OrphanPaymentChoice | null } | null {
  const decision = parseQueuePayload(payload?.review_decision);
  if (!decision) return null;
  const choice = (['keep_as_credit', 'try_again'] as const).find((known) => known === decision.choice);
  return { id: filledText(decision.id), choice: choice ?? null };
}

/** The server wants an owner or manager behind the decision, and none is signed in here. The choice itself is kept. */
export async function markOrphanDecisionNeedsDecider(queueId: string, atMs: number = Date.now()): Promise<void> {
  await onTurn(`outbox:needs-decider:${queueId}`, (db) =>
    db.runAsync(
      `UPDATE sync_queue SET sync_status = 'failed', retry_policy_reason = 'needs_review', last_error = ?,
         last_conflict_at = ?, synced_at = NULL, processing_started_at = NULL
       WHERE id = ? AND entity_type = 'payment_allocations'`,
      [ALLOCATION_DECIDER_NEEDED_MESSAGE, new Date(atMs).toISOString(), queueId],
    ),
  );
}

/** Who decides. */
export interface OrphanPaymentActor {
  role: GateRole;
  userId: string | null | undefined;
}

/** False when the row isn't, or isn't any more, a payment that this choice can be made about. */
export async function resolveOrphanPayment(
  queueId: string,
  choice: OrphanPaymentChoice,
  actor: OrphanPaymentActor,
): Promise<boolean> {
  if (!canDecideOrphanPayment(actor.role)) throw new Error('Only an owner or manager can decide this.');
  const keepsCredit = choice === 'keep_as_credit';
  const outletId = await withLocalDb(async (db) => outletOf(parseQueuePayload((await readRow(db, queueId))?.payload)));
  const authorToken = await getOutboxAuthorToken(outletId, actor.userId).catch(() => null);

  const isDecided = await withDbTransaction(async (db, tx) => {
    const row = await readRow(db, queueId);
    const isWaiting = isOrphanPaymentReviewItem({ entityType: row?.entity_type ?? '', lastError: row?.last_error });
    if (!row || !isWaiting || row.sync_status !== 'failed') return false;
    const payload = parseQueuePayload(row.payload) ?? {};
    const waiting = row.last_error === ALLOCATION_DECIDER_NEEDED_MESSAGE ? decisionIn(payload) : null;
    // A decision that waits for an owner or manager can be confirmed, not changed.
    if (waiting && waiting.choice !== choice) return false;

    const decidedAt = nowIso();
    const decided = {
      ...payload,
      ...(keepsCredit && { status: 'reversed', updated_at: decidedAt }),
      review_decision: {
        id: waiting?.id ?? newId(),
        choice,
        decided_by: actor.userId ?? null,
        decided_role: String(actor.role).trim().toLowerCase(),
        decided_at: decidedAt,
        author_token: authorToken,
      },
    };
    await db.runAsync(
      `UPDATE sync_queue SET payload = ?, sync_status = 'pending', retry_policy_reason = ?, last_error = NULL,
         push_attempts = 0, processing_started_at = NULL, last_conflict_at = NULL WHERE id = ?`,
      [
        JSON.stringify(decided),
        keepsCredit ? ALLOCATION_REVIEW_DECISION_REASON : ALLOCATION_MANUAL_RETRY_REASON,
        queueId,
      ],
    );
    if (keepsCredit) await keepLocalAllocationAsCustomerCredit(row.entity_id, tx);
    return true;
  }, `outbox:orphan-payment:${queueId}`);
  if (isDecided && keepsCredit) {
    const tables = ['payment_allocations', 'sales'];
    localDataEvents.emit({ source: 'local-write', reason: 'allocation-kept-as-credit', tables });
  }
  return isDecided;
}

const readRow = (db: ReadDb, id: string) =>
  db.getFirstAsync<Pick<OutboxEntry, 'entity_type' | 'entity_id' | 'payload' | 'sync_status' | 'last_error'>>(
    'SELECT entity_type, entity_id, payload, sync_status, last_error FROM sync_queue WHERE id = ?',
    [id],
  );
