/*
 * Changes the settings of outlets in the browser and compares them with the rows on the server.
 * The first test edits an outlet other than the open one, has a bad price refused, saves a good
 * one and then asks to close the outlet. The second chooses a price book on one tab and saves from
 * another, so changes have to outlive a change of tab.
 */
import { OWNER } from '../server/demo/people';
import { DESKTOP, expect, openAddress, test } from './fixtures';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' }, viewport: DESKTOP });

test('the owner changes another outlet’s name and delivery price, and closes it', async ({ till, server }) => {
  const outletNamed = (name: RegExp) => server.store.all('stores').find((row) => name.test(row.name));
  const corner = outletNamed(/Corner/);
  // Looks the row up by id, since the test changes the name by which it was found.
  const rowNow = () => server.store.get('stores', String(corner?.id));
  // Only the next such request is held, for a second and a half, which leaves time to press while
  // the first outlet is still being read.
  server.faults.next(/payout-profile$/, { kind: 'slow', ms: 1500 });
  await openAddress(till, '/merchant/outlets');
  // A press that began while the first outlet was still being read counts too: else its name would be typed over.
  await till.getByRole('button', { name: /^Adom Corner Shop/ }).hover();
  // The press is split in two: the button goes down before the form is there and comes up after
  // it, so the page changes under the pointer.
  await till.mouse.down();
  await till.getByLabel('Outlet Display Name').waitFor();
  await till.mouse.up();
  await till.getByLabel('Outlet Display Name').fill('Adom Kiosk, Osu');
  await till.getByRole('tab', { name: 'Shipping' }).click();
  await till.getByRole('button', { name: 'Flat rate' }).click();
  await till.getByLabel(/^Flat fee/).fill('free');
  await till.getByRole('button', { name: 'Save changes' }).click();
  await expect(till.getByText(/^Enter the flat delivery fee/)).toBeVisible();
  // The refused price holds back the whole save, so the new name hasn't reached the server either.
  expect(rowNow()?.name).toBe(corner?.name);
  await till.getByLabel(/^Flat fee/).fill('12.50');
  await till.getByRole('button', { name: 'Save changes' }).click();
  await expect(till.getByText('Outlet settings saved.')).toBeVisible();
  expect(rowNow()?.name).toBe('Adom Kiosk, Osu');
  // The price is typed in whole units and stored in cents: 12.50 becomes 1250.
  expect(server.store.get('store_settings', String(corner?.id))?.delivery_pricing_policy).toMatchObject({
    mode: 'flat_rate',
    flat_fee_cents: 1250,
  });

  await till.getByRole('tab', { name: 'General' }).click();
  await till.getByRole('button', { name: 'Close outlet…' }).click();
  const dialog = till.getByRole('dialog');
  // The name typed to confirm may differ in case from the one just saved.
  await dialog.getByLabel('Store name').fill('adom kiosk, osu');
  await dialog.getByLabel(/^Reason/).fill('The lease has ended');
  await dialog.getByRole('button', { name: 'Request close' }).click();
  await expect(till.getByText(/is closing\.$/)).toBeVisible();
  expect(rowNow()?.accepts_new_commerce).toBe(false);
});

test('a price book that is chosen for a partner is saved with the outlet’s other changes', async ({ till, server }) => {
  await openAddress(till, '/merchant/outlets?tab=partnership');
  const books = till.getByRole('group', { name: 'Price book of Harmattan Hotel' });
  await books.getByRole('button', { name: 'Co-op prices' }).click();
  await till.getByRole('tab', { name: 'General' }).click();
  await till.getByRole('button', { name: 'Save changes' }).click();
  await expect(till.getByText('Outlet settings saved.')).toBeVisible();
  const [[hotel], [book]] = [
    server.store.having('partners', 'name', 'Harmattan Hotel'),
    server.store.having('price_books', 'name', 'Co-op prices'),
  ];
  // An array given to toMatchObject must have the same length, so the partner has exactly one
  // outlet row, and that carries the chosen book.
  expect(server.store.having('partner_outlets', 'partner_id', hotel?.id)).toMatchObject([{ price_book_id: book?.id }]);
});
