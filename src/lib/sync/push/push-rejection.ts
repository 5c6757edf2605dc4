import { isTerminalReturnRejection } from '@/lib/sales/return-codes';
import { ALLOCATION_DECIDER_UNVERIFIED_REASON } from '../review/allocation-review';
import { DEFAULT_CUSTOMER_CODE } from '../review/customer-merge';
import { isGateBWaitingPushResult } from './gate-b';
import type { PushResult } from './push-result';

// What kind of refusal the server gave. Each kind is settled in its own way.

type Answer = Partial<PushResult> | null | undefined;

const FINAL_REASONS: readonly unknown[] = ['after_revoke', 'after_suspend', 'permission_denied'];
const REVIEW_ERRORS: readonly unknown[] = ['sale_projection_rejected', 'Insufficient stock at location'];

/** The server's words to a change of somebody who was suspended or removed by then. */
export const AFTER_ACCESS_ENDED = 'This was done after the access to this outlet had ended.';
/** The device's own, where the server couldn't be asked. */
export const ACCESS_ENDED_UNSENT = 'Access ended — could not sync this change';

export const wasAfterAccess = (error: string): boolean => error === AFTER_ACCESS_ENDED || error === ACCESS_ENDED_UNSENT;

/** Refused for good: sending it again can't help. */
export function isNonRetriablePushRejection(result: Answer): boolean {
  if (!result) return false;
  return result.non_retriable === true || FINAL_REASONS.includes(result.reason) || result.code === 'PERMISSION_DENIED';
}

/** A person has to decide. Two errors say so by their text alone. */
export function isNeedsReviewPushRejection(result: Answer): boolean {
  if (!result || isNonRetriablePushRejection(result)) return false;
  return result.needs_review === true || result.retryable === false || REVIEW_ERRORS.includes(result.error);
}

/** The record's id was made up by an older version of the application; with a proper one the server takes it. */
export function isInvalidLocalIdPushResult(result: Answer): boolean {
  return result?.success !== true && result?.code === 'INVALID_LOCAL_ID' && result.retriable === true;
}

/** A deleted product that another outlet has, where its author may not delete it. */
export const PRODUCT_KEPT_CODE = 'PRODUCT_KEPT';

export const STORE_SESSION_MISMATCH_REASON = 'store_session_mismatch';

/** The change belongs to another outlet than the one whose session sent it. */
export function isStoreSessionMismatchResult(result: Answer): boolean {
  return result?.success !== true && result?.reason === STORE_SESSION_MISMATCH_REASON && result.retriable === true;
}

/** Refused allocations that settle themselves: the money stays on the customer's account. */
export const SELF_RESOLVING_ALLOCATION_CODES: readonly unknown[] = [
  'ALLOCATION_OVER_ORDER',
  'ALLOCATION_ORDER_CANCELLED',
  'ALLOCATION_OVER_PAYMENT',
];
export const SELF_RESOLVING_ALLOCATION_MESSAGES: readonly string[] = [
  'Allocation exceeds order remaining balance',
  'Order is cancelled or voided',
];
export const AUTO_RESOLVABLE_PARKED_ALLOCATION_MESSAGES: readonly string[] = [
  ...SELF_RESOLVING_ALLOCATION_MESSAGES,
  'Total allocated exceeds payment amount',
];

export type AllocationFailure = 'retry' | 'auto_credit' | 'review';

/** What to do about a payment's refused share on a sale; null when this says nothing about it. */
export function classifyPaymentAllocationPushFailure(
  entityType: string,
  result: PushResult | null | undefined,
): AllocationFailure | null {
  if (entityType !== 'payment_allocations' || !result || result.success) return null;
  if (isGateBWaitingPushResult(result)) return null;
  if (result.retriable) return 'retry';
  const isRejected = result.reason === 'allocation_rejected';
  if (isRejected && !result.server_row && SELF_RESOLVING_ALLOCATION_CODES.includes(result.code)) return 'auto_credit';
  return result.needs_review || isRejected ? 'review' : null;
}

/** The decision about a payment without its order was taken by somebody whom the server doesn't accept for it. */
export const isDeciderUnverifiedResult = (result: Answer): boolean =>
  result?.success !== true && result?.reason === ALLOCATION_DECIDER_UNVERIFIED_REASON;

export const COD_SHORT_SUPPLY_SALE_MISSING_REASON = 'cod_short_supply_sale_missing';
export const COD_SHORT_SUPPLY_SALE_MISSING_REVIEW_MESSAGE =
  "Needs review: the delivery order this short-supply adjustment belongs to couldn't be found.";

export function isCodShortSupplySaleMissingResult(entityType: string, result: Answer): boolean {
  return (
    entityType === 'credit_transactions' &&
    result?.success !== true &&
    result?.reason === COD_SHORT_SUPPLY_SALE_MISSING_REASON
  );
}

const CREDIT_LIMIT_MESSAGE = "This sale is over the credit limit. A manager has to raise the customer's limit.";

/** What to say when the server refused a sale for the customer's credit limit; null for any other answer. */
export function creditLimitPushNotice(result: Answer): string | null {
  if (result?.code !== 'CREDIT_LIMIT') return null;
  return result.error?.trim() || CREDIT_LIMIT_MESSAGE;
}

export const isStoreCreditRefusalCode = (code = ''): boolean =>
  code === 'WALK_IN_STORE_CREDIT' || code.startsWith('STORE_CREDIT_');

const ANY_TYPE_CODES = [
  'CUSTOMER_COVER_REQUIRED',
  'VERSION_CONFLICT',
  'SERIALIZATION_FAILURE',
  'SALE_NOT_READY',
  'VOID_ORIGINAL_NOT_READY',
];

const isCreditLimited = (result: PushResult) => creditLimitPushNotice(result) !== null;
const isAnything = () => true;

/** By type, the refusals that ask for more than a mark on the outbox row. */
const HANDLED_REFUSALS = new Map<string, (result: PushResult, code: string) => boolean>([
  ['payment_allocations', isAnything],
  ['use_credit_allocations', isAnything],
  ['payment_balance_allocations', isAnything],
  ['sales', isCreditLimited],
  ['transactions', (result, code) => isCreditLimited(result) || isTerminalReturnRejection(code)],
  ['order_cancellations', (_result, code) => isTerminalReturnRejection(code)],
  [
    'credit_transactions',
    (result, code) =>
      isCreditLimited(result) ||
      isStoreCreditRefusalCode(code) ||
      ['CHEQUE_CANCEL_REJECTED', 'CHEQUE_ATTEMPT_CONFLICT'].includes(code) ||
      ['cheque_attempt_replay', COD_SHORT_SUPPLY_SALE_MISSING_REASON].includes(result.reason ?? ''),
  ],
  ['customers', (_result, code) => [DEFAULT_CUSTOMER_CODE, 'PHONE_CONFLICT'].includes(code)],
  ['products', (_result, code) => ['PRODUCT_PATCH_REJECTED', '23502', PRODUCT_KEPT_CODE].includes(code)],
]);

/** True when the sync cycle settles this refusal itself: whoever else pushes leaves the row for it. */
export function mainPushHandlesRefusal({ entity_type }: { entity_type: string }, result: PushResult): boolean {
  const code = result.code ?? '';
  return (
    result.retriable === true ||
    result.retryable === true ||
    ANY_TYPE_CODES.includes(code) ||
    (HANDLED_REFUSALS.get(entity_type)?.(result, code) ?? false)
  );
}
