import { decodeBase64UrlJson } from '@/lib/access/base64url-json';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from './outbox-row';
import { parseQueuePayload, type QueuePayload } from './queue-payload';

/** What tells who made a queued change. */
export type AuthoredRow = Pick<OutboxEntry, 'entity_type' | 'payload' | 'created_by_user_id' | 'outbox_author_token'>;

const ACTOR_KEYS = [
  'author_user_id',
  'queued_by_user_id',
  'created_by_user_id',
  'created_by',
  'seller_user_id',
  'cashier_id',
  'agent_user_id',
  'user_id',
  'recorded_by',
];
const SALE_ACTOR_KEYS = ['cashier_id', 'user_id', 'created_by', 'seller_user_id', 'recorded_by'];

/** Where several people are named, the first of these is the likeliest author. */
const LIKELY_AUTHOR_KEYS = [
  'author_user_id',
  'queued_by_user_id',
  'seller_user_id',
  'cashier_id',
  'agent_user_id',
  'user_id',
  'recorded_by',
  'created_by_user_id',
];

export type RowAuthor =
  { status: 'confirmed'; authorUserId: string } | { status: 'unknown' | 'ambiguous'; authorUserId?: undefined };

/** Everybody a row names as acting must be the same person, or its author isn't sure. */
export function confirmQueueRowAuthor(row: AuthoredRow): RowAuthor {
  const payload = parseQueuePayload(row.payload);
  const named = [
    ...idsUnder(payload, ACTOR_KEYS),
    ...idsUnder(parseQueuePayload(payload?.data), ACTOR_KEYS),
    ...idsUnder(parseQueuePayload(payload?.transaction), SALE_ACTOR_KEYS),
    normalizeId(row.created_by_user_id),
    decodeOutboxAuthorTokenClaims(row.outbox_author_token).userId,
  ];
  const [author, ...others] = new Set(named.filter((id) => id !== null));
  if (author === undefined) return { status: 'unknown' };
  return others.length > 0 ? { status: 'ambiguous' } : { status: 'confirmed', authorUserId: author };
}

/** The best guess, or null when nobody is named. */
export function resolveWaitingAuthorUserId(row: AuthoredRow): string | null {
  const payload = parseQueuePayload(row.payload);
  const seller = row.entity_type === 'cash_ups' ? normalizeId(payload?.seller_user_id ?? payload?.sellerUserId) : null;
  return (
    seller ??
    confirmQueueRowAuthor(row).authorUserId ??
    idsUnder(payload, LIKELY_AUTHOR_KEYS).find((id) => id !== null) ??
    normalizeId(row.created_by_user_id) ??
    decodeOutboxAuthorTokenClaims(row.outbox_author_token).userId
  );
}

const idsUnder = (record: QueuePayload | null, keys: readonly string[]) =>
  keys.map((key) => normalizeId(record?.[key]));

/** Who wrote a change and for which outlet, as the author's token says. Checking the token is the server's business. */
export function decodeOutboxAuthorTokenClaims(token: unknown): { userId: string | null; storeId: string | null } {
  const nobody = { userId: null, storeId: null };
  if (typeof token !== 'string' || !token) return nobody;
  const dot = token.indexOf('.');
  try {
    const claims = decodeBase64UrlJson(dot > 0 ? token.slice(0, dot) : token);
    return claims
      ? { userId: normalizeId(claims.user_id ?? claims.sub), storeId: normalizeId(claims.store_id) }
      : nobody;
  } catch {
    return nobody;
  }
}
