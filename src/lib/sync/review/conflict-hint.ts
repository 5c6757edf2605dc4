import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import type { QueuePayload } from '../outbox/queue-payload';

/** The server's copy of the record that a version conflict left in the payload. */
export function institutionLinkFromConflictHint(payload: QueuePayload | null): ServerRow | null {
  const hint = payload?.conflict_hint;
  return isRecord(hint) && isRecord(hint.server) ? hint.server : null;
}
