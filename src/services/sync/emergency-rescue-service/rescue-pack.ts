/*
 * Builds a rescue pack from outbox entries, reduces the author tokens in it, and makes and
 * verifies its checksum. Each entry becomes a plain queue row, loses the tokens that the mode
 * forbids, and is packed with the related local rows. The checksum covers only the store, the row
 * ids and the export time, so tokens can be taken out of a finished pack and it still verifies.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { APP_VERSION, BUILD_NUMBER } from '@/constants/version';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { nowIso } from '@/lib/dates/time';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { decodeOutboxAuthorTokenClaims } from '@/lib/sync/outbox/row-author';
import { queuedRowOwnerStoreId, queuedRowOwnerUserId } from '@/lib/sync/outbox/row-owner';
import { type RelatedRows, readRelatedRows } from './related-rows';

export const FORMAT = 'vesk-pos-pending-uploads';
/**
 * The reader accepts this number alone, so raising it shuts out every backup already stored,
 * unless parse-pack.ts learns to read the old one too.
 */
export const FORMAT_VERSION = 1;

/** Which author tokens a pack keeps. "store": those of its own outlet, for a copy that leaves the application. */
export type ProofMode = 'all' | 'store' | 'none';

export interface RescueQueueRow extends Omit<OutboxEntry, 'server_timestamp' | 'synced_at' | 'processing_started_at'> {
  payload: string;
  owner_store_id: string | null;
  push_attempts: number;
}

/** Unsent changes with the local rows that they refer to: all that another database needs to send them. */
export interface RescuePack {
  format: typeof FORMAT;
  formatVersion: typeof FORMAT_VERSION;
  appVersion: string;
  buildNumber: string;
  storeId: string;
  deviceId: string | null;
  exportedAt: string;
  checksum: string;
  /** Every open row of the device, or those that one outlet owns. */
  scope?: 'device' | 'outlet';
  queue: RescueQueueRow[];
  related: RelatedRows;
  counts: Record<'queue' | 'transactions' | 'sales' | 'customers' | 'creditTransactions', number>;
  /** Of a silent backup: the database that it follows. */
  databaseId?: string;
  /** Only in what is left for support when the database can't be read. */
  resetWarning?: 'local_database_unreadable_last_backup_only' | 'local_database_unreadable_no_backup';
  /**
   * Ids of outlets other than the pack's own that have a backup on the server. Left out when there
   * are none.
   */
  otherOutletCloudPacks?: string[];
}

interface PackOptions extends Pick<RescuePack, 'storeId' | 'scope' | 'databaseId'> {
  items: readonly OutboxEntry[];
  proofs?: ProofMode;
  /** This device's, unless it is given. */
  deviceId?: string | null;
}

/**
 * Tokens are dropped unless the caller asks for them. A failed device id lookup gives null and
 * doesn't stop the backup; a deviceId passed as null stays null, since the default applies to
 * undefined only.
 */
export async function buildRescuePack(options: PackOptions): Promise<RescuePack> {
  const { storeId, items, proofs = 'none', scope, deviceId = await getOrCreateDeviceId().catch(() => null) } = options;
  // The owner has to be worked out before the tokens go: toRescueQueueRow may read it from the
  // token, and owner_store_id then keeps it in a row whose token is removed.
  const queue = items.map((row) => withRowProofs(toRescueQueueRow(row), proofs, storeId));
  const related = await readRelatedRows(items);
  // Taken once, because the checksum and the field must hold the same text. A second call to the
  // clock could make the pack fail its own check.
  const exportedAt = nowIso();
  return {
    format: FORMAT,
    formatVersion: FORMAT_VERSION,
    appVersion: APP_VERSION,
    buildNumber: BUILD_NUMBER,
    storeId,
    deviceId,
    exportedAt,
    checksum: computeChecksum({ storeId, queue, exportedAt }),
    scope,
    queue,
    related,
    counts: {
      queue: queue.length,
      transactions: related.transactions?.length ?? 0,
      sales: related.sales?.length ?? 0,
      customers: related.customers?.length ?? 0,
      creditTransactions: related.credit_transactions?.length ?? 0,
    },
    databaseId: options.databaseId,
  };
}

/**
 * Gives a new pack and leaves the old one as it was. It can only take away: mode 'all' on a pack
 * built with 'none' brings no token back.
 */
export function withPackProofs(pack: RescuePack, mode: ProofMode): RescuePack {
  return { ...pack, queue: pack.queue.map((row) => withRowProofs(row, mode, pack.storeId)) };
}

/**
 * The owner that the row itself names comes first; the store in the author token is asked only
 * when there is none.
 */
export function rowOwnerStoreId(row: OutboxEntry): string | null {
  return queuedRowOwnerStoreId(row) ?? proofStoreId(row.outbox_author_token);
}

/**
 * Names each field instead of spreading the row, so a column added to the outbox doesn't reach the
 * backup until it is listed here. A null payload becomes '{}' and null counters become 0, as the
 * row type promises.
 */
function toRescueQueueRow(row: OutboxEntry): RescueQueueRow {
  return {
    id: row.id,
    entity_type: row.entity_type,
    entity_id: row.entity_id,
    operation: row.operation,
    payload: row.payload ?? '{}',
    client_timestamp: row.client_timestamp,
    sync_status: row.sync_status,
    conflict_resolution: row.conflict_resolution,
    last_error: row.last_error,
    last_server_version: row.last_server_version,
    last_conflict_at: row.last_conflict_at,
    retry_policy_reason: row.retry_policy_reason,
    created_at: row.created_at,
    retry_count: row.retry_count ?? 0,
    created_by_user_id: queuedRowOwnerUserId(row),
    owner_store_id: rowOwnerStoreId(row),
    push_attempts: row.push_attempts ?? 0,
    outbox_author_token: row.outbox_author_token,
  };
}

function proofStoreId(token: unknown): string | null {
  return decodeOutboxAuthorTokenClaims(token).storeId;
}

function withRowProofs(row: RescueQueueRow, mode: ProofMode, storeId: string): RescueQueueRow {
  // In a 'store' pack of outlet A, a token whose claims name A stays and one that names B becomes
  // null. The same test serves the row's own token and those inside the payload.
  const mayStay = (token: unknown) =>
    mode === 'all' || (mode === 'store' && proofStoreId(token) === normalizeId(storeId));
  return {
    ...row,
    payload: withDeciderProofs(row.payload, mayStay),
    outbox_author_token: (mayStay(row.outbox_author_token) && row.outbox_author_token) || null,
  };
}

/**
 * An owner's or manager's decision carries their token inside the payload. A payload that loses none keeps its very
 * text, by which the same change is known again.
 */
function withDeciderProofs(text: string, mayStay: (token: unknown) => boolean): string {
  // The search in the text spares most rows the parsing. A payload that doesn't parse is returned
  // as it came.
  const payload = text.includes('author_token') && parseQueuePayload(text);
  if (!payload) return text;
  // The replacer is called at every depth, so a nested token is found too. The key stays:
  // {"author_token":"x"} becomes {"author_token":null}.
  const reduced = JSON.stringify(payload, (key, value) => (key === 'author_token' && !mayStay(value) ? null : value));
  // Compared with the payload written out again, not with the text, which may differ in spaces
  // alone. Only a real loss of a token gives the new text.
  return reduced === JSON.stringify(payload) ? text : reduced;
}

export const verifyRescuePackChecksum = (pack: RescuePack): boolean => computeChecksum(pack) === pack.checksum;

/**
 * An id that normalizes to null matches no pack, not even one whose own store id does the same.
 */
export const isPackOfOutlet = (pack: RescuePack, storeId: string): boolean =>
  normalizeId(storeId) !== null && normalizeId(pack.storeId) === normalizeId(storeId);

/**
 * The order of the rows counts: ids a, b and b, a give different sums. Payloads, tokens and
 * related rows are left out. A change to this array would make stored backups fail the check, and
 * would break the match with checksums kept in the lists of waiting and retired backups.
 */
function computeChecksum({ storeId, queue, exportedAt }: Pick<RescuePack, 'storeId' | 'queue' | 'exportedAt'>): string {
  return bytesToHex(sha256(utf8ToBytes(JSON.stringify([storeId, queue.map(({ id }) => id), exportedAt]))));
}
