import { describe, expect, it } from 'vitest';
import { isIdempotentMoneyConflict, matchesCurrentMoneyMirror, sameField, savedCustomerContacts } from './review-rules';

it('compares cents as numbers and everything else as it stands', () => {
  expect(sameField('total_cents', '100', 100)).toBe(true);
  expect(sameField('total_cents', '1e2', 100)).toBe(false);
  expect(sameField('total_cents', 100.5, 100.5)).toBe(false);
  expect(sameField('status', '1', 1)).toBe(false);
  expect(sameField('metadata', { a: [1, { b: null }] }, { a: [1, { b: null }] })).toBe(true);
  expect(sameField('metadata', { a: undefined }, { b: undefined })).toBe(false);
});

describe('money that the server has already', () => {
  const payment = { id: 'c1', store_id: 'a', customer_id: 'k', amount_cents: '500', type: 'payment' };
  const nulls = { transaction_id: null, deleted_at: null, cheque_details: null, visit_id: null };
  const saved = { ...payment, ...nulls, tenant_id: 'a', amount_cents: 500, version: 3 };
  const isDuplicate = (payload: object, server: object = saved, operation = 'create') =>
    isIdempotentMoneyConflict(
      { entityType: 'credit_transactions', entityId: 'c1', operation, payload: { ...payload } },
      { ...server },
      'a',
    );

  it.each([
    ['a new record without its empty fields', isDuplicate(payment), true],
    ['bookkeeping on either side', isDuplicate({ ...payment, version: 1, local_outbox_store_id: 'a' }), true],
    ['an update that doesn’t say that a field is empty', isDuplicate(payment, saved, 'update'), false],
    ['a full update', isDuplicate({ ...payment, ...nulls }, saved, 'update'), true],
    ['a removal', isDuplicate({ ...payment, ...nulls }, saved, 'delete'), false],
    ['another amount', isDuplicate({ ...payment, amount_cents: 501 }), false],
    ['another outlet', isDuplicate(payment, { ...saved, store_id: 'b', tenant_id: 'b' }), false],
    ['a field that the server lacks', isDuplicate({ ...payment, notes: 'x' }), false],
    ['a voided one', isDuplicate(payment, { ...saved, is_voided: true }), false],
  ])('%s', (_what, actual, expected) => {
    expect(actual).toBe(expected);
  });

  it('must still stand on this device as it was sent', () => {
    const local = { ...saved, tenant_id: undefined, cheque_details: '{"status":"cleared"}' };
    const server = { ...saved, cheque_details: { status: 'cleared' } };
    expect(matchesCurrentMoneyMirror('credit_transactions', local, server, 'a')).toBe(true);
    expect(matchesCurrentMoneyMirror('credit_transactions', { ...local, amount_cents: 1 }, server, 'a')).toBe(false);
  });
});

describe('a customer’s contact details', () => {
  const server = { id: 'k', name: 'Ama', phone: null, credit_limit_cents: 500, is_active: true, deleted_at: null };
  it.each<[string, object, object | null]>([
    ['alone may give way', { id: 'k', phone: '024', is_active: 1 }, { phone: null }],
    ['with a credit limit may not', { id: 'k', phone: '024', credit_limit_cents: 900 }, null],
    ['are named as what changed', { id: 'k', phone: '024', changed_fields: ['phone'] }, { phone: null }],
    ['must be all that changed', { id: 'k', phone: '024', changed_fields: ['phone', 'party_type'] }, null],
    ['must be there', { id: 'k' }, null],
  ])('%s', (_what, payload, contacts) => {
    expect(savedCustomerContacts('update', { ...payload }, server)).toEqual(contacts);
    expect(savedCustomerContacts('create', { ...payload }, server)).toBeNull();
  });
});
