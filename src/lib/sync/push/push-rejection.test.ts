/*
 * Checks how the answer to a pushed row is read and sorted: into a final refusal, one for a person
 * to look at, or neither, and whether the push cycle settles it itself. Further tests cover the
 * notices shown to people, the status of a whole cycle and the link between a customer and an
 * institution. Each works on plain values, with no server or database.
 */
import { describe, expect, it } from 'vitest';
import { customerInstitutionFieldsForUpsert, withInstitutionPartyLink } from '../review/institution-link';
import {
  classifyPaymentAllocationPushFailure,
  creditLimitPushNotice,
  isNeedsReviewPushRejection,
  isNonRetriablePushRejection,
  mainPushHandlesRefusal,
} from './push-rejection';
import { type PushResult, pushCycleStatus, readPushResult, splitCorrectionNotice } from './push-result';

// Null means neither of the two. In the first case the reason outweighs `needs_review`, so the
// refusal is final.
it.each<[Partial<PushResult>, kind: 'final' | 'review' | null]>([
  [{ reason: 'after_suspend', needs_review: true }, 'final'],
  [{ code: 'PERMISSION_DENIED' }, 'final'],
  [{ retryable: false }, 'review'],
  [{ error: 'sale_projection_rejected' }, 'review'],
  [{ error: 'Insufficient stock at location ' }, null],
  [{ code: 'SKU_EXISTS' }, null],
])('tells a refusal with %j as %s', (result, kind) => {
  // Both questions are put to each answer, so that none can be final and up for review at once.
  expect(isNonRetriablePushRejection(result)).toBe(kind === 'final');
  expect(isNeedsReviewPushRejection(result)).toBe(kind === 'review');
});

it('reads an answer whatever types the server used', () => {
  // Numbers become text for `id` and `code`, but 'true' and 1 don't pass as booleans.
  // `needsReview` is taken as another spelling of `needs_review`.
  expect(readPushResult({ id: 7, success: 'true', code: 23502, retriable: 1, needsReview: true })).toMatchObject({
    id: '7',
    success: undefined,
    code: '23502',
    retriable: undefined,
    needs_review: true,
  });
  expect([null, 'x', {}, []].map(readPushResult)).toEqual([null, null, null, null]);
});

// A retriable answer that also names a release is a wait, not a plain retry. A `server_row` turns
// what would be an automatic credit into a review.
it.each<[Partial<PushResult>, ReturnType<typeof classifyPaymentAllocationPushFailure>]>([
  [{ retriable: true }, 'retry'],
  [{ retriable: true, released_by: 'parent_record' }, null],
  [{ reason: 'allocation_rejected', code: 'ALLOCATION_OVER_PAYMENT' }, 'auto_credit'],
  [{ reason: 'allocation_rejected', code: 'ALLOCATION_OVER_PAYMENT', server_row: {} }, 'review'],
  [{ needs_review: true }, 'review'],
  [{ code: 'VERSION_CONFLICT' }, null],
])('a refused share of a payment with %j: %s', (result, failure) => {
  expect(classifyPaymentAllocationPushFailure('payment_allocations', { id: 'q', ...result })).toBe(failure);
  // The very same answers mean nothing for the neighbouring table.
  expect(classifyPaymentAllocationPushFailure('use_credit_allocations', { id: 'q', ...result })).toBeNull();
});

// The table matters as much as the code: a missing permission is settled for a sale but not for a
// product, and a credit limit for 'sales' but not for 'orders'.
it.each<[entityType: string, Partial<PushResult>, handled: boolean]>([
  ['use_credit_allocations', {}, true],
  ['sales', { code: 'CREDIT_LIMIT' }, true],
  ['orders', { code: 'CREDIT_LIMIT' }, false],
  ['credit_transactions', { code: 'STORE_CREDIT_ID_REUSED' }, true],
  ['credit_transactions', { reason: 'cod_short_supply_sale_missing' }, true],
  ['transactions', { code: 'PERMISSION_DENIED' }, true],
  ['products', { code: 'PERMISSION_DENIED' }, false],
  ['products', { code: '23502' }, true],
  ['products', { code: 'PRODUCT_KEPT' }, true],
  ['agent_visits', { code: 'VERSION_CONFLICT' }, true],
  ['agent_visits', { retryable: true }, true],
  ['agent_visits', { retryable: false }, false],
])('a refusal of %s with %j is settled by the cycle: %s', (entity_type, result, handled) => {
  expect(mainPushHandlesRefusal({ entity_type }, { id: 'q', ...result })).toBe(handled);
});

it('says what a person should know', () => {
  // The server's own words win, trimmed; a blank text falls back to a fixed sentence.
  expect(creditLimitPushNotice({ code: 'CREDIT_LIMIT', error: ' Over by 5 ' })).toBe('Over by 5');
  expect(creditLimitPushNotice({ code: 'CREDIT_LIMIT', error: ' ' })).toContain('over the credit limit');
  expect(creditLimitPushNotice({ code: 'OTHER', error: 'x' })).toBeNull();
  expect(splitCorrectionNotice({ note: ' GHS 5 went to #7. ' })).toContain('on sync. GHS 5 went to #7. The');
  // A note alone isn't enough: this kind gets no notice.
  expect(splitCorrectionNotice({ kind: 'duplicate', note: 'x' })).toBeNull();
});

// Excluded rows don't count against the cycle: 3 of 5 with 2 excluded is all that could succeed,
// while 1 of 5 with 2 leaves two undone. An empty cycle is a success.
it.each([
  [3, 5, 2, 'success'],
  [0, 0, 0, 'success'],
  [1, 5, 2, 'partial'],
  [0, 5, 0, 'failed'],
])('%d of %d rows, %d excluded: %s', (succeeded, total, excluded, status) => {
  expect(pushCycleStatus(succeeded, total, excluded)).toBe(status);
});

describe('a customer that is an institution', () => {
  const school = { party_type: 'Institution', institution_id: ' i1 ' };
  const linked = { party_type: 'institution', institution_id: 'i1' };
  // A candidate without an id is passed over for the next. An id without a type proves nothing
  // until a candidate says institution, and a payload that says person comes back untouched,
  // spaces included.
  it.each([
    ['takes the link from the first who knows it', {}, [{ party_type: 'institution' }, school], linked],
    ['stays a person', { party_type: 'PERSON ' }, [school], { party_type: 'PERSON ' }],
    ['gets its type from the local row', { institution_id: 'i1' }, [school], linked],
    ['needs somebody to say so', { institution_id: 'i1' }, [null, { party_type: 'person' }], { institution_id: 'i1' }],
  ])('%s', (_what, payload, candidates, expected) => {
    expect(withInstitutionPartyLink(payload, candidates)).toEqual(expected);
  });

  it('keeps its link when the pulled row lacks it', () => {
    // The null type of the pulled row counts as unknown, so the local link fills it. With nothing
    // known on either side the customer is a person.
    expect(customerInstitutionFieldsForUpsert({ party_type: null }, school)).toEqual(linked);
    expect(customerInstitutionFieldsForUpsert({}, null)).toEqual({ party_type: 'person', institution_id: null });
  });
});
