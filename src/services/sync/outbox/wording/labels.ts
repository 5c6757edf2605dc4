/*
 * Gives records a readable label, and finds names for those whose own change carries none.
 * friendlyEntityLabel works from the type and id alone, while namesFromEarlierQueuePayloads reads
 * the queue and digs through the payloads, newest first.
 */
import type { ReadDb } from '@/db';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { sqliteOrderableTimestampSql } from '@/db/timestamps';
import { outboxKind } from '@/lib/sync/outbox/kinds';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isRecord } from '@/lib/values/guards';

const SHORT_ID_LENGTH = 8;

/**
 * The ellipsis appears only when something was cut: twelve characters become eight and a "…",
 * while eight stay as they are.
 */
const shortId = (id: string) => (id.length > SHORT_ID_LENGTH ? `${id.slice(0, SHORT_ID_LENGTH)}…` : id);

export function friendlyEntityLabel(entityType: string, entityId: string): string {
  const known = outboxKind(entityType);
  // A type that outboxKind doesn't know is shown under its raw name.
  const label = known?.names[1] ?? entityType;
  // A rep's own day and visits say enough without an id.
  return known?.about === 'field' ? label : `${label} ${shortId(entityId)}`;
}

export interface QueuedName {
  name: string | null;
  phone: string | null;
}

/** Names for records that a queued change doesn't name itself, taken from other changes of the same record. */
export async function namesFromEarlierQueuePayloads(
  db: ReadDb,
  entityType: string,
  entityIds: readonly string[],
): Promise<Map<string, QueuedName>> {
  const names = new Map<string, QueuedName>();
  // Without ids there is nothing to ask, so the database is left alone.
  if (entityIds.length === 0) return names;
  // The limit of 200 covers all the ids together, so many changes of one record can crowd out
  // older ones of another. Rows without a time come last.
  const rows = await db.getAllAsync<{ entity_id: string; payload: string | null }>(
    `SELECT entity_id, payload FROM sync_queue
     WHERE entity_type = ? AND entity_id IN (${sqliteInPlaceholders(entityIds.length)})
     ORDER BY ${sqliteOrderableTimestampSql("COALESCE(created_at, '1970-01-01T00:00:00Z')")} DESC LIMIT 200`,
    [entityType, ...entityIds],
  );
  for (const row of rows) {
    // The first name found is the newest and stays. An entry with just a phone is still open, and
    // an older change that has a name or phone replaces it whole; the two are not merged.
    if (names.get(row.entity_id)?.name) continue;
    const found = namesIn(row.payload);
    // Records for which nothing was found get no entry at all, so callers have to expect a missing
    // key.
    if (found.name || found.phone) names.set(row.entity_id, found);
  }
  return names;
}

function namesIn(payloadText: string | null): QueuedName {
  const payload = parseQueuePayload(payloadText) ?? {};
  const sale = isRecord(payload.transaction) ? payload.transaction : {};
  // Fields at the top of the payload go before those of the nested sale.
  return {
    name: firstText(payload.name, payload.customer_name, sale.customer_name, sale.name),
    phone: firstText(payload.phone, sale.phone),
  };
}

function firstText(...values: unknown[]): string | null {
  for (const value of values) {
    if (typeof value === 'string' && value.trim()) return value.trim();
  }
  return null;
}
