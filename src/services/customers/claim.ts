/*
 * Asks the server to assign a customer and copies the confirmed owner into the local row. The
 * request comes first and the local write only after a confirmed answer, so a refusal leaves
 * nothing to roll back here. A failed request is turned into a CustomerClaimError, whose kind lets
 * a caller tell a lost race from a missing right or a missing connection.
 */
import { CUSTOMER_ALREADY_CLAIMED } from '@/lib/customers/owner-book';
import { isOnline } from '@/lib/network';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { ApiError, apiClient } from '@/services/api';
import { triggerForegroundSync, writeLocally } from '@/services/local-write';
import { localDataEvents } from '@/stores/local-data-events';
import { type Customer, getCustomerById } from './read';

export class CustomerClaimError extends Error {
  override name = 'CustomerClaimError';

  constructor(
    readonly kind: 'offline' | 'forbidden' | 'not_found' | 'already_claimed' | 'failed',
    message: string,
  ) {
    super(message);
  }
}

export const isCustomerClaimError = (error: unknown): error is CustomerClaimError =>
  error instanceof CustomerClaimError;

const offlineError = () => new CustomerClaimError('offline', 'Assigning a customer needs a connection.');

/** Takes a customer from the pool into the signed-in rep's book. Only the server can say who was first. */
export async function claimCustomer(storeId: string, customerId: string): Promise<Customer> {
  if (!(await isOnline())) throw offlineError();
  const path = `/stores/${encodeURIComponent(storeId)}/customers/${encodeURIComponent(customerId)}/claim`;
  const answer = await apiClient.post(path, {}).catch(async (error: unknown) => {
    // The catch handler must throw again: if it returned, the code below would take its result for
    // the server's answer. After a lost race the sync is awaited first, so the caller hears of the
    // refusal once the new owner has had a chance to arrive.
    const refusal = claimErrorOf(error);
    if (refusal.kind === 'already_claimed') await showTheNewOwner();
    throw refusal;
  });
  const claimed = isRecord(answer) && isRecord(answer.data) ? answer.data : null;
  if (!claimed?.id) throw new CustomerClaimError('failed', 'The server did not return the claimed customer.');

  await applyServerCustomerOwnership(claimed);
  const customer = await getCustomerById(customerId);
  // The UPDATE changes no row when the customer isn't stored here, and that shows only at this
  // read.
  if (!customer) throw new CustomerClaimError('not_found', 'This customer is no longer on this device.');
  return customer;
}

function claimErrorOf(error: unknown): CustomerClaimError {
  const failed = new CustomerClaimError('failed', messageOr(error, 'Could not assign this customer.'));
  if (!(error instanceof ApiError)) return failed;
  // An ApiError without a status is treated like a missing connection.
  switch (error.statusCode) {
    case undefined:
      return offlineError();
    case 403:
      return new CustomerClaimError('forbidden', messageOr(error, 'You cannot claim this customer.'));
    case 404:
      return new CustomerClaimError('not_found', 'This customer is no longer in this store.');
    case 409:
      // Only this one code means a lost race. The payload's code goes before the error's reason,
      // and a 409 for another cause stays a plain failure.
      if ((error.payload?.code ?? error.reason) !== CUSTOMER_ALREADY_CLAIMED) return failed;
      return new CustomerClaimError('already_claimed', 'Another Sales Rep has just taken this customer.');
    default:
      return failed;
  }
}

async function showTheNewOwner(): Promise<void> {
  // A failed sync is only logged, so that it can't replace the refusal the caller is waiting for.
  await triggerForegroundSync().catch((error) => {
    console.warn('[customerService] Sync after claim conflict failed:', error);
  });
  localDataEvents.emit({ source: 'local-write', reason: CUSTOMER_ALREADY_CLAIMED, tables: ['customers'] });
}

/** Queues nothing: the server has the change already. */
export async function applyServerCustomerOwnership(server: ServerRow): Promise<void> {
  const id = String(server.id);
  // Without a numeric version COALESCE keeps the local one. The owner has no such fallback, so
  // null clears it, while created_by is filled only where it was empty.
  const version = typeof server.version === 'number' ? server.version : null;
  const label = `applyServerCustomerOwnership:${id}`;
  await writeLocally({ reason: 'customer-claim', tables: ['customers'], label, assertPolicy: false }, ({ db }) =>
    db.runAsync(
      `UPDATE customers SET primary_owner_id = ?, version = COALESCE(?, version), updated_at = COALESCE(?, updated_at),
         created_by = COALESCE(created_by, ?) WHERE id = ?`,
      [filledText(server.primary_owner_id), version, filledText(server.updated_at), filledText(server.created_by), id],
    ),
  );
}
