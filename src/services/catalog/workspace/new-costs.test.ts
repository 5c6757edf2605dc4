/*
 * Checks that costs from a delivery are saved with those that follow from them, and that doubtful
 * ones come back with a reason instead. Each case starts from synced units whose costs agree, 12 ×
 * 3500 = 42,000. Handing a refused cost back with its reason is the way to confirm it.
 */
import { beforeEach, expect, it } from 'vitest';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { unitsOf } from '../../../../server/books/catalog/products';
import { TINY } from '../../../../server/testing';
import { expectNoDrift } from '../../../../test/drift';
import { getProductUomStack, saveProductUomStack } from '../units/unit-stacks';
import { type NewCost, takeNewCosts } from './new-costs';

const { storeId, pieceId, boxId, products } = TINY;
const { id } = products[0];
const server = withOpenTill();

const saveUnits = (pieceCost: number, boxCost: number | null) => {
  const sold = { allow_selling: true, allow_buying: true, pos_enabled: true };
  const piece = { ...sold, uom_id: pieceId, conversion_factor: 1, sell_price_cents: 4500, buy_cost_cents: pieceCost };
  const box = { ...sold, uom_id: boxId, conversion_factor: 12, sell_price_cents: 50_000, buy_cost_cents: boxCost };
  return saveProductUomStack(id, [piece, box], pieceId);
};

beforeEach(async () => {
  await saveUnits(3500, 42_000);
  await runSyncCycle('manual');
});

/**
 * The product's own cost comes first, then those of its units in display order: piece, box.
 */
const costs = async () => [
  (await readRow('products', `id = '${id}'`))?.cost_cents,
  ...(await getProductUomStack(id)).map(({ buy_cost_cents }) => buy_cost_cents),
];
/**
 * `held` has to match a cost that is stored now, or the new one is refused as changed.
 */
const ofPiece = (newCents: number): NewCost => ({
  ...{ productId: id, uomId: pieceId, cents: 3500, newCents, held: { cents: 3500 } },
});
const ofBox = (newCents: number): NewCost => ({
  ...{ productId: id, uomId: boxId, cents: 42_000, newCents, held: { cents: 42_000 } },
});

// One typed cost carries the other along: 12 × 3600 = 43,200, and back. With both typed neither is
// derived, so 43,000 stays although 12 × 3700 is 44,400.
it.each([
  ['the piece', [ofPiece(3600)], [3600, 3600, 43_200]],
  ['the box', [ofBox(43_200)], [3600, 3600, 43_200]],
  ['both', [ofBox(43_000), ofPiece(3700)], [3700, 3700, 43_000]],
])('saves new costs of %s, here and on the server, and nothing else', async (_, news, expected) => {
  const { store } = server();
  // The price is a colleague's, and this device hasn't heard of it.
  const box = unitsOf(store, id).find(({ uom_id }) => uom_id === boxId);
  store.change({}, (write) => write.put('product_uom_stacks', { id: String(box?.id), sell_price_cents: 51_000 }));
  expect(await takeNewCosts(storeId, news)).toEqual([]);
  expect(await costs()).toEqual(expected);
  await expectNoDrift(storeId);
  const [piece, ...packs] = unitsOf(store, id);
  expect([store.get('products', id)?.cost_cents, piece?.buy_cost_cents, packs[0]?.buy_cost_cents]).toEqual(expected);
  // The colleague's 51,000 survives because just the changed columns are sent; a whole row would
  // have put back 50,000.
  expect([piece?.sell_price_cents, packs[0]?.sell_price_cents]).toEqual([4500, 51_000]);
});

// 43,200 is above the piece's price of 4500. 4300 is below it, but twelve make 51,600, more than
// the box's 50,000, so the doubt is about the other unit.
it.each([
  ['the cost of a box as that of a piece', ofPiece(43_200), 'dear'],
  ['a cost of the piece with which the box costs more than it sells for', ofPiece(4300), 'other-dear'],
])('asks before it takes %s', async (_, cost, refusal) => {
  const left = await takeNewCosts(storeId, [cost]);
  expect(left).toMatchObject([{ refusal }]);
  expect(await costs()).toEqual([3500, 3500, 42_000]);
  // The entries now carry their refusal, which counts as a yes.
  expect(await takeNewCosts(storeId, left)).toEqual([]);
  expect((await costs())[0]).toBe(cost.newCents);
});

it('leaves a cost that a colleague has changed since or can’t be saved, and takes the others', async () => {
  const [, sugar] = products;
  const ofSugar = { ...ofPiece(1550), productId: sugar.id, cents: 1500, held: { cents: 1500 } };
  // Moves the stored box cost to 42,600, so the held 42,000 matches nothing any more.
  await saveUnits(3550, 42_600);
  const ofNothing = { ...ofPiece(3600), productId: 'deleted' };
  // Products are handled one by one, so the failure of one doesn't stop the sugar after it.
  const [left, ...others] = await takeNewCosts(storeId, [ofBox(43_200), ofNothing, ofSugar]);
  expect(left).toMatchObject({ uomId: boxId, cents: 42_600, refusal: 'changed' });
  expect(others).toMatchObject([{ productId: 'deleted', refusal: 'failed' }]);
  expect((await readRow('products', `id = '${sugar.id}'`))?.cost_cents).toBe(1550);
  // Asked once more, it is still asked whether so dear a cost is meant.
  expect(await takeNewCosts(storeId, [{ ...ofBox(51_000), refusal: 'changed' }])).toMatchObject([{ refusal: 'dear' }]);
  expect(await takeNewCosts(storeId, left ? [left] : [])).toEqual([]);
  expect(await costs()).toEqual([3600, 3600, 43_200]);
});
