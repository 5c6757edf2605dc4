import { expect, it, vi } from 'vitest';
import { productService } from '@/services/catalog/product-service';
import { deleteProductPermanently } from '@/services/catalog/product-service/retire';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { syncService } from '@/services/sync/outbox';
import { openSecondOutlet, TINY } from '../server/testing';

const server = withOpenTill();

it('gives a till its product back that another outlet keeps', async () => {
  const [cocoa] = TINY.products;
  const kiosk = openSecondOutlet(server().store);
  server().store.change({}, (write) =>
    write.put('store_products', { store_id: kiosk.id, product_id: cocoa.id, is_active: true }),
  );
  await deleteProductPermanently({ productId: cocoa.id, storeId: TINY.storeId, role: 'manager' });
  const isSold = async () =>
    (await productService.getProducts(TINY.storeId)).some(({ id, is_active }) => id === cocoa.id && is_active);
  expect(await isSold()).toBe(false);
  await runSyncCycle('manual');
  expect(server().store.get('products', cocoa.id)?.deleted_at).toBeFalsy();
  const refused = await readRow('sync_queue', "entity_type = 'products'");
  expect(refused).toMatchObject({ sync_status: 'failed' });
  expect(await syncService.discardOutboundUpload(String(refused?.id))).toBe(true);
  await vi.waitFor(async () => expect(await isSold()).toBe(true), 10_000);
});
