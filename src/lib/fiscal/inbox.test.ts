/*
 * Covers the fiscal inbox's buttons, the merging of several outlets and the plain wording of
 * errors, together with the choice of the document that belongs to a receipt. The cases mostly
 * turn on precedence: which reason, pattern or document wins when more than one could apply.
 */
import { expect, it } from 'vitest';
import { pickFiscalEventForReceipt, readFiscalEvent } from './event';
import { emptyTaxPicture, fiscalInboxActions, formatFiscalErrorPlain, mergeFiscalInboxes } from './inbox';

// An unknown reason such as "audit" hides the failed status behind it, so no button is offered.
it.each([
  [{ status: 'sent' }, ['callback']],
  [{ status: 'queued', needs_you_reason: 'stale' }, ['retry']],
  [{ status: 'failed', reprint_needed: true }, ['retry', 'reprint_done']],
  [{ status: 'failed', needs_you_reason: 'audit' }, []],
])('offers for %j: %j', (event, actions) => {
  expect(fiscalInboxActions({ id: 'e', ...event }, true)).toEqual(actions);
  expect(fiscalInboxActions({ id: 'e', ...event }, false)).toEqual([]);
});

it('merges outlets newest first, and sets stamps at one against a shortfall at another', () => {
  const inbox = (mode: string, created_at: string, stamped_cents: number) => ({
    mode,
    enabled: true,
    needs_you: [{ id: mode, status: 'failed', created_at }],
    in_flight: [],
    tax_picture: { ...emptyTaxPicture(), collected_cents: 120, refunds_cents: 20, stamped_cents },
  });
  // Each outlet has a net of 100. Together that is 200 against 150 stamped, leaving 50; adding up
  // the outlets' own shortfalls would give 100.
  expect(mergeFiscalInboxes([inbox('live', '2026-01', 150), inbox('sandbox', '2026-02', 0)])).toMatchObject({
    mode: 'mixed',
    needs_you: [{ id: 'sandbox' }, { id: 'live' }],
    tax_picture: { net_collected_cents: 200, unstamped_cents: 50 },
  });
});

it.each([
  ['GRA_EVAT_TIMEOUT:901', 'security key'],
  ['invoice not found', 'could not find'],
  ['E42:levy', 'could not stamp this sale (E42).'],
])('words the error %s', (code, words) => expect(formatFiscalErrorPlain(code)).toContain(words));

it.each([
  [{}, 'sale'],
  [{ receiptType: 'Credit note' }, 'note'],
  [{ receiptType: 'Return Receipt' }, 'newer'],
  [{ returnId: 'r1' }, 'older'],
])('picks for %j the document "%s"', (pick, id) => {
  // The last entry has no type and is read as a sale. "newer" stands before "older", so a return
  // without an id gets it.
  const events = [
    { id: 'note', doc_type: 'credit_note' },
    { id: 'newer', doc_type: 'refund', return_id: 'r2' },
    { id: 'older', doc_type: 'refund', return_id: 'r1' },
    { id: 'sale' },
  ];
  expect(pickFiscalEventForReceipt(events.map(readFiscalEvent), pick)?.id).toBe(id);
});
