/*
 * Drives the map of visits in a browser, first as a manager and then as a sales rep, over the demo
 * shop's visits of last week. The manager's test loads the page, cuts the network and then works
 * through period, shared pins and a single rep's visits. The rep's test checks whose visits are
 * drawn.
 */
import { MANAGER, REPS, SALES_REP } from '../server/demo/people';
import { DESKTOP, expect, openAddress, test } from './fixtures';

test.use({ shop: { merchant: 'demo', person: MANAGER }, viewport: DESKTOP });

test('a manager follows the visits of the reps on the map, without a network', async ({ till, context }) => {
  await openAddress(till, '/agent-map');
  const period = till.getByRole('button', { name: 'Date range' });
  await period.waitFor();
  // Cut only after the page stands, so that the period chosen next has to come from what the till
  // already holds.
  await context.setOffline(true);
  await period.click();
  await till.getByRole('menuitem', { name: 'Last Week' }).click();

  // Visits of one shop share a pin: each press goes on to the next of them. The chosen pin is drawn last.
  const shared = till.getByRole('button', { name: /more here$/ }).last();
  const row = till.locator('[aria-current="true"]');
  await shared.click();
  await expect(row).toBeInViewport();
  // Kept to compare with: the second press on the same pin must move the marked row to another
  // visit.
  const first = await row.textContent();
  await shared.click();
  await expect.poll(() => row.textContent()).not.toBe(first);

  await till.getByRole('button', { name: 'Kwesi Badu', exact: true }).click();
  // A visit's label starts with something other than a digit and holds a time, as in "Some Shop, …
  // · 09:15–". The pins' labels start with their number, so they do not match.
  const visit = till.getByRole('button', { name: /^\D.* · \d\d:\d\d–/ }).first();
  const shop = (await visit.getAttribute('aria-label'))?.split(',')[0];
  await visit.click();
  await expect(till.getByRole('button', { name: `Directions to ${shop}` })).toBeVisible();
  // The first visit in the list must be the pin with number 1.
  await expect(till.getByRole('button', { name: new RegExp(`^1, ${shop}`) })).toBeVisible();
});

test.describe('for a sales rep', () => {
  test.use({ shop: { merchant: 'demo', person: SALES_REP } });

  test('the map shows their own visits alone', async ({ till }) => {
    await openAddress(till, '/agent-map');
    await till.getByRole('button', { name: 'Date range' }).click();
    await till.getByRole('menuitem', { name: 'Last Week' }).click();
    // Waited for first, since the counts of zero below would also hold on a map that is still
    // empty.
    await expect(till.getByRole('button', { name: /^\d+, .*, Esi Quaye/ }).first()).toBeVisible();
    for (const { name } of REPS) await expect(till.getByText(name)).toHaveCount(0);
  });
});
