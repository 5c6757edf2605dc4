/*
 * Makes a paid cash sale look as if a cashier had just rung it up, then takes one item back
 * through the screens for item, reason, PIN and preview, until the server has a return for that
 * sale. The screens must be passed in this order, as each press finds only what the current one
 * shows. Pictures are kept on the way, and the window is widened for a moment to check the keypad
 * in a low, wide layout.
 */
import { OWNER } from '../server/demo/people';
import { expect, goTo, PHONE, test } from './fixtures';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' }, viewport: PHONE });

test('the owner takes an item back with their PIN, and the server books it', async ({ till, server }, {
  outputDir,
}) => {
  const picture = (name: string) => till.screenshot({ path: `${outputDir}/${name}.png` });
  // A choice may be a button or a radio, so both are tried. The last match is taken because a name
  // can occur more than once on the page.
  const press = (name: string | RegExp) =>
    till.getByRole('button', { name }).or(till.getByRole('radio', { name })).last().click();
  const outletId = server.store.all('stores').find(({ name }) => String(name).startsWith('Adom Wholesale'))?.id;
  // Takes the last sale that needs no delivery, was paid in cash and has a total above zero, so
  // there is money to give back.
  const sale = server.store
    .ofOutlet('sales', String(outletId))
    .filter((row) => row.fulfillment_status === 'not_required')
    .findLast(
      (row) => row.payment_method === 'cash' && row.buyer_payment_status === 'paid' && Number(row.total_cents) > 0,
    );
  // A cashier has just sold it, to somebody who has no account: the money goes back in cash.
  const cashier = server.store
    .ofOutlet('store_members', String(outletId))
    .find(({ role }) => role === 'cashier')?.user_id;
  const [id, now] = [String(sale?.id), new Date().toISOString()];
  // The id is that of the existing sale, so the writes below change it instead of adding one. The
  // transaction and the sale get the same buyer, cashier and time.
  const sold = { id, customer_id: null, cashier_id: cashier, recorded_by: cashier, created_at: now };
  server.store.change({}, (write) => {
    write.put('transactions', sold);
    write.put('sales', { ...sold, placed_at: now, store_funds_received_at: now });
  });
  await goTo(till, `${server.url}/order-history-report?saleId=${sale?.id}`, OWNER);

  await press('Undo sale');
  await press('Return some items');
  await press(/^Increase /);
  await picture('items');
  await press('Next');
  await press('Next');
  // On a small tablet the keypad stands beside the reason.
  await till.setViewportSize({ width: 962, height: 432 });
  await press('Wrong item');
  // A ratio of 1 means that the whole key is in view; one cut off at the edge fails.
  await expect(till.getByRole('button', { name: '9', exact: true })).toBeInViewport({ ratio: 1 });
  await press('Wrong item');
  await till.setViewportSize(PHONE);
  await press('Other');
  // Typed key by key, because a keypad that listened to the keyboard would go unnoticed if the
  // text were filled in at once.
  await till.getByLabel('What happened?').pressSequentially('Torn');
  // Typed now, the PIN would stand in the reason.
  await expect(till.getByText(/^PIN of /)).toBeHidden();
  await picture('reason');
  await till.keyboard.press('Enter');
  await expect(till.getByText(/^PIN of /)).toBeVisible();
  await picture('pin');
  // Goes to the page rather than to a field, so the PIN's step has to take the keys by itself.
  await till.keyboard.type(OWNER.passcode);
  await expect(till.getByText("Here's what will happen")).toBeVisible();
  await expect(till.getByText('Reason: Other — Torn')).toBeVisible();
  // The owner counts no cash: the notes are missing in the drawer of whoever sells today.
  const drawers = till.getByRole('radiogroup', { name: 'Out of the drawer of' });
  // Whoever is chosen beforehand may be any seller except the one named in the pattern.
  await expect(drawers.getByRole('radio', { checked: true })).toHaveAccessibleName(/^(?!Ama Owusu)/);
  await picture('preview');
  await press(/^Return & /);
  await expect(till.getByText('Return receipt')).toBeVisible();
  await picture('done');
  // Asked repeatedly, as the receipt may show before the return has reached the store.
  await expect.poll(() => server.store.all('sale_returns').some((row) => row.sale_id === sale?.id)).toBe(true);
});
