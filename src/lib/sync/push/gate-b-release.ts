/*
 * Decides whether something that happened on this device frees a row that the server lets wait.
 * The waiting note in the row's payload names what releases it; a row without a note never
 * matches. An event for another outlet is turned away first, then the event's kind picks the
 * check, which compares the note with the event. The functions only read the row and answer, so
 * changing the queue is left to the caller.
 */
import { normalizeId } from '@/lib/ids/normalize-id';
import { parseQueuePayload, type QueuePayload } from '../outbox/queue-payload';
import { type AuthoredRow, resolveWaitingAuthorUserId } from '../outbox/row-author';
import { AUTHOR_SIGN_IN, extractGateBWaitingMeta, type GateBWaitingMeta } from './gate-b';

/** Something happened on this device that rows may have waited for. */
export type GateBReleaseEvent = {
  /** The outlet concerned; rows of another one stay. */
  storeId?: string | null;
} & (
  | {
      kind: 'author_sign_in';
      userId?: string | null;
      /** Release all rows of the author, however they came to wait. */
      forceAllForUser?: boolean;
      /** When the new session's token was issued, in milliseconds. */
      tokenIat?: number | null;
    }
  | { kind: 'store_switch'; previousStoreId?: string | null }
  | { kind: 'membership_event'; userId?: string | null }
  /** Records were pulled. */
  | { kind: 'parent_sync'; entityIds?: readonly string[]; entityTypes?: readonly string[] }
  | { kind: 'manager_release' }
);

type EventOf<Kind extends GateBReleaseEvent['kind']> = Extract<GateBReleaseEvent, { kind: Kind }>;

/**
 * One event can satisfy several values of `released_by`, and 'outlet_sign_in' stands in both lists
 * below: a store switch or a membership event may free such a row.
 */
const RELEASED_BY_PARENT = ['parent_sync', 'parent_record'];
const RELEASED_BY_OUTLET = ['outlet_sign_in', 'store_switch', 'outlet_open'];
const RELEASED_BY_MEMBERSHIP = ['membership_event', 'manager_release', 'outlet_sign_in'];

/** True when the event lets the waiting row go. `rowStoreId` is the row's outlet, where it is known. */
export function matchesGateBReleaseEvent(
  row: AuthoredRow,
  event: GateBReleaseEvent,
  rowStoreId: string | null,
): boolean {
  const meta = extractGateBWaitingMeta(row.payload);
  if (!meta) return false;
  const eventStoreId = normalizeId(event.storeId);
  const ownStoreId = normalizeId(rowStoreId);
  // Outlets are compared only when both are known; a row or an event without one goes on to the
  // checks below.
  if (eventStoreId && ownStoreId && eventStoreId !== ownStoreId) return false;

  switch (event.kind) {
    case 'author_sign_in':
      return meta.released_by === AUTHOR_SIGN_IN && authorSignedIn(row, meta, event);
    case 'parent_sync':
      return RELEASED_BY_PARENT.includes(meta.released_by) && parentArrived(row, meta, event);
    case 'store_switch':
      return RELEASED_BY_OUTLET.includes(meta.released_by) && outletOpened(meta, event, eventStoreId, ownStoreId);
    case 'membership_event':
      // For the listed values any membership event will do, whoever it names. A row waiting for
      // its author's sign-in needs the event to name that author.
      return RELEASED_BY_MEMBERSHIP.includes(meta.released_by) || membershipOfAuthorChanged(row, meta, event);
    case 'manager_release':
      return meta.released_by === 'manager_release';
    default:
      return false;
  }
}

/**
 * The note's author comes before a guess from the row, and the result may still be null.
 */
const authorOf = (row: AuthoredRow, meta: GateBWaitingMeta) => meta.author_user_id ?? resolveWaitingAuthorUserId(row);

/** The author who was signed in already when the server held the row needs a new session to make a difference. */
function authorSignedIn(row: AuthoredRow, meta: GateBWaitingMeta, event: EventOf<'author_sign_in'>): boolean {
  const userId = normalizeId(event.userId);
  const author = authorOf(row, meta);
  // An unknown author doesn't stop the release here, but a known one must be the user who signed
  // in.
  if (!userId || (author && author !== userId)) return false;
  if (event.forceAllForUser) return true;
  // Somebody else was refused, so this user's session hasn't been tried on the row yet.
  if (meta.denied_user_id && meta.denied_user_id !== userId) return true;
  const hasTokenTimes = meta.denied_token_iat !== null && Number.isFinite(event.tokenIat);
  // The same user was refused before: a token issued at 1000 then and 2000 now is a new session,
  // while 1000 both times changes nothing.
  if (hasTokenTimes && event.tokenIat !== meta.denied_token_iat) return true;
  // Without a note of who was refused, the row goes only if its author is known and is this user.
  return !meta.denied_user_id && author === userId;
}

function membershipOfAuthorChanged(
  row: AuthoredRow,
  meta: GateBWaitingMeta,
  event: EventOf<'membership_event'>,
): boolean {
  const userId = normalizeId(event.userId);
  return meta.released_by === AUTHOR_SIGN_IN && userId !== null && authorOf(row, meta) === userId;
}

function outletOpened(
  meta: GateBWaitingMeta,
  event: EventOf<'store_switch'>,
  openedStoreId: string | null,
  ownStoreId: string | null,
): boolean {
  if (!openedStoreId) return false;
  // With the row's outlet unknown, opening an outlet other than the one that was refused is worth
  // a try. If the note names no refused outlet, the row stays.
  if (!ownStoreId) return meta.denied_store_id !== null && meta.denied_store_id !== openedStoreId;
  // Refused at A and switched from A to A again, the row stays. Coming to A from B releases it.
  const wasOpenBefore = meta.denied_store_id === openedStoreId && normalizeId(event.previousStoreId) === openedStoreId;
  return !wasOpenBefore;
}

function parentArrived(row: AuthoredRow, meta: GateBWaitingMeta, event: EventOf<'parent_sync'>): boolean {
  const ids = normalizedSet(event.entityIds);
  const types = withBothSaleTables(normalizedSet(event.entityTypes));
  const { parentIds, parentTypes } = extractRowParentRefs(row.payload, meta);
  // Ids settle the matter when both sides have them: if 'c1' was pulled and the row stands on
  // 'c2', it stays, even though both are customers.
  if (ids.size > 0 && parentIds.size > 0) return overlap(ids, parentIds);
  if (types.size > 0 && parentTypes.size > 0) return overlap(types, parentTypes);
  // With nothing to compare on one side or the other, the row is let go rather than left waiting
  // for a parent that can't be matched.
  return true;
}

const normalizedSet = (values: readonly string[] = []): Set<string> =>
  new Set(values.map(normalizeId).filter((value) => value !== null));

const overlap = (a: ReadonlySet<string>, b: ReadonlySet<string>): boolean => [...a].some((value) => b.has(value));

/** A sale lives in two tables. */
const SALE_TABLES = ['transactions', 'sales'];

function withBothSaleTables(tables: Set<string>): Set<string> {
  // Pulling 'sales' must also free a row whose note says 'transactions'. The set passed in is
  // itself extended, so callers give it a fresh one.
  if (SALE_TABLES.some((table) => tables.has(table))) for (const table of SALE_TABLES) tables.add(table);
  return tables;
}

/**
 * The tables are spelled as in an event's `entityTypes`; a reference under a key not listed here
 * adds neither id nor type.
 */
const PARENT_REFERENCES: readonly [keys: readonly string[], tables: readonly string[]][] = [
  [['transaction_id', 'transactionId', 'sale_id', 'saleId'], SALE_TABLES],
  [['order_id', 'orderId'], ['orders']],
  [['credit_transaction_id', 'creditTransactionId', 'payment_id', 'paymentId'], ['credit_transactions']],
  [['visit_id', 'visitId'], ['agent_visits']],
  [['duty_session_id', 'dutySessionId'], ['agent_duty_sessions']],
  [['customer_id', 'customerId'], ['customers']],
  [['product_id', 'productId'], ['products']],
];

/** The records that a change stands on. */
export function extractRowParentRefs(
  payload: unknown,
  meta: GateBWaitingMeta | null,
): { parentIds: Set<string>; parentTypes: Set<string> } {
  // The parent in the note is joined by the references in the payload, so the arrival of any one
  // of them counts as a match.
  const parentIds = normalizedSet(meta?.parent_entity_id ? [meta.parent_entity_id] : []);
  const parentTypes = withBothSaleTables(normalizedSet(meta?.parent_entity_type ? [meta.parent_entity_type] : []));
  const change = parseQueuePayload(payload);
  const places = [change, parseQueuePayload(change?.data), parseQueuePayload(change?.transaction)];
  for (const [keys, tables] of PARENT_REFERENCES) {
    for (const key of keys) {
      // Each spelling is looked up by itself, so a `transaction_id` and a different `sale_id` are
      // both kept. For one key the top level comes before `data`, and `data` before `transaction`.
      const id = firstId(places, key);
      if (!id) continue;
      parentIds.add(id);
      for (const table of tables) parentTypes.add(table);
    }
  }
  return { parentIds, parentTypes };
}

function firstId(places: readonly (QueuePayload | null)[], key: string): string | null {
  for (const place of places) {
    const id = normalizeId(place?.[key]);
    if (id) return id;
  }
  return null;
}
