/*
 * Plays out deletions, sales and settings changes that reach the till and the server by different
 * ways or at different moments, and checks that the two still agree afterwards. Some steps write
 * straight into the test server's store, so the till knows of them only once something tells it or
 * it pulls or downloads. The table of situations runs under both stock authorities, and every run
 * compares three times: on the till that lived through it, after a fresh download, and on a new
 * local database. A last test looks at the stock ledger itself.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { setSqliteDriverForTests } from '@/db';
import { deleteProductPermanently } from '@/services/catalog/product-service/retire';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { onSettingsUpdate } from '@/services/sync/realtime/direct-writes/settings';
import { storeService } from '@/services/sync/store';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { clearStockOf, moveStock } from '../../../../server/books/stock/stock';
import type { Row } from '../../../../server/data/rows';
import { TINY } from '../../../../server/testing';
import { expectNoDrift } from '../../../../test/drift';
import { createPhoneDriver } from '../../../../test/phone/driver';

const { storeId, products, cashier } = TINY;
const productId = products[0].id;
const server = withOpenTill();
// The anomaly store outlives a single test, so an anomaly raised in one would still stand in the
// next.
afterEach(() => useSyncAnomalyStore.getState().clearAnomaly());

const onServer = (table: string, row: Row) => server().store.change({}, (write) => write.put(table, row));
const download = () => storeService.downloadAndBootstrapStore(storeId, { force: true });

async function deleteCocoa(): Promise<void> {
  // The cashier becomes owner in the server's member row first, because the deletion below is
  // asked for in that role.
  onServer('store_members', { id: cashier.memberId, role: 'owner' });
  await deleteProductPermanently({ productId, storeId, role: 'owner' });
  await runSyncCycle('manual');
}

async function sellDeletedCocoaElsewhere(): Promise<void> {
  await deleteCocoa();
  const { store } = server();
  // The deletion has already brought the stock to 0, so this sale takes 2 more from a product that
  // has none left.
  store.change({}, (write) => moveStock(write, store, { id: 'late', storeId, productId, change: -2, type: 'sale' }));
}

async function sellCocoaDeletedElsewhere(): Promise<void> {
  const { store } = server();
  // Stock and deletion go into one change on the server. No cycle runs between it and the sale
  // below, so the till sells without having pulled the deletion.
  store.change({}, (write) => {
    clearStockOf(write, store, productId, TINY.owner.id);
    write.put('products', { id: productId, is_active: false, deleted_at: store.now().toISOString() });
  });
  await sell(cocoaFor(9000, 'cash'));
}

async function chooseTenders(order: 'event first' | 'pull first'): Promise<void> {
  const changes = { pos_payment_methods: ['cash', 'mobile_money'] };
  onServer('store_settings', { store_id: storeId, ...changes });
  // The server's row is changed in both orders. With "pull first" the event repeats values that a
  // cycle has already had the chance to bring; with "event first" it comes ahead of any pull.
  if (order === 'pull first') await runSyncCycle('manual');
  await onSettingsUpdate({ id: storeId, changes });
}

const NO_POLICIES = {
  max_product_discount_percent: null,
  delivery_pricing_policy: null,
  pos_payment_methods: null,
  marketplace_checkout_payment_methods: null,
  block_business_credit_limit: null,
  default_credit_limit_cents: null,
};

// biome-ignore format: a table
const WORK: [name: string, work: () => unknown][] = [
  ['a product with stock is deleted', deleteCocoa],
  ['a product is sold and deleted in one go', () => sell(cocoaFor(9000, 'cash')).then(deleteCocoa)],
  ['a deleted product is sold by a till that didn’t know', sellDeletedCocoaElsewhere],
  ['this till sells a product that was deleted meanwhile', sellCocoaDeletedElsewhere],
  ['a product with stock is unlisted', () => onServer('store_products', { store_id: storeId, product_id: productId, is_active: false })],
  ['a product with stock is switched off', () => onServer('products', { id: productId, is_active: false })],
  ['the outlet’s policies are taken away', () => onServer('store_settings', { store_id: storeId, ...NO_POLICIES })],
  ['the tenders change, told before the pull', () => chooseTenders('event first')],
  ['the tenders change, told after the pull', () => chooseTenders('pull first')],
];

describe.each(['balances_v1', 'legacy'])('under the stock authority %s', (stock_authority) => {
  it.each(WORK)('neither this till nor a new one finds drift when %s', async (_name, work) => {
    // The authority must stand on the server before the first download, so that the till works
    // under it from the start.
    onServer('store_settings', { store_id: storeId, stock_authority });
    await download();
    await work();
    await expectNoDrift(storeId);
    await download();
    await expectNoDrift(storeId);
    // A new driver gives the till a new local database, so this download cannot lean on rows that
    // the work above left behind.
    await setSqliteDriverForTests(createPhoneDriver());
    await download();
    await expectNoDrift(storeId);
  });
});

it('takes a deleted product’s stock out through the ledger', async () => {
  await deleteCocoa();
  const moves = server()
    .store.ofOutlet('inventory_adjustments', storeId)
    .filter((row) => row.product_id === productId);
  // The last move of the product must take out what was left, 24 - 24 = 0, in the name of the
  // cashier who deleted it.
  expect(moves.at(-1)).toMatchObject({ quantity_change: -24, quantity_after: 0, adjusted_by: cashier.id });
});
