/*
 * Puts an owner's till and a cashier's till to work on one server and checks that what is done on
 * one reaches the other: a blocked device, an urgent message, a payment. The owner's page comes
 * from the fixtures, while `openCashiersTill` opens the second in a browser context of its own.
 * The tests act through the screens, compare with the rows in the server's store, and make chosen
 * requests fail to see that a second try works.
 */
import type { Browser, Page } from '@playwright/test';
import { postCredit } from '../server/books/money/credit';
import { type TestServer, TINY } from '../server/testing';
import { DESKTOP, expect, openAddress, test } from './fixtures';
import { enterOutlet } from './sign-in';

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, viewport: DESKTOP });

/**
 * When several buttons match, the last in the document is taken. `exact` counts for a string only;
 * a RegExp sets its own bounds.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last();
const agree = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click();

const otherTills: Page[] = [];
// `splice(0)` empties the list while handing over its pages, so the next test doesn't close them
// again.
test.afterEach(() => Promise.all(otherTills.splice(0).map((page) => page.context().close())));
// Each has two tills at work.
test.slow();

/**
 * A new context shares no storage with the owner's, so the server sees a separate device.
 * `prepare` has to be added before the first load, or the application would start without it.
 */
async function openCashiersTill(browser: Browser, server: TestServer, prepare?: () => void): Promise<Page> {
  const page = await (await browser.newContext({ viewport: DESKTOP })).newPage();
  otherTills.push(page);
  if (prepare) await page.addInitScript(prepare);
  await page.goto(server.url);
  await enterOutlet(page, TINY.cashier);
  return page;
}

test('an owner pauses, releases and blocks a device', async ({ till, server, browser }) => {
  const cashier = await openCashiersTill(browser, server);
  // Looks the row up at each call, so that every check sees its present state and not a copy from
  // the start.
  const device = () => server.store.all('store_devices').find((row) => row.last_used_by === TINY.cashier.id);
  // The name gives the owner's buttons a label to be found by. The other columns stay as they are:
  // the row is still found by `last_used_by` afterwards.
  server.store.change({}, (write) => write.put('store_devices', { id: device()?.id, device_name: 'Front counter' }));

  await openAddress(till, '/merchant/devices');
  await button(till, 'Show details for Front counter').click();
  await button(till, 'Pause uploads Front counter').click();
  await agree(till, 'Pause uploads');
  await expect(till.getByText('Uploads paused', { exact: true })).toBeVisible();
  expect(device()?.push_quarantine_reason).toBe('manual');

  await button(till, 'Release uploads Front counter').click();
  await agree(till, 'Release uploads');
  await expect(till.getByText('Uploads paused', { exact: true })).toBeHidden();
  expect(device()?.push_quarantined_at).toBeNull();

  // Only the next request that ends in this device's id is answered with 404. The first Block
  // therefore fails, and the same press works the second time.
  server.faults.next(new RegExp(`/devices/${device()?.device_id}$`), { kind: 'status', status: 404 });
  await button(till, 'Block Front counter').click();
  await agree(till, 'Block');
  await expect(till.getByText('Action failed')).toBeVisible();
  await agree(till, 'OK');

  await button(till, 'Block Front counter').click();
  await agree(till, 'Block');
  await expect(button(till, 'Unblock Front counter')).toBeVisible();
  const wall = cashier.getByText(/blocked/i);
  // Unless a sync of its own has led there already.
  await cashier.getByRole('button', { name: 'Sync', exact: true }).or(wall).first().click();
  await expect(wall.first()).toBeVisible({ timeout: 20_000 });
});

test('an urgent message reaches the cashier, and the owner sees it acknowledged', async ({ till, server, browser }) => {
  const cashier = await openCashiersTill(browser, server);
  await openAddress(till, '/messages');
  await button(till, 'New message').click();
  await button(till, 'Urgent').click();
  await till.getByPlaceholder('Subject').fill('Stop selling the yoghurt');
  await till.getByPlaceholder('Write your message…').fill('The supplier has called it back.');
  // It shows for a few seconds only.
  const told = cashier.getByText(/Urgent message from .*: Stop selling the yoghurt/).waitFor({ timeout: 45_000 });
  // It arrives, but the owner doesn't hear so, and presses once more.
  server.faults.always(/\/messages$/, { kind: 'answer-lost' });
  await button(till, 'Send').click();
  await expect(till.getByText('Failed to send message')).toBeVisible();
  server.faults.clear();
  await agree(till, 'OK');
  await button(till, 'Send').click();
  await expect(till.getByText('Your message has been sent to all staff members')).toBeVisible();
  // Both presses reached the server, yet one message is stored: the second has to be recognised as
  // the same.
  expect(server.store.all('staff_messages')).toHaveLength(1);
  await agree(till, 'OK');

  await told;
  await openAddress(cashier, '/messages');
  await expect(button(cashier, 'New message')).toBeHidden();
  await button(cashier, /^Stop selling the yoghurt/).click();
  await expect(cashier.getByText('This is an urgent message')).toBeVisible();
  await button(cashier, 'Acknowledge').click();
  await expect(cashier.getByText(/^You acknowledged this on/)).toBeVisible();

  await button(till, 'Activity').click();
  await button(till, /^Stop selling the yoghurt/).click();
  await expect(till.getByText('Acknowledged', { exact: true })).toHaveCount(1);
});

/** This build names no server, and inside a shell it refuses to guess one: the shell appears once it has chosen. */
function standInBridge(): void {
  // The browser gets this function as source text, so it can use nothing from the scope of this
  // file.
  const { info } = console;
  console.info = (...line) => {
    if (String(line[0]).startsWith('[API Config]')) Object.assign(globalThis, { electronAPI: { isElectron: true } });
    info(...line);
  };
}

test('in the desktop shell a payment on another till moves the balance once', async ({ till, server, browser }) => {
  const { store } = server;
  const debt = { id: crypto.randomUUID(), store_id: TINY.storeId, customer_id: TINY.customerId, type: 'debit' };
  // 10,000 cents are the 100.00 that both tills must show before the payment begins.
  store.change({}, (write) => postCredit(write, store, { ...debt, amount_cents: 10_000 }));
  const desktop = await openCashiersTill(browser, server, standInBridge);
  // `\D` asks for a character other than a digit before the amount, so 100.00 isn't found inside
  // 2100.00.
  const due = (page: Page, amount: string) => button(page, new RegExp(`^Adwoa Sarpong.*\\D${amount}`));
  for (const page of [till, desktop]) {
    await openAddress(page, '/collections-due-report');
    await expect(due(page, '100.00')).toBeVisible({ timeout: 20_000 });
  }

  // Until the end its pulls bring nothing, so that only the live events can move the balance.
  const noPull = '**/sync/pull';
  // Holds for the desktop's page alone; the owner's till goes on pulling.
  await desktop.route(noPull, (route) => route.fulfill({ status: 400, json: { error: 'Not now.' } }));
  await due(till, '100.00').click();
  await button(till, 'Record payment').click();
  await till.getByLabel('Payment amount').fill('25');
  await button(till, 'Continue').click();
  await button(till, 'Confirm payment').click();
  await expect(due(desktop, '75.00')).toBeVisible({ timeout: 20_000 });

  await desktop.unroute(noPull);
  // The new name serves as a marker: once the desktop shows it, a pull has certainly been taken
  // in.
  store.change({}, (write) => write.put('customers', { id: TINY.customerId, name: 'Adwoa Sarpong Stores' }));
  await openAddress(desktop, '/merchant/device-support');
  // The wait for the answer is set up along with the press, so that a quick answer isn't missed.
  await Promise.all([
    desktop.waitForResponse((answer) => answer.url().endsWith('/sync/pull') && answer.ok()),
    button(desktop, 'Sync now').click(),
  ]);
  await expect(button(desktop, 'Sync now')).toBeEnabled();
  await openAddress(desktop, '/collections-due-report');
  // The pull brings the same payment that the live event brought. If it were taken off twice,
  // 50.00 would stand here.
  await expect(due(desktop, '75.00')).toContainText('Stores');
  expect(store.get('customers', TINY.customerId)?.credit_balance_cents).toBe(7500);
});
