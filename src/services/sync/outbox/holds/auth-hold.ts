import { onTurn } from '@/db/on-turn';
import { nowIso } from '@/lib/dates/time';
import { ALLOCATION_PARENT_WAIT_REASON } from '@/lib/sync/outbox/outbox-row';
import { AUTH_REQUIRED_RETRY_REASON, GATE_B_WAITING_REASON } from '@/lib/sync/push/gate-b';

export const AUTH_REQUIRED_MESSAGE = 'Waiting for an active staff sign-in on this till to sync this change.';

/** A row that waits for something else already goes on waiting for that. */
const WAITS_ALREADY_SQL = `COALESCE(retry_policy_reason, '') IN
  ('store_session_mismatch', '${GATE_B_WAITING_REASON}', '${ALLOCATION_PARENT_WAIT_REASON}')`;

/**
 * Values: the message, the time, the row's id. Earlier refusals no longer count: with all tries used up the row would
 * stay here after the sign-in that it waits for.
 */
export const HOLD_FOR_AUTH_SQL = `
  UPDATE sync_queue SET sync_status = 'pending', last_error = ?, synced_at = NULL, processing_started_at = NULL,
    last_conflict_at = CASE WHEN ${WAITS_ALREADY_SQL} THEN last_conflict_at ELSE ? END,
    push_attempts = CASE WHEN ${WAITS_ALREADY_SQL} THEN push_attempts ELSE 0 END,
    retry_policy_reason = CASE WHEN ${WAITS_ALREADY_SQL} THEN retry_policy_reason ELSE '${AUTH_REQUIRED_RETRY_REASON}' END
  WHERE id = ?`;

/** The server takes the row only from somebody who works at the outlet. It is offered with every sync until then. */
export async function markWaitingAuthRequired(id: string, message: string, now: string = nowIso()): Promise<void> {
  await onTurn(`outbox:auth-required:${id}`, (db) => db.runAsync(HOLD_FOR_AUTH_SQL, [message, now, id]));
}
