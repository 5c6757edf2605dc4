import { expect, it, vi } from 'vitest';
import { productService } from '@/services/catalog/product-service';
import { deleteProductPermanently, getProductDeleteImpact } from '@/services/catalog/product-service/retire';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { syncService } from '@/services/sync/outbox';
import { useNoticeStore } from '@/stores/notices';
import { openSecondOutlet, TINY } from '../server/testing';
import { goOffline } from './offline';

const server = withOpenTill();

it('says before a deletion what other outlets have of the product, or that it couldn’t ask', async () => {
  const [cocoa] = TINY.products;
  const { store } = server();
  const kiosk = openSecondOutlet(store);
  const [place, sale] = [
    { product_id: cocoa.id, store_id: kiosk.id },
    { store_id: kiosk.id, lifecycle_status: 'open' },
  ];
  store.change({}, (write) => {
    write.put('inventory_balances', { ...place, location_id: 'van', quantity_base: 200 });
    write.put('store_products', { ...place, is_active: true });
    write.put('sales', { ...sale, id: 'there', total_cents: 100 });
    write.put('sale_items', { ...place, id: 'there', sale_id: 'there', quantity: 1 });
  });
  const ask = () => getProductDeleteImpact(cocoa.id, TINY.storeId);
  const told = {
    salesCount: 1,
    stockQuantity: cocoa.stock + 200,
    openOrdersCount: 1,
    sellers: ['Tiny Shop', kiosk.name],
  };
  expect(await ask()).toEqual({ ...told, refusal: expect.stringContaining(kiosk.name) });
  goOffline();
  expect(await ask()).toMatchObject({ isOfThisDevice: true, salesCount: 0, stockQuantity: cocoa.stock });
});

it('gives a till its product back that another outlet keeps, and says why', async () => {
  const [cocoa] = TINY.products;
  const kiosk = openSecondOutlet(server().store);
  server().store.change({}, (write) =>
    write.put('store_products', { store_id: kiosk.id, product_id: cocoa.id, is_active: true }),
  );
  const onSale = async () => (await productService.loadRegisterCatalog(TINY.storeId, [cocoa.id]))[0];
  const before = await onSale();
  await deleteProductPermanently({ productId: cocoa.id, storeId: TINY.storeId, role: 'manager' });
  expect(await onSale()).toBeUndefined();
  await runSyncCycle('manual');
  expect(server().store.get('products', cocoa.id)?.deleted_at).toBeFalsy();
  const [notice] = useNoticeStore.getState().notices;
  expect(notice).toMatchObject({ title: 'Not deleted', message: expect.stringContaining(`${kiosk.name} has Cocoa`) });
  await vi.waitFor(async () => expect(await onSale()).toEqual({ ...before, updated_at: expect.any(String) }));
  expect(await syncService.listNeedsReview()).toEqual([]);
});
