import { parseQueuePayload } from '../outbox/queue-payload';

/** Push refusals of a customer row. */
export const DEFAULT_CUSTOMER_CODE = 'DEFAULT_CUSTOMER';
export const CUSTOMER_MERGE_INVALID_CODE = 'CUSTOMER_MERGE_INVALID';

/** `consolidation_reason` of the deletes that fold an outlet's surplus walk-in customers into one. */
export const DUPLICATE_DEFAULT_MERGE_REASON = 'duplicate_default_customer';

export const CUSTOMER_MERGED_REVIEW_COPY =
  'This phone number was already saved for another customer at this shop. We combined them into one customer and moved this till’s sales and balance to that record.';

/** True for such a delete: nobody removed the walk-in customer. */
export function isDuplicateDefaultMergePayload(payload: unknown): boolean {
  const merge = parseQueuePayload(payload);
  const survivor = merge?.merge_into_customer_id;
  return (
    typeof survivor === 'string' &&
    survivor.trim() !== '' &&
    merge?.consolidation_reason === DUPLICATE_DEFAULT_MERGE_REASON
  );
}

/** True when the change takes the customer out of the shop's list. */
export function isCustomerRemovalPayload(operation: string, payload: unknown): boolean {
  if (operation === 'delete') return true;
  if (operation !== 'update' && operation !== 'upsert') return false;
  const customer = parseQueuePayload(payload);
  const isActive = customer?.is_active;
  return Boolean(customer?.deleted_at) || isActive === false || isActive === 0 || isActive === '0';
}

export function isCustomerMergedReview(text: string | null | undefined): boolean {
  return /CUSTOMER_MERGED|combined them into one customer/.test(text ?? '');
}

interface HasCustomer {
  customerId?: string | null;
}

/** The parts of a till that name a customer. */
export interface CartCustomers {
  pendingOrder?: HasCustomer | null;
  activeVisit?: HasCustomer | null;
  checkout?: HasCustomer | null;
  partnerPricing?: HasCustomer | null;
}

export interface ParkedCustomers {
  cart: Pick<CartCustomers, 'pendingOrder' | 'activeVisit'>;
  checkout?: HasCustomer | null;
}

export function repointCustomerId<Id extends string | null | undefined>(
  current: Id,
  loserId: string,
  winnerId: string,
): Id | string {
  return current === loserId ? winnerId : current;
}

/** The live till with the surviving customer in place of the one merged away. */
export function repointCartSnapshot<Cart extends CartCustomers>(cart: Cart, loserId: string, winnerId: string): Cart {
  const repointed = { ...cart };
  for (const part of ['pendingOrder', 'activeVisit', 'checkout', 'partnerPricing'] as const) {
    const named = cart[part];
    if (named) {
      repointed[part] = { ...named, customerId: repointCustomerId(named.customerId, loserId, winnerId) };
    }
  }
  return repointed;
}

export function repointParkedSession<Till extends ParkedCustomers>(
  till: Till,
  loserId: string,
  winnerId: string,
): Till {
  const { checkout } = repointCartSnapshot({ checkout: till.checkout }, loserId, winnerId);
  return { ...till, cart: repointCartSnapshot(till.cart, loserId, winnerId), checkout };
}
