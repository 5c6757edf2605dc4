/*
 * Table tests for the two pure helpers behind the quit confirmation: the labels in their fixed
 * order, and queue counts folded into two numbers.
 */
import { expect, it } from 'vitest';
import { buildQuitConfirmReasons, summarizeQuitQueue } from './quit-confirm';

it.each([
  [{ salePending: false, parkedCarts: 0 }, []],
  [{ salePending: true, parkedCarts: 1 }, ['Active sale in progress', '1 parked cart']],
  [{ salePending: false, parkedCarts: 2 }, ['2 parked carts']],
])('gives the reasons against quitting with %o', (till, labels) => {
  expect(buildQuitConfirmReasons(till).map(({ label }) => label)).toEqual(labels);
});

// Attention is capped by the failed count: 5 to review but 3 failed gives 3. A count of -1 is
// taken as 0, so the second row waits for 0 + 0 + 4 - 1 = 3.
it.each([
  [
    { pending: 2, processing: 1, failed: 3, needsReview: 5 },
    { waiting: 3, attention: 3 },
  ],
  [
    { pending: 0, processing: -1, failed: 4, needsReview: 1 },
    { waiting: 3, attention: 1 },
  ],
])('sums up the queue %o', (counts, expected) => expect(summarizeQuitQueue(counts)).toEqual(expected));
