import { withLocalDb } from '@/db';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { getOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import { onServerClock } from '@/lib/api/server-clock';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { BALANCE_ONLY_KEY, TAKEN_AT_KEY, withoutLocalQueueKeys } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { institutionLinkFromConflictHint } from '@/lib/sync/review/conflict-hint';
import { type PartyLink, withInstitutionPartyLink } from '@/lib/sync/review/institution-link';
import { parseQueueTimestampMs } from '@/lib/sync/review/membership-loss';
import type { PushOperation } from './types';

/** The rows of one request as the server takes them. `clockOffsetMs` is this device's clock less the server's. */
export async function buildPushOperations(
  rows: readonly OutboxEntry[],
  clockOffsetMs: number | null,
  storeId: string,
): Promise<PushOperation[]> {
  const links = await institutionLinksForCustomerPush(rows);
  const operationOf = async (row: OutboxEntry): Promise<PushOperation> => {
    const queued = parseQueuePayload(row.payload);
    const payload = withoutLocalQueueKeys(queued);
    return {
      id: row.id,
      entity_type: row.entity_type,
      entity_id: resolvePushEntityId(row, payload),
      operation: row.operation,
      payload: payload && row.entity_type === 'customers' ? linkCustomer(payload, links.get(row.entity_id)) : payload,
      client_timestamp: row.client_timestamp,
      retry_count: row.retry_count,
      queued_by_user_id: row.created_by_user_id,
      queued_at: queuedAtOnServer(row.created_at, clockOffsetMs),
      outbox_author_token: row.outbox_author_token ?? (await findAuthorToken(storeId, row)),
      taken_at: queued?.[TAKEN_AT_KEY],
      balance_only: queued?.[BALANCE_ONLY_KEY],
    };
  };
  return Promise.all(rows.map(operationOf));
}

/** Who is new at a till may sell before a bad line has brought their token. */
const findAuthorToken = (storeId: string, row: OutboxEntry): Promise<string | null> =>
  getOutboxAuthorToken(storeId, row.created_by_user_id).catch(() => null);

const linkCustomer = (payload: QueuePayload, local: PartyLink | undefined): QueuePayload =>
  withInstitutionPartyLink(payload, [local, institutionLinkFromConflictHint(payload)]);

/** The institutions that this device knows for the customers being sent. Without them the push goes on. */
export async function institutionLinksForCustomerPush(rows: readonly OutboxEntry[]): Promise<Map<string, PartyLink>> {
  const ids = [...new Set(rows.filter((row) => row.entity_type === 'customers').map((row) => row.entity_id))];
  const known = ids.filter(Boolean);
  if (known.length === 0) return new Map();
  try {
    const customers = await withLocalDb((db) =>
      db.getAllAsync<{ id: string; party_type: string | null; institution_id: string | null }>(
        `SELECT id, party_type, institution_id FROM customers WHERE id IN (${sqliteInPlaceholders(known.length)})`,
        known,
      ),
    );
    return new Map(customers.map((customer) => [customer.id, customer]));
  } catch (error) {
    console.warn('[backgroundSync] institution link lookup skipped', error);
    return new Map();
  }
}

const RECORD_UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/** Older versions filed the removal of a picture under an id of the device's own; the payload has the real one. */
export function resolvePushEntityId(
  { entity_type, operation, entity_id }: Pick<OutboxEntry, 'entity_type' | 'operation' | 'entity_id'>,
  payload: QueuePayload | null,
): string {
  if (entity_type !== 'product_images' || operation !== 'delete') return entity_id;
  const candidates = [entity_id, payload?.id, payload?.product_id];
  return candidates.filter((id) => typeof id === 'string').find((id) => RECORD_UUID.test(id)) ?? entity_id;
}

/** The server compares the time of writing with times of its own, such as the end of somebody's access. */
function queuedAtOnServer(queuedAt: string | null, offsetMs: number | null): string | null {
  const ms = parseQueueTimestampMs(queuedAt);
  if (ms === null) return queuedAt;
  const there = onServerClock(ms, offsetMs);
  return there === ms ? queuedAt : new Date(there).toISOString();
}
