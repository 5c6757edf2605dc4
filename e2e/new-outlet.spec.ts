/*
 * Walks through the steps for a new outlet as the owner, from its name to its warehouse, and loses
 * the server's answer at the end. The outlets in the server's store are counted before and after,
 * so that a repeated request is seen to make one outlet and not two.
 */
import { OWNER } from '../server/demo/people';
import { DESKTOP, expect, openAddress, test } from './fixtures';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' }, viewport: DESKTOP });

test('the owner adds an outlet that sells what the corner shop sells, though an answer is lost', async ({
  till,
  server,
}) => {
  const outlets = () => server.store.all('stores');
  const before = outlets().length;
  const next = () => till.getByRole('button', { name: 'Continue' }).click();
  await openAddress(till, '/merchant/outlets');
  await till.getByRole('button', { name: 'Add outlet' }).click();
  // Two characters are one too few, so the form stays at this step and says why.
  await till.getByLabel('Outlet name').fill('Os');
  await next();
  await expect(till.getByText('Outlet name must be at least 3 characters')).toBeVisible();
  await till.getByLabel('Outlet name').fill('Osu Kiosk');
  // No outlet can be in Britain: with such a phone the shop is at home.
  await till.getByLabel('Contact phone').fill('+447911123456');
  await till.getByRole('button', { name: 'Open market' }).click();
  await expect(till.getByRole('radio', { name: 'Makola Market' })).toBeVisible();
  await till.getByRole('button', { name: 'Use selected outlet phone number' }).click();
  await till.getByRole('button', { name: 'Standalone' }).click();
  await next();
  await till.getByRole('button', { name: 'Select outlet to copy listings from' }).click();
  await till.getByRole('radio', { name: /^Adom Corner Shop/ }).click();
  await next();
  await till.getByRole('radio', { name: 'Create a warehouse' }).click();
  await till.getByLabel('Warehouse name').fill('Kiosk back room');
  await next();
  // The fault is set before the button is pressed, so that it meets the request that creates the
  // outlet.
  server.faults.next(/add-for-current-user/, { kind: 'answer-lost' });
  const create = till.getByRole('button', { name: 'Create outlet' });
  // The browser itself may try again, else the owner does.
  await expect(async () => {
    if (await create.isEnabled()) await create.click();
    await expect(till).toHaveURL(/createdStoreId=/, { timeout: 5000 });
  }).toPass();
  await expect(till.getByRole('textbox', { name: 'Outlet Display Name' })).toHaveValue('Osu Kiosk');
  expect(outlets()).toHaveLength(before + 1);
});
