import { switchEvatOn } from '../server/fiscal/testing';
import { TINY } from '../server/testing';
import { DESKTOP, expect, goTo, test } from './fixtures';

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, viewport: DESKTOP });

test('a stamp reaches the open receipt; a refused one is retried from the fiscal inbox', async ({ till, server }) => {
  const press = (name: string | RegExp) => till.getByRole('button', { name, exact: true }).click();
  const receipt = till.getByRole('dialog', { name: 'Receipt', exact: true });
  const sell = async () => {
    await press(`Add ${TINY.products[0].name}`);
    await press('Checkout');
    await press('Exact cash');
  };
  // A browser tab hears of a stamp with its next pull, and pulls keep their distance.
  test.setTimeout(120_000);
  // Has to come before the first sale, which already expects a stamp.
  switchEvatOn(server);
  await goTo(till, `${server.url}/store`, TINY.owner);

  await sell();
  // The receipt opens before its stamp is there; the number and the QR code join it later.
  await expect(receipt.getByText(/^INV-\w+$/)).toBeVisible({ timeout: 30_000 });
  await expect(receipt.getByRole('img', { name: 'EVAT QR' })).toBeVisible();
  await expect(receipt.getByText('Sales Receipt')).toBeVisible();
  await press(/Next customer/);

  // Set only once the first stamp has shown, so that the refusal falls on the second sale.
  server.services.fiscal.next({ kind: 'refuse', error: 'GRA_EVAT_TIMEOUT' });
  await sell();
  await press(/Next customer/);
  // It waits until a sheet covers the tiles, which would otherwise move under a finger.
  await expect(async () => {
    await till.getByRole('button', { name: /^Customer: / }).click({ timeout: 3000 });
    await expect(till.getByRole('dialog')).toBeVisible();
    await till.keyboard.press('Escape');
    await expect(till.getByRole('link', { name: '1 failed' })).toBeVisible({ timeout: 1000 });
  }).toPass({ timeout: 30_000 });
  await till.getByRole('link', { name: '1 failed' }).click();
  await expect(till.getByText('GRA did not answer in time')).toBeVisible();
  await press('Retry');
  // A retry alone doesn't finish the entry: it leaves the inbox once the receipt is marked as
  // reprinted.
  await press('Mark reprinted');
  await expect(till.getByText('Fiscal inbox is clear.')).toBeVisible();
});
