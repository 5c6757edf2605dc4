// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { sync, withWarehouse } from '@/services/stock/workspace/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../../server/testing';
import { StockloomProvider } from '../StockloomProvider';
import { useScannedProduct } from './use-scanned-product';

const server = withWarehouse();
const [cocoa, sugar, soap] = TINY.products;

/**
 * Takes product names and refusals alike, so the last entry is the outcome of the last scan.
 */
const heard: string[] = [];
/**
 * Each render of Document puts its own function here, so the test calls the one that knows the
 * latest products.
 */
let scan = (_code: string, _tell: (text: string) => void) => {};
function Document() {
  // No lines and a change that does nothing are enough, since only the choice of the product is
  // tested.
  const document = { isLoading: false, isSaving: false, now: () => ({ lines: [] }), change() {} };
  scan = useScannedProduct(document, ({ name }) => heard.push(name));
  return null;
}

it('a car maker’s number names a part of which there is one make, and a label of one’s own also under Caps Lock', async () => {
  useAuthStore.setState({ selectedStore: { id: TINY.storeId, name: 'Tiny', is_active: true } });
  server().store.change({}, (write) => {
    // Shares its number with the next product; only the maker after the space differs. The third
    // product has a number to itself.
    write.put('products', {
      id: cocoa.id,
      name: 'Toyota Brake pad',
      sku: '04465-02221 Toyota',
      barcode: '3F9A1C7B050325',
    });
    write.put('products', { id: sugar.id, name: 'Akebono Brake pad', sku: '04465-02221 Akebono' });
    write.put('products', { id: soap.id, name: '555 Tie rod', sku: '45046-39335 555' });
  });
  await sync();
  renderOnDevice(
    <StockloomProvider>
      <Document />
    </StockloomProvider>,
  );
  // Until the products have arrived the code is unknown and goes to the empty callback, so the
  // scan is repeated until the name is heard.
  await vi.waitFor(() => {
    scan('45046-39335', () => {});
    expect(heard).toContain('555 Tie rod');
  });
  // The stored barcode has capitals, so the exact comparison misses and the one in lower case
  // finds it.
  scan('3f9a1c7b050325', (text) => heard.push(text));
  expect(heard.at(-1)).toBe('Toyota Brake pad');
  scan('04465-02221', (text) => heard.push(text));
  expect(heard.at(-1)).toBe('Several products have the code 04465-02221. Choose one by its name.');
});
