/*
 * Checks the words for items under review through explainSyncReviewItem alone. One table covers
 * the differences between two versions of a customer, the other covers titles, subtitles,
 * sentences and hidden choices. Both start from the same customer update with a version conflict
 * and override only what a row is about.
 */
import { expect, it } from 'vitest';
import type { ReviewItem } from '@/services/sync/outbox';
import { explainSyncReviewItem } from '.';

/**
 * The spread comes last so that a row's fields win. Unless a row changes the error, the default
 * one leads to a story of two versions.
 */
const explain = (item: Partial<ReviewItem>) =>
  explainSyncReviewItem({
    id: 'row',
    entityType: 'customers',
    entityId: '1a2b3c4d-0000',
    entityLabel: 'Customer 1a2b3c4d…',
    operation: 'update',
    lastError: 'Version conflict',
    retryPolicyReason: 'needs_review',
    lastConflictAt: null,
    updatedAt: null,
    localPayload: {},
    serverSnapshot: null,
    additionalChanges: 0,
    ...item,
  });

/**
 * The longitude is the same on both sides, so a case turns on the latitude alone.
 */
const pin = (latitude: number) => ({ latitude, longitude: -0.2 });

// Null details mean that no difference was told: a phone the payload doesn't mention, a balance
// that isn't compared, and a pin exactly 0.0002 degrees away. The empty snapshot in the last row
// still counts as a saved version, because an empty object is truthy.
it.each([
  [{ name: 'Amaa' }, { name: 'Ama' }, 'On this phone the name is “Amaa”. The saved version is “Ama”.'],
  [{ phone: '' }, { phone: '024' }, 'The saved version’s phone number is “024”. This phone cleared it.'],
  [{}, { phone: '024' }, null],
  [{ credit_balance_cents: 0 }, { credit_balance_cents: -500 }, null],
  [pin(5.6002), pin(5.6), null],
  [pin(5.60021), pin(5.6), 'On this phone the shop location is different from the saved one.'],
  [{ is_active: 0 }, {}, 'This phone removed this customer. The saved version is still active.'],
])('tells %j from the saved %j', (localPayload, serverSnapshot, details) => {
  expect(explain({ localPayload, serverSnapshot })).toMatchObject({ kind: 'two_versions', details });
});

// toMatchObject ignores fields a row doesn't name. The check-in at 23:30 UTC stays on Monday
// because titles read UTC. The payment takes its amount from the payload, 1250 cents as 12.50, and
// its time from the snapshot. The last two rows are creates with no saved copy, where keeping the
// server side must not be offered.
it.each<[Partial<ReviewItem>, object]>([
  [
    { localPayload: { name: 'Yaw', phone: '1', town: 'Ho' }, serverSnapshot: { name: 'Ama' } },
    { whatHappened: 'This phone changed the name, the phone number, and the town.' },
  ],
  [
    { operation: 'delete', lastError: 'Permission denied' },
    { title: 'Customer 1a2b3c4d', whatHappened: expect.stringContaining('cannot delete customers') },
  ],
  [{ entityType: 'products', localPayload: { name: '1a2b3c4d5e' } }, { title: 'This product' }],
  [
    { entityType: 'agent_duty_sessions', localPayload: { checkin_at: '2025-03-03T23:30:00Z' } },
    { title: 'Duty day · Mon 3 Mar' },
  ],
  [
    {
      entityType: 'credit_transactions',
      localPayload: { type: 'payment', customer_name: 'Ama', amount_cents: 1250, currency: 'NGN' },
      serverSnapshot: { created_at: '2025-03-03T14:05:09Z' },
    },
    {
      title: 'Customer payment · Ama',
      subtitle: 'NGN 12.50 · 3 Mar 2025, 14:05',
      keepServer: { label: 'Keep online' },
    },
  ],
  [{ entityType: 'transactions', operation: 'create', lastError: 'Refused' }, { hideKeepServer: true }],
  [{ entityType: 'cash_ups', operation: 'create', lastError: 'Permission denied' }, { hideKeepServer: true }],
])('explains %j', (item, told) => {
  expect(explain(item)).toMatchObject(told);
});
