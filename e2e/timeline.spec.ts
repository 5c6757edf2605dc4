/*
 * Follows one sale with a deposited cheque through its timeline, first on a phone's viewport and
 * then on a wide one. The sale is looked up in the demo data on the server, and its page is opened
 * by address. From there the test visits the cheque's details, downloads the statement and sends a
 * problem report, which must arrive in the store once.
 */
import { readFileSync } from 'node:fs';
import { OWNER } from '../server/demo/people';
import { chequeStatus } from '../src/lib/receivables/credit-balance';
import { expect, goTo, PHONE, test } from './fixtures';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' }, viewport: PHONE });
// Triples the time limit for the test in this file.
test.slow();

test('a sale that waits on a cheque tells its story, as a statement too, and can be reported', async ({
  till,
  server,
}) => {
  const { store } = server;
  const outlet = store.all('stores').find(({ name }) => name.startsWith('Adom Wholesale'));
  // Chosen by its status and not by a fixed id, so the demo data must hold at least one deposited
  // cheque for this outlet.
  const waiting = store
    .ofOutlet('credit_transactions', outlet?.id ?? '')
    .find((row) => row.type === 'cheque' && chequeStatus(row.cheque_details) === 'deposited');
  await goTo(till, `${server.url}/timeline/${waiting?.transaction_id}`, OWNER);
  await expect(till.getByText('Pending cheques stay in Owed')).toBeVisible();
  await expect(till.getByText("Doesn't add up")).toBeHidden();

  await till
    .getByRole('button', { name: /^Cheque \(pending\).*Show on timeline/ })
    .first()
    .click();
  const cheque = till.getByRole('button', { name: 'View cheque: Cheque · Issued' }).first();
  // The click on the cheque's summary must have scrolled its timeline entry into view.
  await expect(cheque).toBeInViewport();
  await cheque.click({ position: { x: 20, y: 16 } });
  await expect(till.getByRole('dialog').getByText('Status history')).toBeVisible();
  await till.keyboard.press('Escape');

  await till.setViewportSize({ width: 1440, height: 900 });
  // Starts listening before the click that causes the download, and is awaited only when the file
  // is read.
  const download = till.waitForEvent('download');
  await till.getByRole('button', { name: 'Share statement' }).click();
  expect(readFileSync(await (await download).path(), 'utf8')).toContain('(not yet cleared)');

  await till.getByRole('button', { name: 'Report a problem' }).click();
  await till.getByRole('button', { name: 'Send report' }).click();
  await expect(till.getByText(/Your ticket is DR-/)).toBeVisible();
  expect(store.all('diagnostic_reports')).toHaveLength(1);
});
