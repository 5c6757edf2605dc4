/*
 * Checks which prices and costs are named as left behind when others of the same product change.
 * Most cases take a reading with a watcher, save, and then call what the watcher gave to compare.
 * That order matters, since a watcher made after the save would see no change. The lists live in a
 * store shared by the screens, so restarts, another user and later rechecks are played through as
 * well.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { changesSince } from '@/lib/values/changes';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { useAuthStore } from '@/stores/auth-store';
import { keptIn, keptListKey, noteKeptCosts, useKeptPricesStore } from '@/stores/kept-prices';
import { TINY } from '../../../../server/testing';
import { syncStoreProductSellOptionsLocally } from '../business-api-service/product-units';
import { setOutletBasePrice } from '../outlet-price';
import { updateProduct } from '../product-service/update';
import { saveListings } from '../save-at-outlets';
import { saveProductPriceTiers } from '../units/price-tiers';
import { saveProductUomStack } from '../units/unit-stacks';
import { createProductWorkspaceAdapter } from '.';
import { giveUpOutletPrices, recheckKeptPrices, watchKeptPrices, watchOutlets } from './kept-prices';

const { storeId, merchantId, pieceId, boxId, products } = TINY;
const [{ id }] = products;
const outlet = { kind: 'store', storeId, merchantId } as const;
const catalog = { kind: 'catalog', merchantId, catalogId: null } as const;

withOpenTill();

/**
 * Both units go in each time, because a save drops those left out. A cost that isn't given stays
 * off the entry, and the product's own cost then becomes null.
 */
const saveUnits = (pieceCents: number, boxCents: number, costs: { piece?: number; box?: number } = {}) => {
  const sold = { allow_selling: true, pos_enabled: true };
  const piece = { ...sold, uom_id: pieceId, conversion_factor: 1, sell_price_cents: pieceCents };
  const box = { ...sold, uom_id: boxId, conversion_factor: 12, sell_price_cents: boxCents };
  Object.assign(piece, costs.piece && { buy_cost_cents: costs.piece });
  Object.assign(box, costs.box && { buy_cost_cents: costs.box });
  return saveProductUomStack(id, [piece, box], pieceId);
};

// The catalog's readings come from the server, so the units have to be there before a test starts.
beforeEach(async () => {
  await saveUnits(4500, 52_000);
  await runSyncCycle('manual');
});

// The box holds 12 pieces. With the piece at 5000 they come to 60,000, while the box stays at
// 52,000 and is named.
it('goes on at an outlet with what a new price in the catalog has left', async () => {
  const afterPiece = await watchKeptPrices(catalog, id);
  const news = changesSince({ priceCents: 4500 }, { priceCents: 5000 });
  await createProductWorkspaceAdapter(catalog).saveProductFields(id, news);
  expect(await afterPiece()).toMatchObject([{ label: 'Box' }]);
  // Brings the catalog's new piece price to this device, where the outlet's readings are taken.
  await runSyncCycle('manual');

  const afterBox = await watchKeptPrices(outlet, id);
  await saveUnits(5000, 58_000);
  // The piece isn't named in turn, although this save changed just the box: its own change belongs
  // to the same round.
  expect(await afterBox()).toEqual([]);
});

it('names what a new discount of the piece leaves as it is', async () => {
  const fromTen = { uomId: pieceId, minQuantity: 10, maxQuantity: 19, unitPriceCents: 4300, channel: 'both' } as const;
  await saveProductPriceTiers(id, [fromTen, { ...fromTen, minQuantity: 20, maxQuantity: null, unitPriceCents: 3900 }]);
  await setOutletBasePrice({ storeId, productId: id, priceCents: 4600 });
  const sinceSave = await watchKeptPrices(outlet, id);
  await updateProduct(id, changesSince({}, { discount: { discountPriceCents: 4000 } }));
  // Of the two tiers, 4300 lies above the new discount of 4000 and isn't named; 3900 lies below it
  // and still is.
  expect((await sinceSave()).map(({ label }) => label)).toEqual(['Box', 'Piece from 20']);
});

it('names for each outlet that gets a price of its own what else it sells as before', async () => {
  const sinceSave = await watchOutlets(merchantId, id);
  await saveListings(merchantId, id, [{ store_id: storeId, price_cents: 5000 }]);
  // The box's 52,000 cents read as 520.00. The pattern leaves the currency sign open, and its end
  // makes sure that nothing else is said.
  expect(await sinceSave()).toEqual([expect.stringMatching(/: Box stays at .*520\.00\.$/)]);
});

// The outlet's piece at 5000 makes 12 × 5000 = 60,000, just what the box costs. Once the piece
// follows the catalog's 5500, twelve come to 66,000 and the box no longer fits. A box typed as
// 63,000 after that new price was chosen on purpose and isn't named.
it.each([
  ['names a pack that agreed with the outlet’s own price once that ends', [60_000], ['Box']],
  ['but none whose price was typed beside the new one', [60_000, 63_000], []],
])('%s', async (_, boxes, expected) => {
  const kept = () => keptIn(useKeptPricesStore.getState().lists, keptListKey(outlet, id));
  const labels = () => kept().map(({ label }) => label);
  await saveUnits(4500, 60_000);
  await setOutletBasePrice({ storeId, productId: id, priceCents: 5000 });
  // The first round repeats the box's 60,000, so the piece alone changes; a second round changes
  // the box alone.
  for (const boxCents of boxes) {
    const sinceSave = await watchKeptPrices(outlet, id);
    await saveUnits(5500, boxCents);
    await sinceSave();
  }
  expect(labels()).toContain('Piece in Tiny Shop');
  // Clears the outlet's own price and takes it off the list, after which the box may show up.
  await giveUpOutletPrices(outlet, id, kept());
  expect(labels()).toEqual(expected);
});

// Here the box has an outlet price too: 60,000 is 12 × 5000, so it fits the piece there, whatever
// the catalog asks.
it('names no pack at a price of the outlet’s own that agrees with the piece there', async () => {
  await setOutletBasePrice({ storeId, productId: id, priceCents: 5000 });
  const box = { store_id: storeId, product_id: id, uom_id: boxId, sell_price_cents: 60_000 };
  await syncStoreProductSellOptionsLocally([
    { ...box, is_active: true, marketplace_enabled: null, has_override: true },
  ]);
  const sinceSave = await watchKeptPrices(outlet, id);
  await saveUnits(5500, 52_000);
  expect((await sinceSave()).map(({ label }) => label)).toEqual(['Piece in Tiny Shop']);
});

it('goes on after a restart with what is still true', async () => {
  const labels = () => keptIn(useKeptPricesStore.getState().lists, keptListKey(outlet, id)).map(({ label }) => label);
  const sinceSave = await watchKeptPrices(outlet, id);
  await saveUnits(5000, 52_000);
  await sinceSave();
  const restart = () => useKeptPricesStore.persist.rehydrate();
  await restart();
  // A list read back from storage isn't shown until a recheck has compared it with the present
  // prices.
  expect(labels()).toEqual([]);
  await recheckKeptPrices(outlet, id);
  expect(labels()).toEqual(['Box']);
  await restart();
  await saveUnits(5000, 58_000);
  await recheckKeptPrices(outlet, id);
  // 58,000 isn't 12 × 5000 either; it is enough that the box no longer has the noted 52,000.
  expect(labels()).toEqual([]);
});

it.each([
  ['names the piece when the box alone is raised, also where the box had stayed weeks ago', 21, 66_000, ['Piece']],
  ['goes on from the piece to the box, also where a phone has loaded the page anew in between', 0, 58_000, []],
])('%s', async (_, days, boxCents, expected) => {
  const afterPiece = await watchKeptPrices(outlet, id);
  await saveUnits(5000, 52_000);
  expect((await afterPiece()).map(({ label }) => label)).toEqual(['Box']);
  await useKeptPricesStore.persist.rehydrate();
  await recheckKeptPrices(outlet, id);
  // The watcher looks up at its start what is known as old, so the clock needs to be ahead just
  // for that call. After 21 days the piece's change is no longer part of the same round; at 0 days
  // it still is.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + days * 86_400_000);
  const afterBox = await watchKeptPrices(outlet, id);
  clock.mockRestore();
  await saveUnits(5000, boxCents);
  expect((await afterBox()).map(({ label }) => label)).toEqual(expected);
});

// Twelve pieces at 3000 cost 36,000, not the box's 42,000, so the two disagree before the change.
// Raising the box's cost still names the piece's.
it('names a cost that didn’t agree, also where the changed one was known to be old from a delivery', async () => {
  await saveUnits(4500, 52_000, { piece: 3000, box: 42_000 });
  noteKeptCosts(storeId, [
    { kind: 'cost', productId: id, uomId: boxId, unitName: 'Box', label: 'the cost of Box', cents: 42_000 },
  ]);
  await recheckKeptPrices(outlet, id);
  const sinceSave = await watchKeptPrices(outlet, id);
  await saveUnits(4500, 52_000, { piece: 3000, box: 45_000 });
  expect((await sinceSave()).map(({ label }) => label)).toEqual(['the cost of Piece']);
});

it('keeps each person’s own list', async () => {
  const prices = () => useKeptPricesStore.getState().lists.get(keptListKey(outlet, id))?.prices ?? [];
  const { user } = useAuthStore.getState();
  const sinceSave = await watchKeptPrices(outlet, id);
  await saveUnits(5000, 52_000);
  await sinceSave();
  expect(prices()).toHaveLength(1);
  useAuthStore.setState({ user: null });
  // The list follows the signed-in user with a delay, hence the waiting here and below.
  await vi.waitFor(() => expect(prices()).toEqual([]));
  useAuthStore.setState({ user });
  await vi.waitFor(() => expect(prices()).toHaveLength(1));
});

it('says that an outlet’s new price is below the cost', async () => {
  await saveUnits(4500, 52_000, { piece: 3000 });
  // The cost was saved after the sync in the setup, and the outlets' watcher reads from the
  // server.
  await runSyncCycle('manual');
  const sinceSave = await watchOutlets(merchantId, id);
  await saveListings(merchantId, id, [{ store_id: storeId, price_cents: 450 }]);
  // 450 cents against a cost of 3000. The pattern has no end mark, so a text about other prices
  // may follow.
  expect(await sinceSave()).toEqual([expect.stringMatching(/: Piece at .*4\.50 is below the cost of .*30\.00\./)]);
});
