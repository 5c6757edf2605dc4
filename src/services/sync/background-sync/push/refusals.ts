import { withLocalDb } from '@/db';
import { isServerFaultPushError } from '@/db/faults/server-fault';
import { describeProductSaveError } from '@/lib/catalog/save-errors';
import { isTerminalReturnRejection, RETURN_CODES } from '@/lib/sales/return-codes';
import { isVoidStatus, saleRowIsReturn } from '@/lib/sales/void-rules';
import { type OutboxEntry, type OutboxRetryReason, queueRecordId } from '@/lib/sync/outbox/outbox-row';
import { ALLOCATION_PARENT_MISSING_SINCE_KEY } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import {
  classifyPaymentAllocationPushFailure,
  creditLimitPushNotice,
  isCodShortSupplySaleMissingResult,
  isDeciderUnverifiedResult,
  isInvalidLocalIdPushResult,
  isNeedsReviewPushRejection,
  isNonRetriablePushRejection,
  PRODUCT_KEPT_CODE,
} from '@/lib/sync/push/push-rejection';
import type { PushResult } from '@/lib/sync/push/push-result';
import { ALLOCATION_MANUAL_RETRY_REASON } from '@/lib/sync/review/allocation-review';
import { DEFAULT_CUSTOMER_CODE, isCustomerRemovalPayload } from '@/lib/sync/review/customer-merge';
import { isRecord } from '@/lib/values/guards';
import { filledText, readRecord } from '@/lib/values/server-row';
import { hasOpenOutbox, OPEN_ROW_SQL } from '@/services/local-write';
import { showKeptNotice } from '@/services/messages/kept-notice';
import {
  isShareTable,
  reconcilePaymentAllocationAfterPushReject,
  reconcilePaymentBalanceAllocationAfterPushReject,
  reconcileUseCreditAllocationAfterPushReject,
} from '@/services/receivables/refused-allocations';
import { compensateRejectedReturn } from '@/services/sales/rejected-return';
import {
  CATALOG_PERMISSION_DENIED_MESSAGE,
  deferCodShortSupplySaleMissing,
  isRecheckedType,
  syncService,
} from '@/services/sync/outbox';
import { localDataEvents } from '@/stores/local-data-events';
import { settleLedgerRefusal } from './ledger-refusals';
import { keepSaleAsItStands } from './refused-undoing';
import type { Settlement } from './types';
import { tellWhichSale } from './which-sale';

/** Settles a refusal that it knows, and leaves all others to the next one. */
type Settle = (row: OutboxEntry, result: PushResult, error: string) => Promise<Settlement | null>;

/** Settles a refused row as the sync cycle does. */
export async function settleRefusal(row: OutboxEntry, result: PushResult, error: string): Promise<Settlement> {
  for (const settle of SETTLEMENTS) {
    const settlement = await settle(row, result, error);
    if (settlement) return settlement;
  }
  await markRefused(row, result, error);
  return 'refused';
}

/** The ordinary mark. */
export async function markRefused(row: OutboxEntry, result: PushResult, error: string): Promise<void> {
  // Whoever has the right finds such rows by this text when they sign in.
  const isDenied = result.code === 'PERMISSION_DENIED' && isRecheckedType(row.entity_type);
  const told = row.entity_type === 'products' ? describeProductSaveError({ ...result, message: error }, error) : error;
  await syncService.markPushRejected(row.id, isDenied ? CATALOG_PERMISSION_DENIED_MESSAGE : told, {
    retryPolicyReason: retryReason(result),
  });
}

/** Refusals that go on until a person has changed something. */
const REVIEW_CODES = ['CREDIT_LIMIT', 'PHONE_CONFLICT', 'PRODUCT_PATCH_REJECTED', '23502', 'CUSTOMER_COVER_REQUIRED'];

function retryReason(result: PushResult): OutboxRetryReason | null {
  if (isNonRetriablePushRejection(result)) return 'non_retriable';
  if (isNeedsReviewPushRejection(result) || REVIEW_CODES.includes(result.code ?? '')) return 'needs_review';
  return result.code === 'SERIALIZATION_FAILURE' || isServerFaultPushError(result) ? 'server_fault' : null;
}

/** A payment's share on an order goes after its payment and its order; another till may still have them. */
export async function waitForPaymentOrOrder(row: OutboxEntry, result: PushResult): Promise<Settlement | null> {
  const isWait = classifyPaymentAllocationPushFailure(row.entity_type, result) === 'retry';
  if (!isWait || isDeciderUnverifiedResult(result)) return null;
  return waitForParent(row, result.error || 'Waiting for the payment or order to sync', {
    forcePark: row.retry_policy_reason === ALLOCATION_MANUAL_RETRY_REASON,
  });
}

async function waitForParent(
  row: OutboxEntry,
  error: string,
  options: { forcePark?: boolean; parkMessage?: string },
): Promise<Settlement> {
  const outcome = await syncService.markAllocationParentMissing(row.id, error, Date.now(), options);
  return outcome === 'parked' ? 'refused' : 'waiting';
}

const settleShare: Settle = async (row, result, error) => {
  const { entity_type: type } = row;
  if (!isShareTable(type)) return null;
  if (type === 'payment_allocations' && isDeciderUnverifiedResult(result)) {
    await syncService.markOrphanDecisionNeedsDecider(row.id);
    return 'refused';
  }
  if (result.retriable) {
    // Store credit waits for its sale; a share on the earlier balance has none, and waits for its payment.
    return waitForParent(
      row,
      error,
      type === 'use_credit_allocations' ? { parkMessage: PARENT_NOT_FOUND_MESSAGE } : {},
    );
  }

  // All kinds of shares are refused in the same words.
  const failure = classifyPaymentAllocationPushFailure('payment_allocations', result);
  if (!failure) return null;
  const isSettled = (failure === 'auto_credit' || result.server_row) && (await takeServersWord(row, result));
  if (isSettled && failure === 'auto_credit') {
    await syncService.markSynced(row.id);
    if (result.code === 'ALLOCATION_OVER_ORDER' && row.operation === 'create') await tellOfSecondPayment(row);
    return 'closed';
  }
  await syncService.markPushRejected(row.id, error, { retryPolicyReason: 'needs_review' });
  return 'refused';
};

/** The customer holds a receipt that says otherwise. */
async function tellOfSecondPayment({ payload }: OutboxEntry): Promise<void> {
  const { sale_id: saleId, amount_cents: cents } = parseQueuePayload(payload) ?? {};
  const which = await tellWhichSale(String(saleId), Number(cents));
  const message = `This was paid already when the payment of this till arrived. The money stays on the customer’s account. ${which}`;
  showKeptNotice({ title: 'Paid twice', message });
}

async function takeServersWord(row: OutboxEntry, { server_row: serverRow }: PushResult): Promise<boolean> {
  const { id, entity_type: type, entity_id: shareId, operation } = row;
  const reconcile =
    type === 'payment_allocations'
      ? reconcilePaymentAllocationAfterPushReject
      : reconcilePaymentBalanceAllocationAfterPushReject;
  try {
    if (type === 'use_credit_allocations') {
      return !serverRow && (await reconcileUseCreditAllocationAfterPushReject(shareId, { operation }));
    }
    await reconcile(shareId, { operation, serverRow });
    return true;
  } catch (error) {
    console.warn('[backgroundSync] refused allocation could not be settled; left for review', id, error);
    return false;
  }
}

const PARENT_NOT_FOUND_MESSAGE = "Needs review: the sale this belongs to couldn't be found.";

const settleUnready: Settle = async (row, result, error) => {
  if (isCodShortSupplySaleMissingResult(row.entity_type, result)) {
    const outcome = await deferCodShortSupplySaleMissing(row.id, result.error);
    return outcome === 'parked' ? 'refused' : 'waiting';
  }
  if (result.code === 'PRODUCT_PATCH_REJECTED' && (await isProductStillHere(row)))
    return waitForParent(row, error, { parkMessage: error });
  const isUnready = result.code === 'SALE_NOT_READY' || result.code === 'VOID_ORIGINAL_NOT_READY';
  return isUnready ? waitForParent(row, error, { parkMessage: PARENT_NOT_FOUND_MESSAGE }) : null;
};

/** The product was made here, and that failed on its way or waits. Its later changes went ahead. */
async function isProductStillHere({ entity_id }: OutboxEntry): Promise<boolean> {
  const creation = await withLocalDb((db) =>
    db.getFirstAsync(
      `SELECT 1 FROM sync_queue WHERE entity_type = 'products' AND entity_id = ? AND operation = 'create' AND ${OPEN_ROW_SQL}`,
      [entity_id],
    ),
  );
  return creation !== null;
}

const settleInvalidId: Settle = async (row, result, error) => {
  if (!isInvalidLocalIdPushResult(result)) return null;
  await syncService.markPushRejected(row.id, error);
  return 'needs_new_id';
};

/** Goods and money of a return have moved here already. Where the server will never take it, they move back. */
const settleReturn: Settle = async (row, result, error) => {
  if (row.entity_type !== 'transactions' || !isTerminalReturnRejection(result.code) || !isNewReturn(row)) return null;
  if (result.code === RETURN_CODES.SALE_NOT_FOUND && (await isSaleToCome(row)))
    return waitForParent(row, error, { parkMessage: PARENT_NOT_FOUND_MESSAGE });
  try {
    // Closed in the same step: a return that was taken back must not go out again and be accepted after all.
    await compensateRejectedReturn(queueRecordId(row.entity_type, row.entity_id), error, {
      inTransaction: (db) => syncService.markAllSynced(db, [{ row }]),
    });
  } catch (failed) {
    console.warn('[backgroundSync] refused return could not be taken back; left for review', row.id, failed);
    await syncService.markPushRejected(row.id, error, { retryPolicyReason: 'non_retriable' });
    return 'refused';
  }
  const { saleId, totalCents } = returnedSaleOf(row);
  const which = saleId ? ` ${await tellWhichSale(saleId, totalCents)}` : '';
  showKeptNotice({ title: 'Return not accepted', message: error + which });
  return 'closed';
};

function returnedSaleOf({ payload }: OutboxEntry): { saleId: string | null; totalCents?: number } {
  const given = readRecord(parseQueuePayload(payload)?.transaction);
  const saleId = filledText(readRecord(given?.metadata)?.originalTransactionId) ?? filledText(given?.payment_ref);
  return { saleId, ...(typeof given?.total_cents === 'number' && { totalCents: given.total_cents }) };
}

/**
 * The server was asked for the return of a sale that it has yet to get: that one failed on its way, or waits. Or the server
 * had it, came back from a copy, and gets it again from whichever till it was made at.
 */
async function isSaleToCome(row: OutboxEntry): Promise<boolean> {
  const queued = parseQueuePayload(row.payload);
  if (queued && ALLOCATION_PARENT_MISSING_SINCE_KEY in queued) return true;
  const sale = readRecord(queued?.transaction);
  const { saleId } = returnedSaleOf(row);
  if (saleId === null) return false;
  if (await hasOpenOutbox(['transactions'], [saleId, `${sale?.store_id}:${saleId}`])) return true;
  const sent = await withLocalDb((db) => db.getFirstAsync('SELECT 1 FROM sales WHERE id = ? AND synced = 1', [saleId]));
  return sent !== null;
}

/** A refused change of a return that the server has is no reason to take the return back. */
function isNewReturn({ operation, payload }: OutboxEntry): boolean {
  if (operation !== 'create') return false;
  const sale = parseQueuePayload(payload)?.transaction;
  return isRecord(sale) && saleRowIsReturn(readRecord(sale.metadata)?.type, sale.total_cents);
}

/** Another has handed it over or taken goods back, or whoever undid it may not. */
const settleUndoing: Settle = async (row, { code, sale_records: records }, error) => {
  if (!records || !isTerminalReturnRejection(code)) return null;
  const isCancel = row.entity_type === 'order_cancellations';
  const till = readRecord(parseQueuePayload(row.payload)?.transaction);
  if (!isCancel && !(row.operation === 'update' && isVoidStatus(till?.payment_status))) return null;
  await keepSaleAsItStands(row, records);
  const [title, message] = isCancel
    ? ['Cancel not accepted', `${error} The order stands.`]
    : ['Void not accepted', `${error} The sale stands.`];
  const which = await tellWhichSale(queueRecordId(row.entity_type, row.entity_id));
  showKeptNotice({ title, message: `${message} ${which}` });
  return 'closed';
};

/** Another outlet keeps the product. Here it is off the shelves already, and no retry would bring it back. */
const settleDeletion: Settle = async (row, { code }, error) => {
  if (code !== PRODUCT_KEPT_CODE) return null;
  await syncService.resolveReviewKeepServer(row.id);
  showKeptNotice({ title: 'Not deleted', message: `${error} It stays on sale here.` });
  return 'closed';
};

/** A counted product that matched: a server that takes no movement of 0 has missed nothing. */
const settleMatchedCount: Settle = async (row, result) => {
  if (row.entity_type !== 'inventory' || result.retriable || isServerFaultPushError(result)) return null;
  const { reference_type: reference, quantity_change: change } = parseQueuePayload(row.payload) ?? {};
  if (reference !== 'count' || change !== 0) return null;
  await syncService.markSynced(row.id);
  return 'closed';
};

const settleCustomer: Settle = async (row, result) => {
  const isWalkInRemoval =
    result.code === DEFAULT_CUSTOMER_CODE &&
    row.entity_type === 'customers' &&
    isCustomerRemovalPayload(row.operation, row.payload);
  if (isWalkInRemoval) {
    await syncService.dropLocalCustomerRemoval(row.id);
    return 'closed';
  }
  // The pull that follows brings the covers as they are now.
  if (result.code === 'CUSTOMER_COVER_REQUIRED') {
    const tables = ['customers', 'customer_service_covers'];
    localDataEvents.emit({ source: 'background-sync', reason: 'CUSTOMER_COVER_REQUIRED', tables });
  }
  return null;
};

const settleCreditLimit: Settle = async (row, result) => {
  const notice = creditLimitPushNotice(result);
  if (!notice) return null;
  await syncService.markPushRejected(row.id, notice, { retryPolicyReason: 'needs_review' });
  return 'refused';
};

const SETTLEMENTS: readonly Settle[] = [
  settleShare,
  settleUnready,
  settleInvalidId,
  settleReturn,
  settleUndoing,
  settleDeletion,
  settleMatchedCount,
  settleCustomer,
  settleLedgerRefusal,
  settleCreditLimit,
];
