// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { Text } from '@/components/base/Text';
import { useLocalData } from '@/components/data';
import { registerActionSheet, type SheetRequest } from '@/components/overlays/alerts';
import { ADJUSTABLE_PRODUCT_TABLES, loadProductAtPlace } from '@/services/stock/adjustable-product';
import { sync, WAREHOUSE_ID, withWarehouse } from '@/services/stock/workspace/testing';
import { useAuthStore } from '@/stores/auth-store';
import { balanceAt, moveStock } from '../../../server/books/stock/stock';
import { signIn } from '../../../server/test-client';
import { TINY } from '../../../server/testing';
import { renderOnDevice } from '../testing';
import { WarehouseAdjustSheet } from './WarehouseAdjustSheet';

/** Shows what this device knows by now. */
function Known({ as }: { as: string }) {
  // Uses the loader and tables of the sheet, but a key of its own. Its text changes once the new
  // figure can be read on the device, which gives the test something to wait for.
  const known = useLocalData(as, ADJUSTABLE_PRODUCT_TABLES, () => loadProductAtPlace(productId, WAREHOUSE_ID));
  return <Text>{`${as} ${known.data?.quantity}`}</Text>;
}

const server = withWarehouse();
const { storeId, products } = TINY;
const productId = products[0].id;

// The sheet shows 20, 18 is typed, and then 12 more arrive. Taking 18 as the new total would wipe
// out those 12, so the first save must be refused. The second count is made against 32 and goes
// through.
it('refuses a count during which goods arrived, also when this device has heard of them', async () => {
  // Books the goods on the server directly and then syncs, so the device hears of them without the
  // sheet's doing.
  const arrive = async (id: string, change: number) => {
    const { store } = server();
    const what = { id, storeId, productId, locationId: WAREHOUSE_ID, change, type: 'received' };
    store.change({}, (write) => moveStock(write, store, what));
    await sync();
  };
  // Read from the server's books, not from what the device shows.
  const held = () => balanceAt(server().store, storeId, productId, WAREHOUSE_ID);
  // Receives the requests for alerts, so that their titles can be checked.
  const told = vi.fn<(request: SheetRequest | null) => void>();
  registerActionSheet(told);
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  await arrive('33000000-0000-4000-8000-000000000001', 20);

  renderOnDevice(
    <>
      <WarehouseAdjustSheet intent={{ productId, locationId: WAREHOUSE_ID }} onClose={vi.fn()} />
      <Known as="Now" />
    </>,
  );
  const field = 'On the shelf in Item';
  fireEvent.change(await screen.findByLabelText(field), { target: { value: '18' } });
  // Comes after the typing: the sheet has to go on measuring against 20.
  await arrive('33000000-0000-4000-8000-000000000002', 12);
  // Without this wait the save might be refused merely because the news was late on this device.
  await screen.findByText('Now 32');
  // What is read after that finds the sheet up to date as well.
  renderOnDevice(<Known as="Later" />);
  await screen.findByText('Later 32');
  const save = () => fireEvent.click(screen.getByRole('button', { name: 'Save adjustment' }));
  save();
  await waitFor(() => expect(told.mock.lastCall?.[0]).toMatchObject({ title: 'Recount needed' }));
  // 20 + 12: nothing of the refused count was booked.
  expect(held()).toBe(32);

  // Two boxes of 12, and 6.
  fireEvent.change(screen.getByLabelText('On the shelf in Box'), { target: { value: '2' } });
  // 2 × 12 + 6 = 30. The refusal let go of the old base, so this typing is measured against 32 and
  // the change is -2.
  fireEvent.change(screen.getByLabelText(field), { target: { value: '6' } });
  // getByText throws when nothing matches, so this line is a check in itself.
  screen.getByText('Afterwards: 2 boxes · 6 items');
  save();
  await waitFor(() => expect(held()).toBe(30));
});

// Of 90 pieces one is removed as an entry mistake, and the shrinkage report of today must stay
// without rows.
it('takes out what was entered by mistake, which isn’t missing', async () => {
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  const { store } = server();
  const what = { id: crypto.randomUUID(), storeId, productId, locationId: WAREHOUSE_ID, change: 90, type: 'received' };
  store.change({}, (write) => moveStock(write, store, what));
  await sync();
  const onClose = vi.fn();
  renderOnDevice(<WarehouseAdjustSheet intent={{ productId, locationId: WAREHOUSE_ID }} onClose={onClose} />);
  fireEvent.click(await screen.findByText('Remove'));
  fireEvent.click(screen.getByText('Entry mistake'));
  // Outside of Count there is a single quantity field, so the placeholder is enough to find it.
  fireEvent.change(screen.getByPlaceholderText('0'), { target: { value: '1' } });
  fireEvent.click(screen.getByRole('button', { name: 'Save adjustment' }));
  // Cancel isn't pressed here, so the close means that the server has taken the save and the
  // report can be read.
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  const missing = await (await signIn(server(), TINY.owner, { storeId })).get(
    `/merchants/${TINY.merchantId}/reports/shrinkage/data?preset=today`,
  );
  expect(missing.rows).toEqual([]);
});

// The 900 asked for is more than the place holds. The message has to name that cause instead of
// the general failure.
it('says why no more can be taken out than lies there', async () => {
  const told = vi.fn<(request: SheetRequest | null) => void>();
  registerActionSheet(told);
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  renderOnDevice(<WarehouseAdjustSheet intent={{ productId, locationId: WAREHOUSE_ID }} onClose={vi.fn()} />);
  fireEvent.click(await screen.findByText('Remove'));
  fireEvent.change(screen.getByPlaceholderText('0'), { target: { value: '900' } });
  fireEvent.click(screen.getByRole('button', { name: 'Save adjustment' }));
  await waitFor(() => expect(told.mock.lastCall?.[0]).toMatchObject({ title: 'Not enough stock' }));
});

// Sugar gets two units, the piece as 1 and a carton as 12. The test then walks through the kinds
// and looks at which figure and unit survive each switch.
it('counts in every pack, and keeps a typed change in its unit when something else turns out to have happened', async () => {
  const carton = 'a0000000-0000-4000-8000-0000000000c1';
  const { store } = server();
  const sugar = products[1].id;
  store.change({}, (write) => {
    // The fields go by the full name, the “Afterwards” line by the short one.
    write.put('global_units', { id: carton, name: 'Carton', abbreviation: 'ctn' });
    for (const [uom_id, conversion_factor] of [
      [TINY.pieceId, 1],
      [carton, 12],
    ]) {
      const unit = { id: crypto.randomUUID(), product_id: sugar, allow_buying: true, allow_selling: true };
      write.put('product_uom_stacks', { ...unit, uom_id, conversion_factor });
    }
  });
  await sync();
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  renderOnDevice(<WarehouseAdjustSheet intent={{ productId: sugar, locationId: WAREHOUSE_ID }} onClose={vi.fn()} />);
  // Works only after leaving Count, where each pack has a field with this placeholder:
  // getByPlaceholderText throws on more than one match.
  const field = () => screen.getByPlaceholderText<HTMLInputElement>('0');
  // Takes the unit out of the label: “Quantity (Piece)” gives “Piece”.
  const unit = () => /\((.*)\)/.exec(field().getAttribute('aria-label') ?? '')?.[1];
  // The list shows cartons: whoever has counted 5 of them needn't multiply.
  fireEvent.change(await screen.findByLabelText('On the shelf in Carton'), { target: { value: '5' } });
  // 5 × 12 = 60 pieces, which are written as whole cartons again.
  screen.getByText('Afterwards: 5 ctn');
  fireEvent.click(screen.getByText('Damaged'));
  // A counted total is no change, so the figure is dropped and the unit falls back to the piece.
  expect([field().value, unit()]).toEqual(['', 'Piece']);
  fireEvent.change(field(), { target: { value: '5' } });
  fireEvent.click(screen.getByText('Carton'));
  fireEvent.click(screen.getByText('Lost'));
  // Damaged and Lost are both changes, so the 5 and its carton stay.
  expect([field().value, unit()]).toEqual(['5', 'Carton']);
  // With the figure its unit is forgotten: two broken pieces are no cartons.
  fireEvent.click(screen.getByText('Count'));
  fireEvent.click(screen.getByText('Damaged'));
  expect([field().value, unit()]).toEqual(['', 'Piece']);
});

// The columns are the kind, the base unit, the stock before and the stock after, both in the base
// unit. Add takes the 2 as boxes: 144 + 2 × 24 = 192. The others take it as pieces: 144 - 2 = 142.
// Stocked by the box, 2 pieces are 2/24 of one: 6 - 0.0833 = 5.9167.
it.each([
  ['Add', 'piece', 144, 192],
  ['Remove', 'piece', 144, 142],
  ['Damaged', 'piece', 144, 142],
  ['Lost', 'piece', 144, 142],
  ['Damaged', 'box', 6, 5.9167],
])(
  'takes 2 for “%s” of what is stocked by the %s: boxes only where goods come in',
  async (what, stockedBy, held, after) => {
    const { store } = server();
    const { pieceId, boxId } = TINY;
    const sugar = products[1].id;
    // Factors in the order piece, box, measured in the base unit, whose own factor is 1.
    const [base_uom_id, sizes] = stockedBy === 'box' ? [boxId, [1 / 24, 1]] : [pieceId, [1, 24]];
    store.change({}, (write) => {
      write.put('products', { id: sugar, base_uom_id });
      for (const [at, uom_id] of [pieceId, boxId].entries()) {
        const unit = { id: crypto.randomUUID(), product_id: sugar, uom_id, conversion_factor: sizes[at] };
        write.put('product_uom_stacks', { ...unit, allow_buying: true, allow_selling: true, is_fractional: false });
      }
      // 144 pieces and 6 boxes are the same amount, as a box holds 24.
      const goods = { storeId, productId: sugar, locationId: WAREHOUSE_ID, change: held, type: 'received' };
      moveStock(write, store, { ...goods, id: crypto.randomUUID() });
    });
    await sync();
    useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
    const onClose = vi.fn();
    renderOnDevice(<WarehouseAdjustSheet intent={{ productId: sugar, locationId: WAREHOUSE_ID }} onClose={onClose} />);
    fireEvent.click(await screen.findByText(what));
    // No unit is chosen, so the 2 counts in the one that the sheet proposes.
    fireEvent.change(screen.getByPlaceholderText('0'), { target: { value: '2' } });
    fireEvent.click(screen.getByRole('button', { name: 'Save adjustment' }));
    await waitFor(() => expect(onClose).toHaveBeenCalled());
    // toBe compares exactly, so the balance must come out rounded to four places.
    expect(balanceAt(store, storeId, sugar, WAREHOUSE_ID)).toBe(after);
  },
);

// Dropping the slash as a stray character would turn the entry into 12.
it('takes half a kilo off for a typed “1/2”, and not 12', async () => {
  const { store } = server();
  const sugar = products[1].id;
  const goods = { storeId, productId: sugar, locationId: WAREHOUSE_ID, change: 20, type: 'received' };
  // The piece stands in for the kilo here; is_fractional below lets the field take parts of it.
  const kilo = { id: crypto.randomUUID(), product_id: sugar, uom_id: TINY.pieceId, conversion_factor: 1 };
  store.change({}, (write) => {
    write.put('product_uom_stacks', { ...kilo, allow_buying: true, allow_selling: true, is_fractional: true });
    moveStock(write, store, { ...goods, id: crypto.randomUUID() });
  });
  await sync();
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  const onClose = vi.fn();
  renderOnDevice(<WarehouseAdjustSheet intent={{ productId: sugar, locationId: WAREHOUSE_ID }} onClose={onClose} />);
  fireEvent.click(await screen.findByText('Damaged'));
  fireEvent.change(screen.getByPlaceholderText('0'), { target: { value: '1/2' } });
  fireEvent.click(screen.getByRole('button', { name: 'Save adjustment' }));
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  // 20 - 0.5.
  expect(balanceAt(store, storeId, sugar, WAREHOUSE_ID)).toBe(19.5);
});
