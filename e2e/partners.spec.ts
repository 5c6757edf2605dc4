import { TINY } from '../server/testing';
import { expect, openAddress, PHONE, test } from './fixtures';

test.use({ shop: { person: TINY.owner } });

test('somebody scans an invitation, asks to join, and is let in', async ({ till, server, browser }) => {
  await openAddress(till, '/partners/create');
  await till.getByLabel('Name', { exact: true }).fill('Korle Hall');
  await till.getByRole('button', { name: 'Create partner' }).click();
  await expect(till.getByRole('heading', { name: 'Korle Hall' })).toBeVisible();

  await openAddress(till, '/partners/invitations');
  await till.getByRole('button', { name: 'New link' }).first().click();
  await till.getByRole('button', { name: 'Create link' }).click();
  await expect(till.getByRole('img', { name: 'Invitation QR code' })).toBeVisible();
  const link = await till.getByText(/join\.html\?invite=/).innerText();

  const phone = await browser.newPage({ viewport: PHONE });
  await phone.goto(link);
  await expect(phone.getByRole('heading', { name: 'Join Korle Hall' })).toBeVisible();
  await phone.getByLabel('Your name').fill('Efua Sam');
  await phone.getByLabel('Phone number').fill('020 111 2223');
  await phone.getByRole('button', { name: 'Text me a code' }).click();
  const code = phone.getByLabel('Code from the text message');
  await expect(code).toBeVisible();
  await code.fill(server.messages.at(-1)?.code ?? '');
  await phone.getByRole('button', { name: 'Join' }).click();
  await expect(phone.getByRole('status')).toContainText('will look at your request');

  await openAddress(till, '/partners/approvals');
  await expect(till.getByText('Becomes a new customer of this outlet')).toBeVisible();
  await till.getByRole('button', { name: 'Approve' }).click();
  await expect(till.getByText('Nobody waits for you.')).toBeVisible();
  await phone.close();
  expect(server.store.all('partner_members')).toHaveLength(1);
});
