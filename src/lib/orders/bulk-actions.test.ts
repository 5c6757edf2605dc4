/*
 * Checks order handling across several modules: which bulk actions a selection gets, how a status
 * is worded and marked, how a batch code ends, when money counts as held in escrow, and which
 * paths a fulfilment mode hides. Selections are written as short text, which a helper turns into
 * records.
 */
import { expect, it } from 'vitest';
import { isFulfilmentPathHidden } from '@/lib/navigation/fulfilment-menu';
import { buildLocalBatchCode } from './batches';
import { deriveBulkActions } from './bulk-actions';
import { escrowStatusForOrder } from './stage-change';
import { fulfillmentStatusLabel, resolveFulfillmentVisualKey } from './status-marks';

/** "status" or "status:batch". */
const ordersOf = (text: string) =>
  text.split(' ').map((order) => ({ fulfillmentStatus: order.split(':')[0], fulfillmentBatchId: order.split(':')[1] }));

// Labels are compared in sequence, so the rows fix the order of the actions too. The third row
// relies on ready_for_delivery parsing as the packed stage. 'placed:a' can't be batched because it
// has a batch already, and one cancelled order withholds batching from the whole selection.
it.each([
  ['placed pending processing', ['Batch & assign (3)', 'Export']],
  ['processing:a processing:b', ['Mark picked (2 batches)', 'Export']],
  ['packed:a ready_for_delivery:a', ['Lock delivery', 'Reassign', 'Export']],
  ['out_for_delivery', ['Mark delivered', 'Export']],
  ['placed:a', ['Export']],
  ['placed cancelled', ['Export']],
])('offers for %s: %j, and only to a team that may fulfil', (orders, labels) => {
  const offered = (context: Parameters<typeof deriveBulkActions>[1]) =>
    deriveBulkActions(ordersOf(orders), context).actions.map(({ label }) => label);
  expect(offered({ canFulfill: true })).toEqual(labels);
  expect(offered({ canFulfill: false })).toEqual(['Export']);
  expect(offered({ canFulfill: true, fulfilmentMode: 'tickets' })).toEqual(['Export']);
});

// Wording and mark fall back separately: 'on_hold' keeps its own words but gets the mark of a new
// order. 'constructor' is a name that plain objects inherit, so a bare lookup by key would find
// something for it.
it.each([
  [null, 'New', 'new'],
  ['Ready-For-Delivery', 'Ready for delivery', 'ready_for_delivery'],
  ['not_required', 'Not required', 'delivered'],
  ['on_hold', 'On hold', 'new'],
  ['constructor', 'Constructor', 'new'],
])('marks %s as "%s"', (status, label, key) => {
  expect([fulfillmentStatusLabel(status), resolveFulfillmentVisualKey(status)]).toEqual([label, key]);
});

it.each([
  ['a', 'AX'],
  ['', 'ST'],
  ['商店', 'XX'],
])('ends the batch code of the outlet "%s" in %s', (name, letters) => {
  // 163 / 256 makes the random byte exactly 163, which is A3 in hex.
  expect(buildLocalBatchCode(name, new Date('2026-12-17T17:05:09Z'), 163 / 256)).toBe(`2612171705-A3-${letters}`);
});

it('keeps mobile money in escrow, whatever the answer says', () => {
  expect(escrowStatusForOrder('not_applicable', { payment_method: 'MTN', payment_confirmed_at: 'then' })).toBe(
    'held_in_escrow',
  );
  // For cash the given status comes back as it is.
  expect(escrowStatusForOrder('released', { payment_method: 'cash' })).toBe('released');
});

// A trailing slash and a query don't keep a path from matching, while '/unpacking' shows that
// containing the word 'packing' isn't enough.
it.each([
  ['/(tabs)/quick-serve/', 'assignment', true],
  ['/serve/1', 'assignment', false],
  ['/packing/1?x=serve', 'tickets', true],
  ['/unpacking', 'tickets', false],
] as const)('%s in the mode %s is hidden: %s', (path, mode, isHidden) => {
  expect(isFulfilmentPathHidden(path, mode)).toBe(isHidden);
});
