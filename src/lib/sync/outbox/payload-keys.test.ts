/*
 * Checks that the outbox's notes come off a payload without touching the caller's object, and that
 * stored text is rewritten only where a missing-parent note stands at its top level.
 */
import { expect, it } from 'vitest';
import { withoutAllocationParentMissingSince, withoutLocalQueueKeys } from './payload-keys';

it('takes the outbox’s own notes out of a payload and leaves any other value alone', () => {
  const plain = { id: 'a', local_note: 'the shop’s own' };
  for (const value of [plain, null, 'text', 7, [{ local_gate_b_waiting: 1 }]]) {
    expect(withoutLocalQueueKeys(value)).toBe(value);
  }
  const noted = { local_gate_b_waiting: {}, local_outbox_store_id: 's', id: 'a' };
  expect(withoutLocalQueueKeys(noted)).toEqual({ id: 'a' });
  // The keys come off a copy, so the queued object keeps its notes.
  expect(noted).toHaveProperty('local_gate_b_waiting');
});

it('removes the missing-parent note, or says that there is none', () => {
  expect(withoutAllocationParentMissingSince('{"local_parent_missing_since":"x","id":"a"}')).toBe('{"id":"a"}');
  // The array holds the key's name only as an element, so nothing is removed.
  for (const text of ['{"id":"a"}', '["local_parent_missing_since"]', 'broken', '', null]) {
    expect(withoutAllocationParentMissingSince(text), String(text)).toBeNull();
  }
});
