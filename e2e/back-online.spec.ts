import { WEB_FOLDER } from '../scripts/build-web';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { expect, test } from './fixtures';
import { signIn, signOut } from './sign-in';

/** A till whose session began without the server, from the moment the server answers again. */

let server: TestServer;
test.beforeEach(async () => {
  server = await startTestServer({ webFolder: WEB_FOLDER });
});
test.afterEach(() => server.stop());

test('a cashier who signed in without the server goes online with the same passcode', async ({ page }) => {
  // Two sign-ins and three tries at the prompt.
  test.slow();
  await page.goto(server.url);
  await signIn(page, TINY.cashier);
  await signOut(page);

  server.faults.always(/./, { kind: 'no-answer' });
  await signIn(page, TINY.cashier);
  const outlet = page.getByRole('button', { name: 'Tiny Shop, Cashier' });
  const workspace = page.getByRole('searchbox', { name: 'Search products' });
  // Asked when the till finds out only meanwhile that it has no network.
  const withoutServer = page.getByRole('button', { name: 'Try Offline' });
  await outlet.or(workspace).or(withoutServer).first().waitFor();
  if (await withoutServer.isVisible()) await withoutServer.click();
  await outlet.or(workspace).first().waitFor();
  if (await outlet.isVisible()) await outlet.click();
  await expect(workspace).toBeVisible();
  const offer = page.getByRole('button', { name: /^Back online/ });
  await expect(offer).toBeHidden();

  server.faults.clear();
  // The till looks for the server from time to time, and at once when its network comes back.
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await offer.click();
  const prompt = page.getByRole('dialog', { name: 'Go online' });
  // A small tablet's.
  await page.setViewportSize({ width: 962, height: 432 });
  for (const name of ['0', 'Not now']) await expect(prompt.getByRole('button', { name })).toBeInViewport({ ratio: 1 });
  await page.keyboard.type(TINY.owner.passcode);
  await expect(prompt).toContainText('Incorrect passcode.');
  server.faults.always('/auth/login-passcode', { kind: 'no-answer' });
  await page.keyboard.type(TINY.cashier.passcode);
  await expect(prompt).toContainText('Could not reach Vesk yet. Keep selling and try again in a moment.');
  server.faults.clear();
  for (const digit of TINY.cashier.passcode) await prompt.getByRole('button', { name: digit, exact: true }).click();
  await expect(prompt).toBeHidden();
  await expect(offer).toBeHidden();
});
