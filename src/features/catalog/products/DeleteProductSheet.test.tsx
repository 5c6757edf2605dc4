// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { getMerchantCatalog } from '@/services/catalog/business-api-service';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { DeleteProductSheet } from './DeleteProductSheet';

const server = withOpenTill();
const { merchantId, storeId, products } = TINY;

it('says before a product is deleted that an order still needs it', async () => {
  const [{ id }] = products;
  // One open sale with a single line for the product is where the 1 expected at the end comes
  // from.
  server().store.change({}, (write) => {
    write.put('sales', { id: 'order', store_id: storeId, lifecycle_status: 'open', total_cents: 100 });
    write.put('sale_items', { id: 'line', sale_id: 'order', store_id: storeId, product_id: id });
  });
  // The sheet reads listings and names outlets, so it gets the product as the catalog service
  // returns it, not the bare fixture row.
  const { products: listed, stores } = await getMerchantCatalog(merchantId, {});
  const product = listed.find((one) => one.id === id);
  if (!product) throw new Error('not listed');
  const nothing = () => {};
  renderOnDevice(<DeleteProductSheet {...{ merchantId, product, stores, onClose: nothing, onDeleted: nothing }} />);
  // The label first shows … in place of the count, so findByText has to wait for the server's
  // answer.
  await screen.findByText('Open orders with this product: 1');
});
