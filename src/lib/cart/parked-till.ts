/*
 * Describes sales set aside at the till, labels them, and reads them back from stored data of
 * unknown shape. A stored list is read session by session, and each session's cart, visit and
 * checkout by a parser of its own. What can't be identified is dropped, and other gaps are filled
 * with defaults, so the rest of the application gets complete records.
 */
import { nowIso } from '@/lib/dates/time';
import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { addBaseQuantities } from '@/lib/quantities/base';
import { isRecord } from '@/lib/values/guards';
import { numberOr } from '@/lib/values/server-row';
import type { SaleGoods } from './paid-lines';
import type { ActiveVisit, CartCheckout, CartLine, PendingOrder } from './records';

/**
 * Put on every session that is read; the stored number isn't compared with it.
 */
export const PARKED_TILL_SCHEMA_VERSION = 1;
/** For one user at one outlet. */
export const PARKED_TILL_CAP = 8;

export interface ParkedTillSession {
  id: string;
  schemaVersion: number;
  storeId: string;
  userId: string;
  pausedAt: string;
  label: string;
  cart: {
    items: CartLine[];
    mark: string | null;
    changedAt: number;
    pendingOrder: PendingOrder | null;
    activeVisit: ActiveVisit | null;
  };
  checkout: CartCheckout;
}

/** "Walk-in · 3 items" */
export function buildParkedTillLabel({
  customerName,
  itemCount,
}: {
  customerName?: string | null;
  itemCount: number;
}): string {
  return `${customerName?.trim() || 'Walk-in'} · ${itemCount} item${itemCount === 1 ? '' : 's'}`;
}

/** Weighed goods don't add up: then the lines are counted. */
export function parkedItemCount(lines: readonly CartLine[]): number {
  const count = addBaseQuantities(lines.map((line) => line.quantity));
  // Quantities 2 and 1 count as 3 items. With 2 and 0.35 the sum is 2.35, so the two lines are
  // counted instead.
  return Number.isInteger(count) ? count : lines.length;
}

/**
 * The customer's name is recovered from the old label by cutting off its last " · " part, so
 * "Walk-in · 3 items" gives "Walk-in". The label's form and this pattern have to change together.
 * Pending order and visit stay as they were.
 */
export const withGoods = (session: ParkedTillSession, goods: SaleGoods): ParkedTillSession => ({
  ...session,
  label: buildParkedTillLabel({
    customerName: session.label.replace(/ · [^·]*$/, ''),
    itemCount: parkedItemCount(goods.items),
  }),
  cart: { ...session.cart, ...goods },
});

/**
 * An empty string is a text too and is kept; only other types become null.
 */
const text = (value: unknown): string | null => (typeof value === 'string' ? value : null);

/** Those of the keys that hold a text. */
const texts = <Key extends string>(record: Record<string, unknown>, ...keys: Key[]): Partial<Record<Key, string>> =>
  keys.reduce<Partial<Record<Key, string>>>(
    (found, key) => Object.assign(found, text(record[key]) !== null && { [key]: record[key] }),
    {},
  );

export function parseParkedTillSession(stored: unknown): ParkedTillSession | null {
  if (!isRecord(stored) || !isRecord(stored.cart)) return null;
  // `texts` leaves out whatever isn't a string, so these defaults also step in for a stored null
  // or number, which a default alone wouldn't replace.
  const {
    id,
    storeId,
    userId,
    pausedAt = nowIso(),
    label = 'Walk-in',
  } = texts(stored, 'id', 'storeId', 'userId', 'pausedAt', 'label');
  // Without its id, outlet or user a session can't be assigned to anyone, and it is dropped whole.
  if (id === undefined || storeId === undefined || userId === undefined) return null;
  const cart = parseSale(stored.cart);
  return {
    id,
    schemaVersion: PARKED_TILL_SCHEMA_VERSION,
    storeId,
    userId,
    pausedAt,
    label,
    cart,
    checkout: parseCheckout(stored.checkout),
  };
}

/**
 * An unreadable session is left out without costing the others. Anything but a list gives an empty
 * one.
 */
export const parseParkedTillSessions = (stored: unknown): ParkedTillSession[] =>
  Array.isArray(stored) ? stored.flatMap((session) => parseParkedTillSession(session) ?? []) : [];

/** Lines are taken as this application wrote them. */
const isStoredLine = (line: unknown): line is CartLine => isRecord(line) && typeof line.id === 'string';

export function parseSale(stored: Record<string, unknown>): ParkedTillSession['cart'] {
  const { pendingOrder, activeVisit } = stored;
  const items = Array.isArray(stored.items) ? stored.items.filter(isStoredLine) : [];
  // An older release kept the times of all changes.
  const changedAt = Array.isArray(stored.steps) ? stored.steps.at(-1) : stored.changedAt;
  // An empty cart without a mark gets none, since there are no goods to tell apart.
  return {
    items,
    // A cart kept by an older release gets the same mark in every tab.
    mark: text(stored.mark) ?? (items.length > 0 ? stableUuidFromSeed(JSON.stringify(items)) : null),
    changedAt: numberOr(changedAt, 0),
    pendingOrder: isRecord(pendingOrder) ? texts(pendingOrder, 'customerId', 'customerName') : null,
    activeVisit: isRecord(activeVisit) ? parseVisit(activeVisit) : null,
  };
}

function parseVisit(visit: Record<string, unknown>): ActiveVisit | null {
  const {
    visitId,
    customerId,
    startedAt = nowIso(),
    ...more
  } = texts(visit, 'visitId', 'customerId', 'startedAt', 'customerName', 'hubAction', 'openedAs');
  // A visit needs both ids. Without them the cart is still read, only with no visit.
  if (visitId === undefined || customerId === undefined) return null;
  // The two ids below are null when missing, while the optional texts in `more` are left out
  // altogether.
  return {
    visitId,
    customerId,
    startedAt,
    ...more,
    bagLocationId: text(visit.bagLocationId),
    ownerUserId: text(visit.ownerUserId),
  };
}

/**
 * Never fails: anything but a record reads as a checkout without a customer, taken now from the
 * floor. Unknown modes and sources fall back on the same two values.
 */
export function parseCheckout(stored: unknown): CartCheckout {
  const checkout = isRecord(stored) ? stored : {};
  return {
    customerId: text(checkout.customerId),
    customerName: text(checkout.customerName),
    customerPhone: text(checkout.customerPhone),
    fulfillmentMode: checkout.fulfillmentMode === 'deliver_later' ? 'deliver_later' : 'take_now',
    fulfillSourceType: checkout.fulfillSourceType === 'warehouse' ? 'warehouse' : 'floor',
    fulfillSourceLocationId: text(checkout.fulfillSourceLocationId),
  };
}
