// How every list words and draws where an order stands.

type Status = string | null | undefined;

/**
 * Brings spellings together before a lookup: 'Out-For-Delivery' becomes 'out_for_delivery'. Null,
 * undefined and an empty string count as 'placed'. Spaces are left as they are.
 */
const keyOf = (status: Status): string => (status || 'placed').toLowerCase().replaceAll('-', '_');

const NAVY = '#2F4EB8';
const BATCHED = 'Batched for warehouse pick';
const DONE = 'Order completed and closed';

/** `color` is a key of the theme, or the fixed blue of a step on the way. */
export const FULFILLMENT_VISUALS = {
  new: { label: 'New', hint: 'Awaiting batch & assign', icon: 'flash', color: '#7B96F0' },
  approved: { label: 'Approved', hint: BATCHED, icon: 'sync', color: 'primary' },
  processing: { label: 'Processing', hint: BATCHED, icon: 'sync', color: 'primary' },
  packing: { label: 'Packing', hint: 'At packing station — verify items', icon: 'cube', color: '#3D5BD9' },
  packed: { label: 'Packed', hint: 'Packed — confirm delivery date next', icon: 'archive', color: NAVY },
  ready_for_delivery: {
    label: 'Ready for delivery',
    hint: 'Packed and waiting for delivery schedule',
    icon: 'checkmark-done',
    color: NAVY,
  },
  out_for_delivery: {
    label: 'Out for delivery',
    hint: 'Delivery date locked — out on the route',
    icon: 'bicycle',
    color: 'primaryStrong',
  },
  delivered: { label: 'Delivered', hint: DONE, icon: 'checkmark-circle', color: 'success' },
  closed: { label: 'Closed', hint: DONE, icon: 'checkmark-circle', color: 'success' },
  cancelled: { label: 'Cancelled', hint: 'Order cancelled', icon: 'close-circle', color: 'danger' },
  others: { label: 'Other', hint: 'Other status', icon: 'ellipse', color: 'neutral' },
} as const;

/**
 * Follows the table's own keys, so a new entry there becomes a valid key here without a second
 * list to keep up.
 */
export type FulfillmentVisualKey = keyof typeof FULFILLMENT_VISUALS;

/**
 * The words must be in the form keyOf returns, lower case with underscores, or they are never
 * found. The type checks that each one leads to an entry of the table.
 */
const OTHER_WORDS: ReadonlyMap<string, FulfillmentVisualKey> = new Map([
  ['placed', 'new'],
  ['pending', 'new'],
  ['assigned', 'processing'],
  ['ready', 'ready_for_delivery'],
  ['shipped', 'out_for_delivery'],
  ['fulfilled', 'delivered'],
  ['not_required', 'delivered'],
  ['canceled', 'cancelled'],
  ['other', 'others'],
]);

/**
 * Looks at own keys only, so a status such as 'constructor' doesn't match something inherited from
 * Object.
 */
const isVisualKey = (key: string): key is FulfillmentVisualKey => Object.hasOwn(FULFILLMENT_VISUALS, key);
const knownKeyOf = (key: string) => (isVisualKey(key) ? key : OTHER_WORDS.get(key));

/**
 * A word that neither table knows is drawn as 'new', not as 'others'.
 */
export const resolveFulfillmentVisualKey = (status?: Status): FulfillmentVisualKey =>
  knownKeyOf(keyOf(status)) ?? 'new';

export function fulfillmentStatusLabel(status?: Status): string {
  const key = keyOf(status);
  // 'not_required' is drawn like a delivered order but keeps its own wording, 'Not required', so
  // it skips the lookup.
  const known = key === 'not_required' ? undefined : knownKeyOf(key);
  // An unknown status is shown as it came, made readable: 'on_hold' becomes 'On hold'.
  return known ? FULFILLMENT_VISUALS[known].label : key.charAt(0).toUpperCase() + key.slice(1).replaceAll('_', ' ');
}

export { parseStage as normalizeFulfillmentStatus } from './fulfillment-stages';
