import { isRecord } from '@/lib/values/guards';
import { parseQueuePayload } from './queue-payload';

// Bookkeeping that the outbox keeps inside a queued payload. The server never sees these keys.

/** When the row was first found waiting for its payment or order. */
export const ALLOCATION_PARENT_MISSING_SINCE_KEY = 'local_parent_missing_since';
/** The outlet whose session was refused the row because it belongs to another outlet. */
export const STORE_MISMATCH_REFUSED_BY_KEY = 'local_store_mismatch_refused_by';
/** The outlet that owns the row, where the payload itself names none. */
export const OUTBOX_STORE_KEY = 'local_outbox_store_id';
/** Who was refused a catalogue change, and who has tried it again since. */
export const CATALOG_PERMISSION_RECHECK_KEY = 'local_catalog_permission_recheck';
/** Why the server lets the row wait, and what releases it. */
export const GATE_B_WAITING_KEY = 'local_gate_b_waiting';
/** The customer was queued by a ledger write, and carries nobody's edit. */
export const BALANCE_ONLY_KEY = 'local_balance_only';
/** When the server had taken the change before it came back from a copy without it. */
export const TAKEN_AT_KEY = 'local_taken_at';

const LOCAL_QUEUE_KEYS = [
  BALANCE_ONLY_KEY,
  ALLOCATION_PARENT_MISSING_SINCE_KEY,
  STORE_MISMATCH_REFUSED_BY_KEY,
  OUTBOX_STORE_KEY,
  CATALOG_PERMISSION_RECHECK_KEY,
  GATE_B_WAITING_KEY,
  TAKEN_AT_KEY,
] as const;

export const isLocalQueueKey = (key: string): boolean => LOCAL_QUEUE_KEYS.some((local) => local === key);

/** The payload as it may be sent or compared. */
export function withoutLocalQueueKeys<T>(payload: T): T;
export function withoutLocalQueueKeys(payload: unknown): unknown {
  if (!isRecord(payload) || !LOCAL_QUEUE_KEYS.some((key) => key in payload)) return payload;
  const cleaned = { ...payload };
  for (const key of LOCAL_QUEUE_KEYS) delete cleaned[key];
  return cleaned;
}

/** The stored payload without its note of since when a parent is missing, or null when there is nothing to remove. */
export function withoutAllocationParentMissingSince(payloadText: string | null | undefined): string | null {
  const payload = parseQueuePayload(payloadText);
  if (!payload || !(ALLOCATION_PARENT_MISSING_SINCE_KEY in payload)) return null;
  const { [ALLOCATION_PARENT_MISSING_SINCE_KEY]: _since, ...rest } = payload;
  return JSON.stringify(rest);
}
