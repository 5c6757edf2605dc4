/*
 * Follows an owner through the customer list: finding a debtor, reading the statement, then
 * importing a small CSV file and finding the new customer by phone. The import has one good row
 * and one without a name, so it shows both the complaint and the partial import.
 */
import { OWNER } from '../server/demo/people';
import { DESKTOP, expect, goTo, test } from './fixtures';
import { tapTwice } from './selling';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' }, viewport: DESKTOP });

test('a debtor is found and their statement read; a list is imported', async ({ till, server }) => {
  await goTo(till, `${server.url}/customers`, OWNER);
  await till.getByPlaceholder('Search name, phone or town').fill('Madina Prov');
  await till.getByRole('button', { name: /Madina Provisions/ }).click();
  await till.getByRole('tab', { name: 'Statement' }).click();
  await expect(till.getByText(/^Amount owed/)).toBeVisible();
  // Comes after the amount is visible, because a count of zero would also hold on a statement not
  // yet drawn.
  await expect(till.getByText(/differ from the saved balance|not charged to it/)).toHaveCount(0);

  await till.getByRole('button', { name: 'Import CSV' }).click();
  // Listening starts before the click, or the event could pass unnoticed.
  const chooser = till.waitForEvent('filechooser');
  await till.getByRole('button', { name: 'Choose file' }).click();
  const buffer = Buffer.from('Name;Mobile\nZuleika Stores;0275550101\n;0275550102\n');
  await (await chooser).setFiles({ name: 'list.csv', mimeType: 'text/csv', buffer });
  // The second half lands where the next step imports them.
  await tapTwice(till.getByRole('button', { name: 'Review' }));
  await expect(till.getByText('Name is blank.')).toBeVisible();
  await till.getByRole('button', { name: 'Import 1 customer' }).click();
  await till.getByRole('button', { name: 'View unclaimed' }).click();
  // The file has this number without spaces; the search must match it all the same.
  await till.getByPlaceholder('Search name, phone or town').fill('027 555 0101');
  await expect(till.getByRole('button', { name: /Zuleika Stores/ })).toBeVisible();
});
