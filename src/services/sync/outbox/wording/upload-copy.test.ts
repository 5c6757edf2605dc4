/*
 * Checks the wording of stopped uploads together with the rules that decide what may be done with
 * them, and the titles given to queued changes. Tables of cases feed plainLanguagePushError and
 * explainStoppedUpload, whose branches are tried in order, so several rows exist to pin down which
 * branch wins. The remaining tests call the list line, the retry and discard rules, the discard
 * question and summarizeQueuedChange directly. No database or shared changing state is involved.
 */
import { describe, expect, it } from 'vitest';
import { DUPLICATE_CHEQUE_MESSAGE } from '@/lib/receivables/cheque-details';
import { kindsThat } from '@/lib/sync/outbox/kinds';
import { queueRecordId } from '@/lib/sync/outbox/outbox-row';
import { AFTER_ACCESS_ENDED } from '@/lib/sync/push/push-rejection';
import { describeOrderQueuePayload, summarizeQueuedChange } from './change-summary';
import {
  blockedUploadCopy,
  discardUploadConfirmBody,
  explainStoppedUpload,
  HELD_FOR_OTHER_OUTLET_COPY,
  plainLanguagePushError,
} from './upload-copy';
import {
  canDiscardBlockedOutbound,
  canDropBlockedCustomerDelete,
  canRetryBlockedOutbound,
  isHeldForOtherOutlet,
  outboundWillUpload,
} from './upload-rules';

// Columns are the stored error, the retry reason and the expected text. The stock row carries
// needs_review as well, which proves that the exact stock error is tested before the reason. The
// cheque row has no reason: its own words "Needs review" lead to that branch. The last row shows
// that codes match whatever their case.
it.each([
  ['  ', null, null],
  ['', 'gate_b_waiting', /^Waiting to send until the required sign-in/],
  ['Ama has to sign in', 'gate_b_waiting', 'Ama has to sign in'],
  ['Version conflict on row 7', null, /^Another device already saved a newer version/],
  ['Insufficient stock at location', 'needs_review', /^Online stock at this location is too low/],
  ['Needs review: payment_allocations_credit_sale_uidx', null, /do not pick a local-vs-online copy/],
  ['TypeError: x is not a function', null, /^The server could not accept this change/],
  ['Price must be above zero', null, 'Price must be above zero'],
  ['FULFILLMENT_SUPERSEDED', null, /^The server already has this order/],
])('says %j (%s) in plain words', (error, reason, text) => {
  const plain = plainLanguagePushError(error, reason);
  // A pattern checks the start or a telling part of a long sentence; a string or null has to match
  // exactly.
  if (text instanceof RegExp) expect(plain).toMatch(text);
  else expect(plain).toBe(text);
});

describe('a stopped upload', () => {
  // The base for the cases below: a failed edit of a product, without a retry reason or an error.
  // Each case overrides just the fields it is about.
  const change = { entityType: 'products', operation: 'update', syncStatus: 'failed' };

  it.each([
    [{ syncStatus: 'processing' }, null, []],
    [
      { entityType: 'sales', operation: 'create', retryPolicyReason: 'needs_review' },
      /ask a manager\.$/,
      ['send_again'],
    ],
    [
      {
        ...{ entityType: 'sales', operation: 'create', retryPolicyReason: 'non_retriable' },
        errorMessage: AFTER_ACCESS_ENDED,
      },
      /The owner can send it\.$/,
      ['send_again'],
    ],
    [
      {
        ...{ entityType: 'credit_transactions', operation: 'create', retryPolicyReason: 'needs_review' },
        errorMessage: 'This sale would put this customer over the credit limit.',
      },
      /raise the customer’s credit limit/,
      ['send_again'],
    ],
    [
      { entityType: 'sales', operation: 'create', retryPolicyReason: 'needs_review', errorMessage: 'duplicate key' },
      /choose which copy/,
      ['dont_send', 'send_again'],
    ],
    [
      {
        ...{ entityType: 'credit_transactions', operation: 'create', retryPolicyReason: 'needs_review' },
        errorMessage: DUPLICATE_CHEQUE_MESSAGE,
      },
      /^One cheque pays once/,
      ['send_again'],
    ],
    [
      { entityType: 'customers', operation: 'delete', retryPolicyReason: 'non_retriable' },
      /not allowed to delete customers/,
      ['drop_removal'],
    ],
    [
      { entityType: 'inventory', retryPolicyReason: 'needs_review', errorMessage: 'Insufficient stock at location' },
      /Online does not have it yet/,
      ['send_again', 'dont_send'],
    ],
    [{ retryPolicyReason: 'version_conflict' }, /instead of overwriting what is online/, []],
    [{ errorMessage: 'OFF_CATALOG_LISTING' }, /not on this outlet’s list/, ['dont_send']],
    [{ errorMessage: 'no such column: x' }, /this phone needs an update/, ['update_phone']],
    [
      { errorMessage: 'column "x" of relation "y" does not exist' },
      /the online system had a problem/,
      ['send_again', 'dont_send'],
    ],
    [{ syncStatus: 'pending', pushAttempts: 6 }, /^Sync tried several times/, ['send_again', 'dont_send']],
    [
      { errorMessage: 'payment_allocations_credit_sale_uidx' },
      /^The server rejected this cheque clear/,
      ['send_again'],
    ],
  ])('%j', (fields, why, actions) => {
    // The order of the expected actions counts too. Among the cases, the inventory row is an
    // update, yet it ends at the last card instead of the choice between two copies, so the rules
    // treat it as a new record that isn't online.
    const card = explainStoppedUpload({ ...change, ...fields });
    // A null pattern means that no card is expected at all. A version conflict also has no
    // actions, but it does have a card.
    if (why) expect(card?.why).toMatch(why);
    else expect(card).toBeNull();
    expect(card?.actions.map((action) => action.id) ?? []).toEqual(actions);
  });

  it('has one line in the list', () => {
    const refused = { ...change, retryPolicyReason: 'non_retriable' };
    expect(blockedUploadCopy({ ...change, willUpload: true })).toBeNull();
    expect(blockedUploadCopy({ ...refused, errorMessage: 'OFF_CATALOG_ORIGIN' })).toMatch(
      /stayed on its previous catalog/,
    );
    // With no stored error this sentence comes from plainLanguagePushError, not from the similar
    // fallback at the end of blockedUploadCopy.
    expect(blockedUploadCopy(refused)).toBe('This phone is not allowed to send this change.');
    // Neither an error nor a reason is given, so the six attempts alone select this line.
    expect(blockedUploadCopy({ ...change, pushAttempts: 6 })).toMatch(/^Sync stopped retrying/);
    expect(blockedUploadCopy({ ...refused, entityType: 'customers', customerRemoval: true })).toMatch(
      /^This phone is not allowed to delete/,
    );
  });

  it('offers only what can be done with it', () => {
    const held = { ...change, retryPolicyReason: 'store_session_mismatch' };
    expect(outboundWillUpload(held)).toBe(false);
    // The same held change may go once it is released for the outlet that sync is working for.
    expect(outboundWillUpload({ ...held, heldReleasedForSyncStore: true })).toBe(true);
    expect(isHeldForOtherOutlet({ ...held, willUpload: false })).toBe(true);
    expect(blockedUploadCopy(held)).toBe(HELD_FOR_OTHER_OUTLET_COPY);
    expect(canRetryBlockedOutbound(held)).toBe(false);
    // A pending change can be retried by hand only if sync won't send it by itself; this line and
    // the next differ in willUpload alone.
    expect(canRetryBlockedOutbound({ ...change, syncStatus: 'pending', willUpload: true })).toBe(false);
    expect(canRetryBlockedOutbound({ ...change, syncStatus: 'pending', willUpload: false })).toBe(true);
    // The right to manage the queue is given in all three checks. The failed product change may be
    // discarded, while the pending one and the sale may not.
    expect(canDiscardBlockedOutbound({ ...change, canManageQueue: true })).toBe(true);
    expect(canDiscardBlockedOutbound({ ...change, canManageQueue: true, syncStatus: 'pending' })).toBe(false);
    expect(canDiscardBlockedOutbound({ ...change, canManageQueue: true, entityType: 'sales' })).toBe(false);
    // The operation here is still update, so the customerRemoval flag is what marks the removal.
    expect(canDropBlockedCustomerDelete({ ...change, entityType: 'customers', customerRemoval: true })).toBe(true);
  });

  it('says what happens when it is given up', () => {
    const question = (entityType: string, operation: string) =>
      discardUploadConfirmBody({ entityType, operation, entityLabel: 'Ama' });
    expect(question('product_uom_stacks', 'update')).toMatch(
      /^Ama will be removed .* reloads the product list from the server\.$/,
    );
    // A customer created here may have no copy online to go back to, whereas an edited one does,
    // hence the two endings.
    expect(question('customers', 'create')).toMatch(/The change stays on this phone only\.$/);
    expect(question('customers', 'update')).toMatch(/This phone then shows what is saved online\.$/);
  });
});

describe('naming a queued change', () => {
  it('finds the record behind an outlet’s id', () => {
    expect(queueRecordId('transactions', 'store-a:sale-1')).toBe('sale-1');
    // The prefix is taken off only when there is text on both sides of the colon. The line after
    // shows that a customer's id is left whole even with a colon in it.
    for (const id of [':sale-1', 'store-a:']) expect(queueRecordId('transactions', id)).toBe(id);
    expect(queueRecordId('customers', 'a:b')).toBe('a:b');
  });

  it('tells a sale, an order and a customer in words', () => {
    // The quantity arrives as text and is rounded for display, 2.50001 to 2.5. Soap has no
    // quantity and stands alone, and the third name is left out of the summary. The 1200 cents
    // become ₵12.00.
    const items = [{ product_name: 'Rice', quantity: '2.50001' }, { name: 'Soap' }, { name: '0b0e7c1a11' }];
    const sale = { transaction: { customer_name: 'Ama', total_cents: 1200, currency: 'GHS' }, items };
    expect(summarizeQueuedChange({ entityType: 'transactions', operation: 'create', payload: sale })).toEqual({
      title: 'Sale for Ama',
      detail: '₵12.00 · Rice × 2.5, Soap',
    });
    const order = { fulfillmentStatus: 'ready_for_delivery' };
    expect(describeOrderQueuePayload(order)).toBe('Packed');
    // The payload holds nothing but the stage, so the customer and the receipt number in the title
    // must come from these looked-up facts.
    const lookedUp = { customerName: 'Kofi', receiptNumber: '#17' };
    expect(summarizeQueuedChange({ entityType: 'orders', operation: 'update', payload: order, lookedUp })).toEqual({
      title: 'Order #17 for Kofi',
      detail: 'Packed',
    });
    expect(summarizeQueuedChange({ entityType: 'customers', operation: 'delete', payload: null })).toEqual({
      title: 'Customer',
      detail: 'Removed',
    });
  });

  it('knows a word for each kind of change', () => {
    const titleOf = (entityType: string) =>
      summarizeQueuedChange({ entityType, operation: 'update', payload: null }).title;
    // A title that starts with a small letter counts as a kind without a word of its own.
    // Comparing the filtered list with an empty one makes a failure show which kinds those are.
    expect(kindsThat(() => true).filter((kind) => /^[a-z]/.test(titleOf(kind)))).toEqual([]);
  });
});
