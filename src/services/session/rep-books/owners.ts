/*
 * Finds the people behind customer ownership and gives each a display name. One query looks people
 * up by id; the other joins the store's current sales reps with everybody who still owns a
 * customer in the books, so that customers of a departed rep can still be found and handed on.
 */
import { withLocalDb } from '@/db';
import { ownerDisplayName } from '@/lib/customers/owner-book';
import { listSalesReps, type SalesRep } from '@/services/session/staff/sales-reps';
import { IN_BOOKS } from './sql';

export interface BookOwner extends SalesRep {
  /** No sales rep here any more: customers are only taken from them. */
  hasLeft: boolean;
}

interface UserName {
  id: string;
  first_name: string | null;
  last_name: string | null;
  username: string | null;
}

const personOf = ({ id, ...user }: UserName): SalesRep => ({ userId: id, displayName: ownerDisplayName(user) });

/** Also those who have left the team. */
export async function readPeople(ids: readonly string[]): Promise<SalesRep[]> {
  // The ids travel as one JSON array in a single parameter, so a long list needs no more
  // placeholders. An id without a user row is left out, and the result need not follow the order
  // of `ids`.
  const users = await withLocalDb((db) =>
    db.getAllAsync<UserName>(
      'SELECT id, first_name, last_name, username FROM users WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(ids)],
    ),
  );
  return users.map(personOf);
}

/** The sales reps, and whoever else still has customers. */
export async function listBookOwners(storeId: string): Promise<BookOwner[]> {
  // The left join keeps an owner whose user row is absent here. Customers in the pool yield a null
  // owner, which the comparison drops.
  const [reps, owners] = await Promise.all([
    listSalesReps(storeId),
    withLocalDb((db) =>
      db.getAllAsync<UserName>(
        `SELECT owner.id, u.first_name, u.last_name, u.username
         FROM (SELECT DISTINCT c.primary_owner_id AS id FROM customers c WHERE ${IN_BOOKS}) owner
         LEFT JOIN users u ON u.id = owner.id WHERE owner.id <> ''`,
        [storeId],
      ),
    ),
  ]);
  // If Mansa is a rep and both Esi and Mansa own customers, only Esi is added, with `hasLeft`
  // true. Reps keep their given order and come first.
  const others = owners
    .filter(({ id }) => !reps.some(({ userId }) => userId === id))
    .map((owner) => ({ ...personOf(owner), hasLeft: true }))
    .sort((a, b) => a.displayName.localeCompare(b.displayName));
  return [...reps.map((rep) => ({ ...rep, hasLeft: false })), ...others];
}
