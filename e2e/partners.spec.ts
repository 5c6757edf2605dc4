/*
 * Follows partners from an invitation to their sales, with an owner whose open outlet is often not
 * the one that the page is about. The first test lets somebody outside the shop join through a
 * link, with a code read from the server's messages, and then approves the request. The other two
 * prepare rows in the server's store and check which outlet the pages show. They keep apart the
 * outlet that is open and the outlet being looked at.
 */
import { randomUUID } from 'node:crypto';
import { OWNER } from '../server/demo/people';
import { formatShortOrderReference } from '../src/lib/orders/order-texts';
import { expect, goTo, openAddress, PHONE, test } from './fixtures';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' } });
// Called outside a test, this triples the time limit of every test in the file.
test.slow();

test('somebody scans an invitation, asks to join, and is let in', async ({ till, server, browser }) => {
  await openAddress(till, '/partners/invitations');
  await till.getByRole('button', { name: 'New link' }).click();
  const sheet = till.getByRole('dialog', { name: 'New invitation link' });
  await sheet.getByRole('button', { name: /^Partner/ }).click();
  await till.getByRole('menuitem', { name: 'Korle Hall Students' }).click();
  await sheet.getByLabel('Name of the link').fill('Library desk');
  await sheet.getByRole('button', { name: 'Create link' }).click();
  await expect(till.getByText('Library desk · 0 used').first()).toBeVisible();
  // The link is read from the page as the owner would share it, so its form isn't repeated here.
  const link = await till.getByText(/join\.html\?invite=/).innerText();

  // A page made by the browser itself has a context of its own, so this visitor isn't signed in
  // and shares nothing with the till.
  const phone = await browser.newPage({ viewport: PHONE });
  await phone.goto(link);
  await expect(phone.getByRole('heading', { name: 'Join Korle Hall Students' })).toBeVisible();
  await phone.getByLabel('Your name').fill('Efua Sam');
  await phone.getByLabel('Phone number').fill('020 111 2223');
  await phone.getByRole('button', { name: 'Text me a code' }).click();
  const code = phone.getByLabel('Code from the text message');
  await expect(code).toBeVisible();
  // The test server keeps the messages it sends, and the latest one holds the code. The field is
  // awaited first, so that the request for a code has gone through.
  await code.fill(server.messages.at(-1)?.code ?? '');
  await phone.getByRole('button', { name: 'Join' }).click();
  await expect(phone.getByRole('status')).toContainText('will look at your request');
  await phone.close();

  await openAddress(till, '/partners/approvals');
  // Two requests are there from the demo data, and the new one makes three. After one approval two
  // are left.
  await expect(till.getByText('Waiting (3)')).toBeVisible();
  // Who has waited longest comes first.
  await till.getByRole('button', { name: 'Approve' }).last().click();
  await expect(till.getByText('Waiting (2)')).toBeVisible();
  await openAddress(till, '/partners/invitations');
  await expect(till.getByText('Library desk · 1 used').first()).toBeVisible();
});

test('a partner of another outlet stays there after a reload, and the menu is about the open one', async ({
  till,
  server,
}) => {
  await openAddress(till, '/partners');
  await till.getByRole('button', { name: 'Adom Corner Shop, Osu' }).click();
  await till.getByRole('button', { name: /Makola Caterers Co-op/ }).click();
  const outlet = till.getByText('Active at Adom Corner Shop, Osu');
  await expect(outlet).toBeVisible();
  // Opens the address that the page has now, so the outlet has to be known again after a full
  // load.
  await goTo(till, till.url(), OWNER);
  await expect(outlet).toBeVisible();

  const partner = server.store.all('partners').find(({ name }) => name === 'Makola Caterers Co-op');
  // The partner is switched off on the server, with the rest of its row kept by the spread. The
  // preview must still name it and its outlet.
  server.store.change({}, (write) => write.put('partners', { ...partner, is_active: false }));
  await till.getByRole('button', { name: 'Till preview' }).click();
  await expect(till.getByText(/at the till of Adom Corner Shop, Osu/)).toBeVisible();
  await expect(till.getByRole('button', { name: 'Partner: Makola Caterers Co-op' })).toBeVisible();

  await till.getByRole('navigation').getByRole('button', { name: 'Partners' }).click();
  await till.getByRole('dialog', { name: 'Partners' }).getByRole('button', { name: 'Approvals' }).click();
  // The menu goes by the open outlet, Adom Wholesale, and not by the one whose partner was just
  // looked at.
  await expect(till.getByText(/^Adom Wholesale, Makola · People/)).toBeVisible();
});

test('what a member bought at another outlet than the open one opens there', async ({ till, server }) => {
  const osu = server.store.all('stores').find(({ name }) => name === 'Adom Corner Shop, Osu');
  const sale = server.store.all('sales').find((row) => row.partner_id && row.lifecycle_status !== 'voided');
  const id = randomUUID();
  // A sale of a partner is copied under a new id, moved to the other outlet and dated by the
  // server's own clock, so it counts as just placed.
  server.store.change({}, (write) =>
    write.put('sales', { ...sale, id, store_id: osu?.id, placed_at: server.store.now().toISOString() }),
  );
  await openAddress(till, `/partners/sales?storeId=${osu?.id}`);
  // Row 0 holds the headings, so the first sale is row 1.
  await till.getByRole('row').nth(1).click();
  await till.waitForURL(/order-history-report\?saleId=/);
  // The number may also stand in parts of the page that are hidden, so only visible matches count.
  const number = till.getByText(formatShortOrderReference(id)).filter({ visible: true });
  await expect(number.first()).toBeVisible();
});
