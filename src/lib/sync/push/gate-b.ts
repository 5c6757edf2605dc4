import { normalizeId } from '@/lib/ids/normalize-id';
import { isRecord } from '@/lib/values/guards';
import { type HoldSeries, holdSeconds, holdSecondsSql } from '../outbox/hold-series';
import { GATE_B_WAITING_KEY } from '../outbox/payload-keys';
import { parseQueuePayload, type QueuePayload } from '../outbox/queue-payload';
import type { PushResult } from './push-result';

// The server lets a change wait, neither saved nor refused, while it doesn't know its author or its parent record.

export const GATE_B_WAITING_REASON = 'gate_b_waiting';
/** The row waits for an active staff sign-in on this till. */
export const AUTH_REQUIRED_RETRY_REASON = 'auth_required';

const GATE_B_HOLDS: HoldSeries = [30, 30, 60, 120, 240, 480, 960, 1920, 3600];

export const gateBBackoffSeconds = (retryCount: unknown): number => holdSeconds(GATE_B_HOLDS, retryCount);
export const GATE_B_BACKOFF_SECONDS_SQL = holdSecondsSql(GATE_B_HOLDS);

/** Released by the author's own sign-in, also when the server names nothing. */
export const AUTHOR_SIGN_IN = 'author_sign_in';

/** Waits that the server names by their code alone. */
const WAITING_CODES: readonly unknown[] = ['AUTHOR_UNVERIFIED', 'CASH_UP_NOT_SELF'];

export interface GateBWait {
  isWaiting: true;
  releasedBy: string;
  code: string | null;
  reason: string | null;
  authorUserId: string | null;
  parentEntityType: string | null;
  parentEntityId: string | null;
}

export const normalizeReleaseBy = (value: unknown): string | null =>
  typeof value === 'string' ? normalizeId(value) : null;

/** What the change waits for, or null when the answer is no wait: saved, refused for good, or a person's business. */
export function classifyGateBWaitingResult(result: PushResult | null | undefined): GateBWait | null {
  if (!result) return null;
  if (result.success || result.non_retriable || result.needs_review || result.retryable === false) return null;
  const reason = normalizeId(result.reason);
  // That one waits for its own outlet instead.
  if (reason === 'store_session_mismatch') return null;
  const code = result.code?.trim() || null;
  const releasedBy = normalizeReleaseBy(result.released_by);
  if (!releasedBy && !WAITING_CODES.includes(code)) return null;
  return {
    isWaiting: true,
    releasedBy: releasedBy ?? AUTHOR_SIGN_IN,
    code,
    reason,
    authorUserId: normalizeId(result.author_user_id),
    parentEntityType: normalizeId(result.parent_entity_type),
    parentEntityId: normalizeId(result.parent_entity_id),
  };
}

export const isGateBWaitingPushResult = (result: PushResult | null | undefined): boolean =>
  classifyGateBWaitingResult(result) !== null;

/** Kept in a waiting row's payload, where it never leaves the device. */
export interface GateBWaitingMeta {
  /** What lets the row go. */
  released_by: string;
  code: string | null;
  reason: string | null;
  /** When the row was first held. */
  waiting_since: string;
  author_user_id: string | null;
  /** Who was signed in on the device, at which outlet and since when, as the server held the row. */
  denied_user_id: string | null;
  denied_store_id: string | null;
  denied_token_iat: number | null;
  parent_entity_type: string | null;
  parent_entity_id: string | null;
}

const trimmed = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null;

export function extractGateBWaitingMeta(payload: unknown): GateBWaitingMeta | null {
  const stored = parseQueuePayload(payload)?.[GATE_B_WAITING_KEY];
  const releasedBy = isRecord(stored) ? normalizeReleaseBy(stored.released_by) : null;
  if (!isRecord(stored) || !releasedBy) return null;
  const issuedAt = stored.denied_token_iat;
  return {
    released_by: releasedBy,
    code: trimmed(stored.code),
    reason: trimmed(stored.reason),
    waiting_since: trimmed(stored.waiting_since) ?? new Date(0).toISOString(),
    author_user_id: normalizeId(stored.author_user_id),
    denied_user_id: normalizeId(stored.denied_user_id),
    denied_store_id: normalizeId(stored.denied_store_id),
    denied_token_iat: typeof issuedAt === 'number' && Number.isFinite(issuedAt) ? issuedAt : null,
    parent_entity_type: normalizeId(stored.parent_entity_type),
    parent_entity_id: normalizeId(stored.parent_entity_id),
  };
}

export function withGateBWaitingMeta(payload: unknown, meta: GateBWaitingMeta): QueuePayload {
  return { ...parseQueuePayload(payload), [GATE_B_WAITING_KEY]: meta };
}

/** The payload without its note of why it waits; a value that is no JSON object comes back as it was. */
export function withoutGateBWaitingMeta(payload: unknown): unknown {
  const parsed = parseQueuePayload(payload);
  if (!parsed) return payload;
  if (!(GATE_B_WAITING_KEY in parsed)) return parsed;
  const { [GATE_B_WAITING_KEY]: _waiting, ...rest } = parsed;
  return rest;
}
