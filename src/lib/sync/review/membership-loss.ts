import { onServerClock } from '@/lib/api/server-clock';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '../outbox/outbox-row';
import { parseQueuePayload } from '../outbox/queue-payload';
import { type AuthoredRow, confirmQueueRowAuthor, type RowAuthor } from '../outbox/row-author';

// Somebody lost access to the outlet. What they wrote from then on is refused for good; everything else is still owed.

export type MembershipLossVerdict =
  | { action: 'freeze_non_retriable'; authorUserId: string }
  | {
      action: 'keep_recoverable';
      why:
        | 'missing_affected_user'
        | 'unknown_author'
        | 'ambiguous_author'
        | 'colleague_author'
        | 'missing_cutoff'
        | 'invalid_row_timestamp'
        | 'pre_cutoff';
      authorStatus: RowAuthor['status'];
      authorUserId: string | null;
    };

export interface MembershipLoss {
  affectedUserId: unknown;
  /** When the access ended, by the server's clock. */
  cutoffAt: unknown;
}

type DatedRow = AuthoredRow & Pick<OutboxEntry, 'created_at' | 'client_timestamp'>;

/** Only a row that is surely the affected person's, and surely too late, is given up. */
export function classifyMembershipLossRow(row: DatedRow, loss: MembershipLoss): MembershipLossVerdict {
  const author = confirmQueueRowAuthor(row);
  const keep = (why: Extract<MembershipLossVerdict, { why: unknown }>['why']): MembershipLossVerdict => ({
    action: 'keep_recoverable',
    why,
    authorStatus: author.status,
    authorUserId: author.authorUserId ?? null,
  });

  const affectedUserId = normalizeId(loss.affectedUserId);
  if (!affectedUserId) return keep('missing_affected_user');
  if (author.status === 'unknown') return keep('unknown_author');
  if (author.status === 'ambiguous') return keep('ambiguous_author');
  if (author.authorUserId !== affectedUserId) return keep('colleague_author');

  const cutoff = parseQueueTimestampMs(loss.cutoffAt);
  if (cutoff === null) return keep('missing_cutoff');
  const writtenAt = parseQueueTimestampMs(row.created_at) ?? parseQueueTimestampMs(row.client_timestamp);
  if (writtenAt === null) return keep('invalid_row_timestamp');
  if (onServerClock(writtenAt) < cutoff) return keep('pre_cutoff');
  return { action: 'freeze_non_retriable', authorUserId: affectedUserId };
}

/** SQLite's own form of a time, which names no zone and means UTC. */
const SQLITE_TIME = /^(\d{4}-\d{2}-\d{2}) (\d{2}:\d{2}:\d{2}(?:\.\d+)?)$/;

export function parseQueueTimestampMs(value: unknown): number | null {
  if (typeof value !== 'number' && typeof value !== 'string') return null;
  const ms = typeof value === 'number' ? value : Date.parse(value.trim().replace(SQLITE_TIME, '$1T$2Z'));
  return Number.isFinite(ms) ? ms : null;
}

const CUTOFF_KEYS = ['cutoff_at', 'cutoffAt', 'revokedAt', 'revoked_at', 'suspendedAt', 'suspended_at'];

export function extractCutoffAtFromPayload(payload: unknown): string | null {
  const record = parseQueuePayload(payload);
  for (const key of CUTOFF_KEYS) {
    const value = record?.[key];
    if (typeof value === 'string' && value.trim()) return value.trim();
  }
  return null;
}
