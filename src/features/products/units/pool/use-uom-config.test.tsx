// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { answerSheet, registerActionSheet, type SheetRequest } from '@/components/overlays/alerts';
import { createGlobalUnit } from '@/services/catalog/units/global-units';
import { getProductUomStack, saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { sync, withWarehouse } from '@/services/stock/workspace/testing';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../../server/testing';
import { useUomConfig } from './use-uom-config';

// Registers the shared set-up before the tests, which all work on the product, unit and store ids
// of one fixture.
withWarehouse();
const { boxId, pieceId, products, storeId } = TINY;
const productId = products[0].id;
/**
 * Asks the service again on each call, so the checks don't rest on the copy that the hook holds.
 * Undefined when the product has no box.
 */
const boxNow = async () => (await getProductUomStack(productId)).find(({ uom_id }) => uom_id === boxId);

it('saves no pack of unknown size, and leaves the price that a colleague changed meanwhile', async () => {
  const told = vi.fn<(request: SheetRequest | null) => void>();
  registerActionSheet(told);
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Shop', is_active: true } });
  const piece = { uom_id: pieceId, conversion_factor: 1 };
  // The stored row is spread first so that its size and other fields stay; only the till flag is
  // set here.
  const box12 = { ...(await boxNow()), uom_id: boxId, is_default_pos: true };
  await saveProductUomStack(productId, [piece, box12], pieceId);
  const { result } = renderHook(() => useUomConfig(productId));
  await waitFor(() => expect(result.current.stack).toHaveLength(2));
  // Taken before any edit: its typed size is what puts the box right again further down.
  const box = result.current.stack.find(({ uom_id }) => uom_id === boxId);

  // The emptied size is refused before anything is loaded or written, so the stored 12 has to be
  // there afterwards.
  act(() => result.current.change(boxId, { factor: '' }));
  await act(() => result.current.save());
  expect(told.mock.lastCall?.[0]).toMatchObject({ title: 'Validation required' });
  expect(await boxNow()).toMatchObject({ conversion_factor: 12 });

  // This save goes past the hook, which still holds the price it opened with. That is the conflict
  // the next save has to settle.
  const colleagues = (await getProductUomStack(productId)).map((unit) =>
    unit.uom_id === boxId ? { ...unit, sell_price_cents: 51_000 } : unit,
  );
  await saveProductUomStack(productId, colleagues);
  // With the size back, the marketplace switch is the one real change. The price text equals the
  // one from the start, so no question about all outlets comes up and 51,000 stays.
  act(() => result.current.change(boxId, { factor: box?.factor, marketplace_enabled: false }));
  await act(() => result.current.save());
  expect(told.mock.lastCall?.[0]).toMatchObject({ title: 'Success', message: 'Unit settings saved successfully.' });
  expect(await boxNow()).toMatchObject({
    conversion_factor: 12,
    sell_price_cents: 51_000,
    marketplace_enabled: false,
  });

  // The price is the catalog's, and so every outlet's.
  act(() => result.current.change(boxId, { price: '520' }));
  // One typed price is saved twice. Cancel leaves 51,000 stored and the 520 in the draft, so the
  // second round needs no typing and ends at 52,000.
  for (const [choice, cents] of [
    ['Cancel', 51_000],
    ['Change price', 52_000],
  ] as const) {
    // Not awaited, because the save waits for the answer given below; awaiting it here would never
    // end.
    act(() => void result.current.save());
    await waitFor(() => expect(told.mock.lastCall?.[0]).toMatchObject({ title: 'Change the price everywhere?' }));
    const request = told.mock.lastCall?.[0];
    if (request)
      answerSheet(
        request,
        request.buttons.find(({ text }) => text === choice),
      );
    // Both answers end the saving, so this flag tells when the stored price can be read.
    await waitFor(() => expect(result.current.isSaving).toBe(false));
    expect(await boxNow()).toMatchObject({ sell_price_cents: cents });
  }
});

it('gives a product without units its base unit first at the product’s cost, and asks no size for that', async () => {
  const told = vi.fn<(request: SheetRequest | null) => void>();
  registerActionSheet(told);
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Shop', is_active: true } });
  const { result } = renderHook(() => useUomConfig(products[1].id));
  // Adding does nothing until the product is loaded, so the empty list has to arrive first.
  await waitFor(() => expect(result.current.product.data?.units).toEqual([]));
  // As the first unit of an empty stack it counts as the base and starts with a size of 1, so the
  // save isn't stopped for a missing size.
  act(() => result.current.add({ id: pieceId, name: 'Piece', abbr: 'pc' }));
  act(() => result.current.makeDefault(pieceId, 'is_default_pos'));
  act(() => result.current.makeDefault(pieceId, 'is_default_marketplace'));
  await act(() => result.current.save());
  expect(told.mock.lastCall?.[0]).toMatchObject({ title: 'Success' });
  expect(await getProductUomStack(products[1].id)).toMatchObject([{ uom_id: pieceId, conversion_factor: 1 }]);
  const { id, cost } = products[1];
  // No cost was typed for the piece. The save filled in the product's own, which therefore comes
  // out unchanged.
  expect(await readRows(`SELECT cost_cents FROM products WHERE id = '${id}'`)).toEqual([{ cost_cents: cost }]);

  act(() => result.current.add({ id: 'half', name: 'Half piece', abbr: '' }));
  act(() => result.current.change(pieceId, { price: '12' }));
  // Two pieces at 12 each come to 24, yet the pack would cost 6.50, less than a single piece. That
  // is refused before saving.
  act(() => result.current.change('half', { factor: '2', price: '6.50' }));
  await act(() => result.current.save());
  const message = 'One Half piece can’t hold 2 Pieces and cost less than one. Check its size and both prices.';
  expect(told.mock.lastCall?.[0]).toMatchObject({ title: 'Validation required', message });
});

it('keeps a pack of a unit that was made a moment ago when another one is changed', async () => {
  registerActionSheet(() => {});
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Shop', is_active: true } });
  const tray = { name: 'Tray', abbreviation: 'tr', type: 'count', conversion_factor: 1, is_active: true };
  // The unit is made just before the hook opens, so the hook has to pick it up from the shared
  // pool.
  const { id } = await createGlobalUnit(tray);
  const { result } = renderHook(() => useUomConfig(products[1].id));
  // Both are needed: adding waits for the product, and the save takes from the pool the units that
  // it caches.
  await waitFor(() => expect([result.current.product.data, result.current.pool.data]).not.toContain(undefined));
  act(() => result.current.add({ id: pieceId, name: 'Piece', abbr: 'pc' }));
  act(() => result.current.add({ id, name: 'Tray', abbr: 'tr' }));
  act(() => result.current.change(id, { factor: '6', price: '100' }));
  act(() => result.current.makeDefault(pieceId, 'is_default_pos'));
  act(() => result.current.makeDefault(pieceId, 'is_default_marketplace'));
  await act(() => result.current.save());
  // Only the piece is touched now. The save reads the product again first, and the tray must come
  // through that reading and the merge.
  act(() => result.current.change(pieceId, { warehouse_enabled: false }));
  await act(() => result.current.save());
  // The stack is read after a sync, so the tray has to outlast that as well.
  await sync();
  const units = await getProductUomStack(products[1].id);
  expect(units).toMatchObject([{ warehouse_enabled: false }, { uom_id: id, conversion_factor: 6 }]);
});
