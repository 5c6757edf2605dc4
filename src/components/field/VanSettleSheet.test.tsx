// @vitest-environment jsdom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { PlaceOf } from '@/components/place';
import type { VanSettleMode } from '@/lib/field/van-counts';
import { recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { keptDocuments, writeKeptDocuments } from '@/services/stock/workspace';
import { sync, withWarehouse } from '@/services/stock/workspace/testing';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { useAuthStore } from '@/stores/auth-store';
import { balanceAt, moveStock } from '../../../server/books/stock/stock';
import { signIn } from '../../../server/test-client';
import { TINY } from '../../../server/testing';
import { renderOnDevice } from '../testing';
import { RenderAccountCard } from './RenderAccountCard';
import { VanSettleSheet } from './VanSettleSheet';

const server = withWarehouse();
const { storeId, floorId, rep, cashier, owner, products, pieceId, customerId } = TINY;
const productId = products[0].id;
const holder = { userId: rep.id, displayName: 'Kojo' };

/**
 * Books the goods straight into the server's store and not by way of the floor, and then syncs so
 * that the device knows the van and its load. The van has to be assigned to the rep first, as the
 * sheet finds it by its holder's id.
 */
async function loadVan(quantity: number) {
  const { store } = server();
  const office = await signIn(server(), owner);
  const { van } = await office.post(`/stores/${storeId}/field-stock`, { name: 'Van 1' });
  await office.post(`/stores/${storeId}/field-stock/${van.id}/assign`, { user_id: rep.id });
  const load = { id: 'load', storeId, productId, locationId: van.id, change: quantity, type: 'transfer' };
  store.change({}, (write) => moveStock(write, store, load));
  await sync();
  return van;
}

// The server does the work of the first press, but its answer never arrives. Both presses come
// from the same open sheet, which sends one id for both. The floor ends at `before + 10`; goods
// booked twice would make it `before + 20`.
it('settles a van once when only the answer was lost, and says so at the next press', async () => {
  const { store, faults } = server();
  const van = await loadVan(10);
  const before = balanceAt(store, storeId, productId, floorId);
  const onDone = vi.fn();
  renderOnDevice(<VanSettleSheet {...{ storeId, holder, onDone }} mode="settle" onClose={vi.fn()} />);
  fireEvent.change(await screen.findByLabelText(/, counted$/), { target: { value: '10' } });
  fireEvent.change(screen.getByLabelText(/^Cash counted/), { target: { value: '0' } });
  const settle = () => fireEvent.click(screen.getByRole('button', { name: 'Settle van' }));

  faults.always(/settle$/, { kind: 'answer-lost' });
  settle();
  await waitFor(() => expect(balanceAt(store, storeId, productId, van.id)).toBe(0));
  // An empty van shows that the server has booked, not that the sheet has heard of the failure.
  // The button is disabled until then, and a second press would go nowhere.
  await waitFor(() => expect(screen.getByRole('button', { name: 'Settle van' })).toHaveProperty('disabled', false));
  faults.clear();
  settle();
  await waitFor(() => expect(onDone).toHaveBeenCalled());
  expect(balanceAt(store, storeId, productId, floorId)).toBe(before + 10);
});

// The piece is put in as a unit of its own with a factor of 1. Goods that came in boxes of 12 are
// then told in both: 30 = 2 × 12 + 6.
it('tells a van that was loaded by the pack in packs, too', async () => {
  const single = { id: 'single', product_id: productId, uom_id: pieceId, conversion_factor: 1 };
  server().store.change({}, (write) => write.put('product_uom_stacks', single));
  await loadVan(30);
  renderOnDevice(<VanSettleSheet {...{ storeId, holder }} mode="settle" onClose={vi.fn()} onDone={vi.fn()} />);
  expect(await screen.findByText(/^Should be 30/)).toHaveProperty('textContent', 'Should be 30 (2 boxes 6 pcs)');
});

// The same text means two numbers. Whole pieces read it as 1255, which is 5 more than 1250. Goods
// sold in parts read it as 1.255, and 1250 − 1.255 = 1248.745 are short.
it.each([
  [false, 'Should be 1250 · 5 over'],
  [true, 'Should be 1250 · 1248.745 short'],
])('reads “1,255” where people pay in francs as what is sold in parts (%s) means it', async (is_fractional, told) => {
  const single = { id: 'single', product_id: productId, uom_id: pieceId, conversion_factor: 1, is_fractional };
  server().store.change({}, (write) => write.put('product_uom_stacks', single));
  await loadVan(1250);
  const place = { storeId, name: 'Lomé', currencyCode: 'XOF', countryCode: 'TG', timezone: null };
  renderOnDevice(
    <PlaceOf place={place}>
      <VanSettleSheet {...{ storeId, holder }} mode="settle" onClose={vi.fn()} onDone={vi.fn()} />
    </PlaceOf>,
  );
  await type(/, counted$/, '1,255');
  // The packs in brackets are cut out, so that the comparison is about the expected number and the
  // gap alone.
  expect((await screen.findByText(/^Should be 1250/)).textContent?.replace(/ \(.*\)/, '')).toBe(told);
});

const open = (mode: VanSettleMode = 'settle') =>
  renderOnDevice(<VanSettleSheet {...{ storeId, holder, mode }} onClose={vi.fn()} onDone={vi.fn()} />);

/**
 * Plays the end of the application. The sheet is unmounted first so that it keeps nothing more,
 * then what it kept is written, and then the memory is emptied. Emptied before the writing, there
 * would be nothing left to write; not emptied at all, the sheet could find its text without
 * reading it back.
 */
async function restart(mode?: VanSettleMode) {
  cleanup();
  await writeKeptDocuments();
  keptDocuments.setState({}, true);
  open(mode);
}

const type = async (field: RegExp, value: string) =>
  fireEvent.change(await screen.findByLabelText(field), { target: { value } });

/**
 * Changes the server's books alone. The device learns of it when it syncs or when a sheet asks for
 * new figures.
 */
const move = (id: string, locationId: string, change: number) =>
  server().store.change({}, (write) =>
    moveStock(write, server().store, { id, storeId, productId, locationId, change, type: 'transfer' }),
  );

// Goods and cash are dropped for different reasons, so the three restarts change one thing at a
// time: nothing, then the expected cash, then the goods. The last one also shows that a count of
// 28 against 30 isn't held against 36.
it('keeps what was counted when the application ends, but for what was loaded since, and the cash after a payment', async () => {
  const van = await loadVan(30);
  open();
  await type(/, counted$/, '28');
  await type(/^Cash counted/, '5');
  await restart();
  expect(await screen.findByLabelText(/, counted$/)).toHaveProperty('value', '28');
  expect(screen.getByLabelText(/^Cash counted/)).toHaveProperty('value', '5');

  // Cash that the rep has taken changes what the van's cash should be, while its goods stay the
  // same. So the 5 goes and the 28 stays.
  const paid = { id: 'paid', customer_id: customerId, type: 'payment', amount_cents: -700, payment_method: 'cash' };
  const now = new Date().toISOString();
  server().store.change({}, (write) =>
    write.put('credit_transactions', { ...paid, store_id: storeId, recorded_by: rep.id, created_at: now }),
  );
  await restart();
  expect(await screen.findByLabelText(/, counted$/)).toHaveProperty('value', '28');
  expect(screen.getByLabelText(/^Cash counted/)).toHaveProperty('value', '');

  move('more', van.id, 6);
  await restart();
  expect(await screen.findByLabelText(/, counted$/)).toHaveProperty('value', '');
});

it('keeps the goods that a rep has counted without a line, but not the cash, as a customer may have paid since', async () => {
  await loadVan(30);
  // Without a preview the expected cash is unknown. `typedBefore` gives cash back only where that
  // figure is known and unchanged, so the 500 is gone after the restart.
  server().faults.always(/preview$/, { kind: 'status', status: 503 });
  open('weekly');
  await type(/, counted$/, '28');
  await type(/^Cash counted/, '500');
  const paid = { storeId, customerId, recordedBy: rep.id, amountCents: 20_000, type: 'payment' } as const;
  await recordCustomerPaymentWithAllocations(paid);
  await restart('weekly');
  expect(await screen.findByLabelText(/, counted$/)).toHaveProperty('value', '28');
  expect(screen.getByLabelText(/^Cash counted/)).toHaveProperty('value', '');
});

// The limit is 16 hours. After 14 the count still holds. Opening the sheet then keeps it anew with
// that time, so the second step is measured from there, and 168 hours are too many.
it('keeps what was counted in the evening until the morning, and not until the count of the next week', async () => {
  onTestFinished(() => void vi.useRealTimers());
  await loadVan(30);
  open();
  await type(/, counted$/, '28');
  const hours = async (passed: number) => {
    // What it keeps as it opens has the time of then.
    cleanup();
    vi.setSystemTime(Date.now() + passed * 3_600_000);
    await restart();
    return screen.findByLabelText(/, counted$/);
  };
  expect(await hours(14)).toHaveProperty('value', '28');
  expect(await hours(7 * 24)).toHaveProperty('value', '');
});

// The van is emptied before it is counted, so the settlement moves no goods that could give it
// away. It is the other `lastCountId` that tells the typed 5 belongs to a count that is over.
it('begins anew after a settlement whose answer was lost with the application', async () => {
  const { store, faults } = server();
  const van = await loadVan(10);
  move('back', van.id, -10);
  open();
  await type(/^Cash counted/, '5');
  faults.always(/settle$/, { kind: 'answer-lost' });
  fireEvent.click(screen.getByRole('button', { name: 'Settle van' }));
  await waitFor(() => expect(store.all('van_settlements')).toHaveLength(1));
  await restart();
  expect(await screen.findByLabelText(/^Cash counted/)).toHaveProperty('value', '');
});

it('begins a count that is made again with what it said, but for what was loaded since', async () => {
  const van = await loadVan(30);
  server().faults.always(/preview$/, { kind: 'status', status: 503 });
  // Mounts the sheet for the same count each time and leaves the kept documents alone. After a
  // count is sent nothing typed is kept, so the 28 that shows up comes from the sent count itself.
  const countAgain = () => {
    cleanup();
    const onDone = vi.fn();
    renderOnDevice(<VanSettleSheet {...{ storeId, holder, onDone }} mode="weekly" countId="count" onClose={vi.fn()} />);
    return onDone;
  };
  const onDone = countAgain();
  await type(/, counted$/, '28');
  await type(/^Cash counted/, '5');
  fireEvent.click(screen.getByRole('button', { name: 'Send count' }));
  await waitFor(() => expect(onDone).toHaveBeenCalled());
  countAgain();
  expect(await screen.findByLabelText(/, counted$/)).toHaveProperty('value', '28');

  onTestFinished(() => void vi.useRealTimers());
  const now = Date.now();
  // The clock alone is faked, as `waitFor` and `findBy…` need real timers to go on looking. A week
  // later the sent count is too old to begin with, and back at one second after it the 28 is there
  // again.
  vi.useFakeTimers({ toFake: ['Date'], now: now + 7 * 86_400_000 });
  countAgain();
  expect(await screen.findByLabelText(/, counted$/)).toHaveProperty('value', '');
  vi.setSystemTime(now + 1000);
  await sync();
  countAgain();
  expect(await screen.findByLabelText(/, counted$/)).toHaveProperty('value', '28');

  // Sold, and filled up again.
  vi.setSystemTime(now + 60_000);
  // Six go and six come, so the van holds 30 as it did when it was counted. The old count is
  // dropped all the same, which a comparison of the totals would miss.
  move('sold', van.id, -6);
  move('filled', van.id, 6);
  await sync();
  countAgain();
  expect(await screen.findByLabelText(/, counted$/)).toHaveProperty('value', '');
});

// The approved count ends in 2020, so the next one is long due. Waiting for the text of the due
// day comes first: the card has loaded by then, and the missing approval means something.
it('no longer tells of the last approval once another count is due', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'agent' }));
  await sync();
  const van = { id: 'van', store_id: storeId, location_type: 'agent_bag', is_active: 1, assigned_user_id: cashier.id };
  await insertRow('inventory_locations', van);
  const approved = { store_id: storeId, rep_user_id: cashier.id, mode: 'keep', status: 'confirmed' };
  await insertRow('van_settlements', { id: 'count', ...approved, count_cutoff: '2020-01-01T17:00:00.000Z' });
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Shop', is_active: true } });
  renderOnDevice(<RenderAccountCard />);
  await screen.findByText(/^Render day is here/);
  expect(screen.queryByText(/approved/)).toBeNull();
});
