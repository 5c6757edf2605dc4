import { withLocalDb } from '@/db';
import { isSalesRepJob } from '@/lib/access/job-roles';
import { isNotFound } from '@/lib/api/api-error';
import {
  CUSTOMER_COVER_REQUIRED,
  isCustomerCoverRequiredError,
  isCustomerInSalesRepBook,
  isUnclaimedCustomer,
  ownerDisplayName,
} from '@/lib/customers/owner-book';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import { isRecord } from '@/lib/values/guards';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { getStoreMembershipRole } from '@/services/access/permissions/membership-role';
import { ApiError, apiClient } from '@/services/api';
import { type LocalWrite, triggerForegroundSync, writeLocally } from '@/services/local-write';
import { localDataEvents } from '@/stores/local-data-events';
import type { Customer } from './read';

// Who stands in for a sales rep, and whose book a customer is in. The server decides; its answers are copied here.

export const CUSTOMER_BOOK_TABLES = ['customers', 'customer_service_covers'];

export interface Cover {
  id: string;
  store_id: string;
  customer_id: string;
  rep_user_id: string;
  starts_at: string | null;
  reason: string | null;
}

interface CustomerAt {
  storeId: string;
  customerId: string;
}

const OPEN = 'v.store_id = ? AND v.ends_at IS NULL AND v.deleted_at IS NULL';
const WITH_CUSTOMER = 'customer_service_covers v JOIN customers c ON c.id = v.customer_id';

const list = <Row>(sql: string, params: string[]) => withLocalDb((db) => db.getAllAsync<Row>(sql, params));

const openCovers = (condition: string, params: string[]) =>
  list<Cover>(`SELECT v.* FROM customer_service_covers v WHERE ${OPEN} ${condition}`, params);

export const listOpenCoversForStore = (storeId: string) => openCovers('', [storeId]);

export const listOpenCoversForCustomer = (storeId: string, customerId: string) =>
  openCovers('AND v.customer_id = ?', [storeId, customerId]);

export const listOpenCoversForRep = (storeId: string, repUserId: string) =>
  openCovers('AND v.rep_user_id = ?', [storeId, repUserId]);

export async function listCoveredCustomerIds(storeId: string, repUserId: string): Promise<Set<string>> {
  const rows = await list<{ id: string }>(
    `SELECT c.id FROM ${WITH_CUSTOMER} WHERE ${OPEN} AND v.rep_user_id = ? AND COALESCE(c.is_default, 0) = 0`,
    [storeId, repUserId],
  );
  return new Set(rows.map(({ id }) => id));
}

export async function listLeaveOwnerIds(storeId: string): Promise<Set<string>> {
  const rows = await list<{ id: string }>(
    `SELECT c.primary_owner_id AS id FROM ${WITH_CUSTOMER}
     WHERE ${OPEN} AND c.deleted_at IS NULL AND c.primary_owner_id IS NOT NULL`,
    [storeId],
  );
  return new Set(rows.map(({ id }) => id));
}

export async function listCoveringOwners(storeId: string, repUserId: string) {
  const owners = await list<Record<'id' | 'first_name' | 'last_name' | 'username', string | null>>(
    `SELECT DISTINCT c.primary_owner_id AS id, u.first_name, u.last_name, u.username
     FROM ${WITH_CUSTOMER} LEFT JOIN users u ON u.id = c.primary_owner_id
     WHERE ${OPEN} AND v.rep_user_id = ? AND c.deleted_at IS NULL AND COALESCE(c.is_default, 0) = 0
     ORDER BY COALESCE(u.first_name, u.username, '')`,
    [storeId, repUserId],
  );
  return owners.map((owner) => ({
    ownerUserId: owner.id,
    displayName: owner.id ? ownerDisplayName(owner) : 'Store pool',
  }));
}

export async function canViewerOpenCustomer(asked: {
  storeId: string | null | undefined;
  viewerUserId: string | null | undefined;
  customer: Customer | null | undefined;
  allowUnclaimed?: boolean;
}): Promise<boolean> {
  const { storeId, viewerUserId, customer } = asked;
  if (!customer || !storeId || !viewerUserId) return false;
  if (!isSalesRepJob(await getStoreMembershipRole(storeId, viewerUserId))) return true;
  if (asked.allowUnclaimed && isUnclaimedCustomer(customer)) return true;
  return isCustomerInSalesRepBook(customer, viewerUserId, await listCoveredCustomerIds(storeId, viewerUserId));
}

const pathOf = ({ storeId, customerId }: CustomerAt) =>
  `/stores/${encodeURIComponent(storeId)}/customers/${encodeURIComponent(customerId)}`;

async function ask(what: string, path: string, body: object): Promise<ServerRow | null> {
  if (!(await isOnline())) throw new Error(`${what} needs a connection.`);
  const answer = await apiClient.post(path, body).catch(async (error: unknown) => {
    await refreshCustomerBookIfCoverRequired(error);
    const isTaken = error instanceof ApiError && error.payload?.code === 'OPEN_COVER_EXISTS';
    throw isTaken ? new Error('That Sales Rep already has an open cover on this customer.') : error;
  });
  return isRecord(answer) && isRecord(answer.data) ? answer.data : null;
}

interface Telling {
  /** One of many: the caller tells the screens once, with `announceCustomerBook`, or they would read after each. */
  quiet?: boolean;
}

const copyHere = (reason: string, { quiet }: Telling, work: (write: LocalWrite) => Promise<unknown>) =>
  writeLocally({ reason, tables: quiet ? [] : CUSTOMER_BOOK_TABLES, assertPolicy: false }, work);

export const announceCustomerBook = (reason: string): void =>
  localDataEvents.emit({ source: 'local-write', reason, tables: CUSTOMER_BOOK_TABLES });

function keepCover({ db }: LocalWrite, at: CustomerAt, cover: ServerRow) {
  const texts = ['id', 'rep_user_id', 'starts_at', 'ends_at', 'reason', 'created_by', 'deleted_at'];
  const now = nowIso();
  return db.runAsync(
    `INSERT INTO customer_service_covers (${texts.join(', ')}, store_id, customer_id, version, created_at, updated_at, synced)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 1)
     ON CONFLICT (id) DO UPDATE SET ends_at = excluded.ends_at, reason = excluded.reason,
       deleted_at = excluded.deleted_at, version = excluded.version, updated_at = excluded.updated_at, synced = 1`,
    [
      ...texts.map((column) => filledText(cover[column])),
      at.storeId,
      at.customerId,
      Number(cover.version) || 1,
      now,
      filledText(cover.updated_at) ?? now,
    ],
  );
}

export async function createCover(asked: CustomerAt & Telling & { repUserId: string; reason?: string | null }) {
  const body = { id: newId(), rep_user_id: asked.repUserId, reason: asked.reason || null };
  const cover = await ask('Cover while away', `${pathOf(asked)}/covers`, body);
  if (!cover) throw new Error('Cover was not created.');
  await copyHere('cover-create', asked, (write) => keepCover(write, asked, cover));
  return cover;
}

export async function endCover(asked: CustomerAt & { coverId: string }) {
  const cover = await ask('Ending cover', `${pathOf(asked)}/covers/${encodeURIComponent(asked.coverId)}/end`, {});
  if (!cover) throw new Error('Cover was not ended.');
  const ends_at = cover.ends_at ?? nowIso();
  const ended = { ...cover, ends_at, deleted_at: cover.deleted_at ?? ends_at };
  await copyHere('cover-end', {}, (write) => keepCover(write, asked, ended));
  return cover;
}

export async function transferOwnership(
  asked: CustomerAt & Telling & { toOwnerId: string | null; reason?: string | null },
) {
  const body = { to_owner_id: asked.toOwnerId, reason: asked.reason || null };
  const answer = await ask('Transfer ownership', `${pathOf(asked)}/transfer`, body);
  const ownerId = answer && 'primary_owner_id' in answer ? filledText(answer.primary_owner_id) : asked.toOwnerId;
  const { storeId, customerId } = asked;
  const now = nowIso();
  await copyHere('transfer-ownership', asked, async ({ db }) => {
    await db.runAsync('UPDATE customers SET primary_owner_id = ?, updated_at = ? WHERE id = ?', [
      ownerId,
      now,
      customerId,
    ]);
    await db.runAsync(
      `UPDATE customer_service_covers AS v SET ends_at = ?, deleted_at = ? WHERE ${OPEN} AND v.customer_id = ?`,
      [now, now, storeId, customerId],
    );
  });
}

/** Of all customers, the latest first. Null where the server tells them only one by one. */
export async function listLatestOwnerMoves(storeId: string, limit: number): Promise<ServerRow[] | null> {
  try {
    const path = `/stores/${encodeURIComponent(storeId)}/customers/owner-history?limit=${limit}`;
    const answer = await apiClient.get(path, undefined, { suppressExpectedNotFoundLog: true });
    return isRecord(answer) && Array.isArray(answer.data) ? answer.data.filter(isRecord) : null;
  } catch (error) {
    if (isNotFound(error)) return null;
    throw error;
  }
}

export async function listOwnerHistory(storeId: string, customerId: string, limit = 20): Promise<ServerRow[]> {
  const answer = await apiClient.get(`${pathOf({ storeId, customerId })}/owner-history?limit=${limit}`);
  return isRecord(answer) && Array.isArray(answer.data) ? answer.data.filter(isRecord) : [];
}

export async function refreshCustomerBook(reason = 'customer-book-refresh'): Promise<void> {
  announceCustomerBook(reason);
  await triggerForegroundSync().catch((error) => console.warn('[customer-cover] refresh sync failed', error));
}

export async function refreshCustomerBookIfCoverRequired(error: unknown): Promise<boolean> {
  if (!isCustomerCoverRequiredError(error)) return false;
  await refreshCustomerBook(CUSTOMER_COVER_REQUIRED);
  return true;
}
