import { ownerDisplayOrPool, territoryLabel } from '@/lib/rep-books/book';

/** Whoever can be in a sales rep's book, or in the pool. The walk-in customer is in none. Takes the outlet's id. */
export const IN_BOOKS = 'c.store_id = ? AND c.is_active = 1 AND COALESCE(c.is_default, 0) = 0 AND c.deleted_at IS NULL';

export const WITH_INSTITUTION = `LEFT JOIN institutions o
  ON o.id = c.institution_id AND COALESCE(c.party_type, 'person') = 'institution'`;

/** The owner, and the newest open cover with its rep. */
export const WITH_REPS = `LEFT JOIN users ou ON ou.id = c.primary_owner_id
  LEFT JOIN customer_service_covers cov ON cov.id = (
    SELECT newest.id FROM customer_service_covers newest
    WHERE newest.customer_id = c.id AND newest.store_id = c.store_id
      AND newest.ends_at IS NULL AND newest.deleted_at IS NULL
    ORDER BY newest.starts_at DESC LIMIT 1)
  LEFT JOIN users cu ON cu.id = cov.rep_user_id`;

export const BOOK_COLUMNS = `c.id, c.name, c.town, c.address, o.name AS institution_name, c.primary_owner_id,
  ou.first_name AS owner_first_name, ou.last_name AS owner_last_name, ou.username AS owner_username,
  cov.rep_user_id AS cover_rep_user_id,
  cu.first_name AS cover_first_name, cu.last_name AS cover_last_name, cu.username AS cover_username`;

type Column =
  | 'name'
  | 'town'
  | 'address'
  | 'institution_name'
  | 'primary_owner_id'
  | `owner_${'first_name' | 'last_name' | 'username'}`
  | `cover_${'rep_user_id' | 'first_name' | 'last_name' | 'username'}`;

export type BookColumns = Record<Column, string | null> & { id: string };

/** How every list of the books names a customer, their rep and whoever stands in. */
export function namesOf(row: BookColumns) {
  const coverRepUserId = row.cover_rep_user_id || null;
  const owner = { first_name: row.owner_first_name, last_name: row.owner_last_name, username: row.owner_username };
  const rep = { first_name: row.cover_first_name, last_name: row.cover_last_name, username: row.cover_username };
  return {
    name: row.institution_name?.trim() || row.name?.trim() || 'Customer',
    area: territoryLabel(row.town, row.address),
    ownerUserId: row.primary_owner_id || null,
    ownerName: ownerDisplayOrPool(row.primary_owner_id, owner),
    coverRepUserId,
    coverRepName: coverRepUserId && ownerDisplayOrPool(coverRepUserId, rep),
  };
}

export const countOf = (value: unknown): number => {
  const count = Number(value ?? 0);
  return Number.isFinite(count) ? count : 0;
};
