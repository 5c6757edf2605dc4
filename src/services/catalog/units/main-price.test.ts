/*
 * Checks that a new cost of the base unit ends up the same on the device and on the server,
 * whatever a colleague wrote on the server in between. The first sync gives both sides the same
 * costs, then the server's rows change without the device hearing of it, and only then does the
 * device change its own.
 */
import { expect, it } from 'vitest';
import { changesSince } from '@/lib/values/changes';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { unitsOf } from '../../../../server/books/catalog/products';
import { TINY } from '../../../../server/testing';
import { updateProduct } from '../product-service/update';
import { getProductUomStack, saveProductUomStack } from './unit-stacks';

const { pieceId, boxId, products } = TINY;
const { id } = products[0];
const server = withOpenTill();

const costsHere = async () => [
  (await readRow('products', `id = '${id}'`))?.cost_cents,
  ...(await getProductUomStack(id)).map(({ buy_cost_cents }) => buy_cost_cents),
];
const costsThere = () => {
  const { store } = server();
  return [store.get('products', id)?.cost_cents, ...unitsOf(store, id).map(({ buy_cost_cents }) => buy_cost_cents)];
};

// Costs stand as product, piece, box. With 12 pieces to a box, 12 × 3900 = 46,800 agrees with the
// colleague's piece, so that box follows to 12 × 4000 = 48,000. A box at 44,000 is not 12 × 3800 =
// 45,600, so it stays.
it.each([
  ['nothing', {}, [4000, 4000, 48_000]],
  ['a cost of the box’s own', { [boxId]: 44_000 }, [4000, 4000, 44_000]],
  ['both costs', { [pieceId]: 3900, [boxId]: 46_800 }, [4000, 4000, 48_000]],
])('a new cost of the piece agrees everywhere where a colleague has set %s meanwhile', async (_, theirs, costs) => {
  const units = [
    { uom_id: pieceId, conversion_factor: 1, buy_cost_cents: 3800 },
    { uom_id: boxId, conversion_factor: 12, buy_cost_cents: 12 * 3800 },
  ];
  await saveProductUomStack(id, units, pieceId);
  await runSyncCycle('manual');
  const { store } = server();
  store.change({}, (write) => {
    for (const unit of unitsOf(store, id)) {
      const cents = Reflect.get(theirs, String(unit.uom_id));
      if (cents) write.put('product_uom_stacks', { id: String(unit.id), buy_cost_cents: cents });
    }
  });
  await updateProduct(id, changesSince({ costCents: 3800 }, { costCents: 4000 }));
  // An older server does nothing but take these.
  const sent = await readRows("SELECT payload FROM sync_queue WHERE sync_status = 'pending'");
  // The device still knows 3800 and 45,600, so it queues the same two costs in each case.
  expect(sent.flatMap(({ payload }) => JSON.parse(String(payload)).buy_cost_cents ?? [])).toEqual([4000, 48_000]);
  await runSyncCycle('manual');
  await runSyncCycle('manual');
  expect(costsThere()).toEqual(costs);
  expect(await costsHere()).toEqual(costs);
});
