// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, onTestFinished } from 'vitest';
import { answerSheet, registerActionSheet } from '@/components/overlays/alerts';
import { renderOnDevice } from '@/components/testing';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import { UNDO_REASONS } from '@/lib/sales/undo/sale';
import { commitShortPick } from '@/services/orders/short-pick';
import { changeOrderStage } from '@/services/orders/stages';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput } from '@/services/sales/undo';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../server/testing';
import { goOffline, goOnline } from '../../../test/offline';
import { undo } from '../../../test/undo';
import { UndoSale } from './UndoSale';
import { UndoSaleWizard } from './UndoSaleWizard';

/**
 * The signed-in user is the cashier of this fixture in the tests that go through `openUndo`; what
 * varies is the role and whose name the sale is under.
 */
const { storeId, cashier, owner, walkInId, products } = TINY;
const server = withOpenTill();

/**
 * Renders the wizard for a sale as the cashier's user id, with whatever role the test gives. A
 * sale that loads as nothing throws here, so a bad setup fails at once and not later as a text
 * that can't be found.
 */
async function openUndo(saleId: string, role = 'manager') {
  await isOnline();
  const actor = { role, userId: cashier.id, name: null };
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('There is nothing to undo.');
  const close = () => {};
  return renderOnDevice(
    <UndoSaleWizard sale={sale} storeId={storeId} currency="GHS" onClose={close} onRestart={close} />,
  );
}

it('says on its first page that it needs a network, where there is something to undo', async () => {
  const needsNetwork = () => screen.queryByText('Undo needs the till online') !== null;
  const saleId = await sell(cocoaFor(13_200, 'cash'));
  const online = await openUndo(saleId);
  await screen.findByText('Return everything');
  expect(needsNetwork()).toBe(false);
  // Two mounted wizards would each show “Return everything”, and a query for a single match throws
  // when it finds two. The first one therefore goes before the second is rendered.
  online.unmount();

  goOffline();
  const offline = await openUndo(saleId);
  // The first page is left and come back to before the check, so the notice has to be there on a
  // return as well.
  fireEvent.click(await screen.findByText('Return everything'));
  await screen.findByRole('button', { name: 'Next' });
  fireEvent.click(screen.getByRole('button', { name: 'Back' }));
  await screen.findByText('Return everything');
  expect(needsNetwork()).toBe(true);
  offline.unmount();

  goOnline(server().url);
  // The undo itself runs with the till back online. Going offline again afterwards means the
  // missing notice can only come from there being nothing left to undo, not from a working
  // connection.
  await undo('return_everything', saleId, 'cash');
  goOffline();
  await openUndo(saleId);
  await screen.findByText('Nothing left to undo');
  expect(needsNetwork()).toBe(false);
});

// The actor is the cashier in all three cases. Only the last one sells under the owner's id, so
// only there is the cash somebody else's and the message expected.
it.each([
  ['a manager who undoes their own sale isn’t told', 'manager', cashier.id, false],
  ['nor is a cashier', 'cashier', cashier.id, false],
  ['a cashier who undoes somebody else’s is', 'cashier', owner.id, true],
])('whose cash is paid back: %s', async (_, role, cashier_id, isTold) => {
  // The role is changed on the server and pulled by a sync before the wizard opens, so the till's
  // own data agrees with the role handed to `openUndo`.
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role }));
  await runSyncCycle('manual');
  await openUndo(await sell(cocoaFor(1200, 'cash', 1200, { cashier_id })), role);
  fireEvent.click(await screen.findByText('Return everything'));
  fireEvent.click(await screen.findByRole('button', { name: 'Next' }));
  fireEvent.click(await screen.findByText('Cash'));
  // Amounts are in cents: 1200 is shown as 12.00. Waiting for this line proves the page has
  // rendered, without which a missing message below would prove nothing.
  await screen.findByText(/12\.00 cash back$/);
  expect(screen.queryByText(/not by whoever made the sale/) !== null).toBe(isTold);
});

it('says of no cash that a manager brings that it counts as somebody’s', async () => {
  const saleId = await sell(cocoaFor(1200, 'cash', 1200, { cashier_id: owner.id, customer_id: walkInId }));
  // One hour back to one hour ahead: at 10:00 the period runs from 09:00 to 11:00, so the sale
  // just made falls inside it.
  const [period_start, period_end] = [-1, 1].map((hours) => new Date(Date.now() + hours * 3_600_000).toISOString());
  const count = { id: newId(), store_id: storeId, seller_user_id: owner.id, period_start, period_end };
  // The owner's cash for that period is recorded as counted, at exactly the 1200 cents of the
  // sale. The sync that follows brings the row to the till before the wizard loads.
  server().store.change({}, (write) => write.put('cash_ups', { ...count, cash_counted_cents: 1200 }));
  await runSyncCycle('manual');
  await openUndo(saleId);
  fireEvent.click(await screen.findByText('Return everything'));
  fireEvent.click(await screen.findByRole('button', { name: 'Next' }));
  await screen.findByText(/12\.00 cash back, which a manager brings$/);
  expect(screen.queryByText(/counts as paid out by you/)).toBeNull();
});

it('takes a typed “1/2” for a half, and never for 12', async () => {
  // Fifteen are sold so that 12 would be a possible quantity. If the slash were merely dropped,
  // “1/2” would become 12 and pass unnoticed; with fewer than twelve sold, it would be refused for
  // another reason.
  const cartItems = [{ product_id: products[0].id, product_name: 'Cocoa', quantity: 15, unit_price_cents: 100 }];
  await openUndo(await sell(cocoaFor(1500, 'cash', 1500, { cartItems })));
  fireEvent.click(await screen.findByText('Return some items'));
  fireEvent.change(await screen.findByLabelText('Quantity for Cocoa'), { target: { value: '1/2' } });
  // `getByText` throws when the text is missing, so this line is the assertion.
  screen.getByText('Only whole ones can come back.');
});

// The last column is how many times the shift-closed reason is on the page: none during the day,
// two once it is checked out.
it.each([
  ['while their day runs', 'open', 0],
  ['not once they have ended it', 'checked_out', 2],
])('a sales rep returns a sale of their own %s', async (_, status, refused) => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'agent' }));
  await runSyncCycle('manual');
  const begun = new Date(Date.now() - 60_000).toISOString();
  // The duty session goes straight into the local database, before the sale is made and the screen
  // reads it. It began a minute ago, so the sale comes after the check-in.
  await (await getLocalDb()).runAsync(
    `INSERT INTO agent_duty_sessions (id, store_id, agent_user_id, status, checkin_at) VALUES ('day', ?, ?, ?, ?)`,
    [storeId, cashier.id, status, begun],
  );
  const saleId = await sell(cocoaFor(1200, 'cash'));
  // `UndoSale` gets only the ids and no actor, unlike the wizard in `openUndo`, so the role has to
  // come from the data synced above.
  renderOnDevice(<UndoSale saleId={saleId} storeId={storeId} onClose={() => {}} />);
  await screen.findByText('Return everything');
  expect(screen.queryAllByText(UNDO_REASONS.shiftClosed)).toHaveLength(refused);
});

it.each([
  ['No, write them off', /^Writing off damaged or expired goods needs the owner/],
  ['Yes, sell them again', /^A manager enters their PIN/],
])('puts goods that come back as damaged on sale only where somebody says so: %s', async (answer, approval) => {
  // The handler answers the question that choosing “Damaged” raises. What registering returns is
  // run when the test finishes, so one case's answer doesn't carry over into the next.
  onTestFinished(
    registerActionSheet((sheet) => {
      const button = sheet?.buttons.find(({ text }) => text === answer);
      // The answer is queued as a microtask, so it comes after the handler has returned and not in
      // the middle of the call that shows the sheet.
      if (sheet && button) queueMicrotask(() => answerSheet(sheet, button));
    }),
  );
  await openUndo(await sell(cocoaFor(1200, 'cash')));
  fireEvent.click(await screen.findByText('Return everything'));
  for (const title of ['Money', 'Reason']) {
    fireEvent.click(await screen.findByRole('button', { name: 'Next' }));
    await screen.findByRole('heading', { name: title });
  }
  fireEvent.click(screen.getByText('Damaged'));
  // The choice only counts once the sheet has been answered, which happens later than the click,
  // so the test waits for the radio to be checked.
  await screen.findByRole('radio', { name: /^Damaged/, checked: true });
  screen.getByText(approval);
  // Another reason makes nothing good again.
  fireEvent.click(screen.getByText('Damaged'));
  fireEvent.click(screen.getByText('Wrong item'));
  screen.getByText(approval);
});

it.each(['placed', 'packed'] as const)(
  'says of a %s order that is cancelled as damaged what becomes of its goods',
  async (stage) => {
    const saleId = await sell(cocoaFor(1200, 'cash', 1200, { fulfillmentMode: 'deliver_later' }));
    // Only the packed case moves the order on; the placed one stays as the sale left it.
    if (stage === 'packed') await changeOrderStage({ storeId, saleId, stage, isPos: true });
    await openUndo(saleId);
    fireEvent.click(await screen.findByText('Cancel the whole order'));
    for (let page = 0; page < 2; page++) fireEvent.click(await screen.findByRole('button', { name: 'Next' }));
    fireEvent.click(screen.getByText('Damaged'));
    screen.getByText(stage === 'packed' ? /^The goods go back on sale/ : /^The goods stay on sale/);
    fireEvent.click(screen.getByText('Damaged'));
    fireEvent.click(screen.getByText('Wrong item'));
    expect(screen.queryByText(/^The goods/)).toBeNull();
  },
);

it('takes no reason over from goods that never came to those that come back', async () => {
  const saleId = await sell(cocoaFor(4000, 'cash'));
  const [item] = await readRows(`SELECT id FROM sale_items WHERE sale_id = '${saleId}'`);
  // One is recorded as supplied out of a larger sale, which leaves a remainder for “Refund what
  // was not supplied” to offer.
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  await openUndo(saleId);
  const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }));
  fireEvent.click(await screen.findByText('Refund what was not supplied'));
  for (const name of ['Next', 'Next']) await press(name);
  for (const reason of ['Not supplied', 'Damaged']) fireEvent.click(screen.getByText(reason));
  // Three steps back against two forward, because choosing an option on the first page already
  // turns a page.
  for (const name of ['Back', 'Back', 'Back']) await press(name);
  fireEvent.click(screen.getByText('Return everything'));
  for (const name of ['Next', 'Next']) await press(name);
  // Back on the reason page by way of the other option, no reason may still be checked from the
  // first pass.
  expect(screen.queryByRole('radio', { checked: true })).toBeNull();
});
