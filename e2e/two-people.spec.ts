/*
 * Lets a form in the browser grow old while a colleague changes the same records through the
 * server's API, then saves it and checks what the store holds. The order is the point of these
 * tests: the form is opened first, the colleague writes second, and the save comes last. One test
 * has no colleague and instead tries leaving the outlet's page with unsaved changes, and a save of
 * which one part fails.
 */
import type { Page } from '@playwright/test';
import { OWNER } from '../server/demo/people';
import { signIn } from '../server/test-client';
import type { TestServer } from '../server/testing';
import { DESKTOP, expect, openAddress, test } from './fixtures';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' }, viewport: DESKTOP });

const outletOf = (server: TestServer) => {
  const outlet = server.store.all('stores').find(({ name }) => name.startsWith('Adom Wholesale'));
  if (!outlet) throw new Error('No outlet');
  return outlet;
};

/**
 * Signs in as the same owner under another device id and works without a browser, so the open form
 * isn't touched by what it does.
 */
async function colleagueAt(server: TestServer) {
  const { id: storeId, merchant_id: merchantId } = outletOf(server);
  return { storeId, merchantId, client: await signIn(server, OWNER, { storeId, deviceId: 'colleague' }) };
}

const save = (till: Page) => till.getByRole('button', { name: 'Save changes' }).click();
const question = (till: Page, name: string) => till.getByRole('alertdialog', { name });

test('two people on an outlet’s page: both changes stand, and they decide whose payout number holds', async ({
  till,
  server,
}) => {
  const { storeId, client } = await colleagueAt(server);
  await openAddress(till, `/merchant/outlets?storeId=${storeId}&tab=payments`);
  // Makes the payout details an unsaved change here, so that the colleague's write to them below
  // collides. Their e-mail is a field that nobody edits in this form.
  await till.getByLabel('Name on the account').fill('Ama Mensah');
  const theirs = { account_number: '0201234567', mobile_network: 'vodafone-gh', account_name: 'Adom Trading' };
  await client.put(`/stores/${storeId}/payout-profile`, theirs);
  await client.put(`/stores/${storeId}/profile`, { email: 'new@adom.example' });
  await till.getByRole('tab', { name: 'General' }).click();
  await till.getByLabel('Support Phone').fill('+233302000111');
  await save(till);
  const asked = question(till, 'Payout number changed meanwhile');
  // The question shows the colleague's number by its last four digits: 0201234567 appears as 4567.
  await expect(asked).toContainText('4567, Telecel, Adom Trading');
  await asked.getByRole('button', { name: 'Keep theirs' }).click();
  await expect(till.getByText('Outlet settings saved.')).toBeVisible();
  // Keeping theirs settles only the payout details. The phone from this form is still saved, and
  // the e-mail it was opened without isn't overwritten with the old one.
  expect(server.store.get('payout_profiles', storeId)).toMatchObject(theirs);
  expect(server.store.get('stores', storeId)).toMatchObject({ phone: '+233302000111', email: 'new@adom.example' });
});

test('an outlet’s page with unsaved changes asks before it is left, and goes back to what the server has', async ({
  till,
  server,
}) => {
  const { id } = outletOf(server);
  await openAddress(till, '/merchant/outlets');
  const name = till.getByLabel('Outlet Display Name');
  await name.fill('Adom Depot');
  const asked = question(till, 'Leave without saving?');
  // A link moves within the app while going back is the browser's own step, so the question has to
  // hold up both.
  const leave = {
    menu: () => till.getByRole('link', { name: 'Products', exact: true }).click(),
    back: () => till.goBack(),
  };
  for (const go of Object.values(leave)) {
    await go();
    await asked.getByRole('button', { name: 'Stay' }).click();
    await expect(asked).toBeHidden();
    // Staying must also keep what was typed, or the second way of leaving would start from a form
    // without changes.
    await expect(name).toHaveValue('Adom Depot');
  }

  // Only the credit policy fails, each time it is called, so the same save can succeed for the
  // name and fail for the limit.
  server.faults.always(/business-credit-policy/, { kind: 'status', status: 503 });
  await till.getByRole('tab', { name: 'Payments' }).click();
  await till.getByLabel(/^Credit limit/).fill('123.00');
  await save(till);
  // The button still being there shows that a part of the form is unsaved.
  await expect(till.getByRole('button', { name: 'Discard' })).toBeVisible();
  await till.getByRole('button', { name: 'Discard' }).click();
  await till.getByRole('tab', { name: 'General' }).click();
  // Discarding goes back to what the server holds now, not to what the page was opened with, and
  // the name had already been saved.
  await expect(name).toHaveValue('Adom Depot');
  expect(server.store.get('stores', id)?.name).toBe('Adom Depot');

  // A new change is needed for the question to come up again, this time to be answered by leaving.
  await name.fill('Adom Warehouse');
  await leave.menu();
  await asked.getByRole('button', { name: 'Drop changes' }).click();
  await expect(till).toHaveURL(/\/merchant\/products/);
});

test('an older form brings no right and no partner back that a colleague has taken away', async ({ till, server }) => {
  const { storeId, merchantId, client } = await colleagueAt(server);
  const packs = `/merchants/${merchantId}/role-packs`;
  const { pack } = await client.post(packs, { name: 'Evening lead', role_ids: ['returns', 'discounts'] });
  await openAddress(till, '/merchant/roles');
  await till.getByRole('button', { name: /^Evening lead/ }).click();
  await till.getByRole('button', { name: /^Edit/ }).click();
  // The form was opened with both roles and isn't told that one is gone. Sending its whole list
  // back would restore the discounts.
  await client.put(`${packs}/${pack.id}/items`, { role_ids: ['returns'] });
  await till.getByLabel('Name', { exact: true }).fill('Late lead');
  await till.getByRole('button', { name: 'Save pack' }).click();
  // The button disappears when the save is through, so the store isn't read too early.
  await expect(till.getByRole('button', { name: 'Save pack' })).toBeHidden();
  expect(server.store.get('merchant_role_packs', pack.id)).toMatchObject({ name: 'Late lead', role_ids: ['returns'] });

  // It must be active now, or the colleague's switching it off would change nothing and prove
  // nothing.
  const partner = server.store.all('partners').find((row) => row.merchant_id === merchantId && row.is_active);
  const id = String(partner?.id);
  await openAddress(till, `/partners/${id}/edit`);
  await till.getByLabel('Notes').fill('Pays on Fridays');
  // Sent after the form is filled, so the form still holds an active partner and the old minimum
  // order.
  await client.patch(`/stores/${storeId}/partners/${id}`, { is_active: false, minimum_order_cents: 99_900 });
  await till.getByRole('button', { name: 'Save partner' }).click();
  await expect(till).not.toHaveURL(/edit$/);
  expect(server.store.get('partners', id)).toMatchObject({ is_active: false, minimum_order_cents: 99_900 });
  expect(server.store.get('partner_details', id)).toMatchObject({ notes: 'Pays on Fridays' });
});
