/*
 * Adds a user without a membership and a pending cashier invitation for them, open for thirty days
 * from now.
 */
import type { StoreRow } from '../data/rows';
import type { Writer } from '../data/store';
import { addUser, INVITED } from './people';
import { Random } from './random';

const OPEN_FOR_MS = 30 * 86_400_000;

/** Somebody who has an account and no outlet yet. */
export function inviteCashier(write: Writer, outlet: StoreRow, now: Date): void {
  // A fixed seed of its own leaves the draws of other demo code as they are.
  const random = new Random(2310);
  write.put('store_invitations', {
    id: random.id(),
    store_id: outlet.id,
    invitee_user_id: addUser(write, random, INVITED, 'cashier').id,
    inviter_user_id: outlet.owner_id,
    role: 'cashier',
    status: 'pending',
    expires_at: new Date(now.getTime() + OPEN_FOR_MS).toISOString(),
  });
}
