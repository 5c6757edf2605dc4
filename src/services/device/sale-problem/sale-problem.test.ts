/*
 * Runs sale reports against a local database and a test server: what a report holds and hides, how
 * it shrinks, and how notes are redacted. The sales are recorded through the selling helpers, so
 * the captured rows come from the application's own writes.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { buildSaleProblemSnapshot, MAX_PROBLEM_BYTES, reportSaleProblem } from '.';
import { sanitizeLedgerNote } from './redaction';

const server = withOpenTill();
const about = (saleId: string) => ({ storeId: TINY.storeId, saleId, screen: { route: '/timeline' } });

it('reaches support with the sale’s rows and without the customer’s contact details', async () => {
  // The phone number and the nested email are planted here so that the search of the whole
  // snapshot below can prove them gone.
  const saleId = await sell(
    cocoaFor(6000, 'on_account', 6000, { customerPhone: '0249998877', nested: { email: 'a@b.gh' } }),
  );
  const snapshot = await buildSaleProblemSnapshot(about(saleId));
  expect(snapshot).toMatchObject({
    capture_errors: [],
    display: { money: { owedCents: 6000 } },
    local: { stores: [{}], customers: [{}], sale_items: [{}], credit_transactions: [{ amount_cents: 6000 }] },
  });
  expect(snapshot.queue.map((row) => row.entity_type)).toContain('transactions');
  expect(JSON.stringify(snapshot)).not.toMatch(/0249998877|a@b\.gh|"phone"|payload|author_token/);

  expect(await reportSaleProblem(about(saleId), 'Looks wrong')).toMatchObject({
    sent: true,
    ticket: expect.any(String),
  });
  expect(JSON.stringify(server().store.all('diagnostic_reports'))).toContain(
    `"subject":{"type":"sale","id":"${saleId}"}`,
  );
});

it('sheds the items first when it is too large, and names what it couldn’t read', async () => {
  const saleId = await sell(cocoaFor(6000, 'on_account'));
  // The name alone fills the limit, so the rest of the snapshot pushes it over. Dropping the items
  // is enough, and `customer_ledger` staying false shows that no later step ran.
  await (await getLocalDb()).runAsync('UPDATE sale_items SET product_name = ?', ['x'.repeat(MAX_PROBLEM_BYTES)]);
  expect(await buildSaleProblemSnapshot(about(saleId))).toMatchObject({
    local: { sale_items: [], credit_transactions: [{}] },
    truncated: { items: true, customer_ledger: false },
  });
  // For an unknown sale only the timeline fails; the row queries find nothing, which is no error.
  expect(await buildSaleProblemSnapshot(about('gone'))).toMatchObject({
    display: null,
    capture_errors: ['timeline: Sale not found'],
  });
});

// The cheque number 000123 is too short for a phone number and stays. A note without a marker goes
// whole, and blanks are trimmed to nothing.
it.each([
  ['cheque tender 000123 call 024 123 4567', 'cheque tender 000123 call [number removed]'],
  ['pay_key:1 · ama@shop.gh +233241234567', 'pay_key:1 · [email removed] [number removed]'],
  ['paid at the gate', '[free text removed]'],
  ['  ', ''],
])('redacts the note "%s"', (note, kept) => expect(sanitizeLedgerNote(note)).toBe(kept));
