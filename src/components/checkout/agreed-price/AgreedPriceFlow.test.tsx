// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { renderOnDevice } from '@/components/testing';
import { closeOpenModals } from '@/platform/screen/modal-dismiss';
import { productService } from '@/services/catalog/product-service';
import { withOpenTill } from '@/services/sales/testing';
import { useCartStore } from '@/stores/cart';
import { TINY } from '../../../../server/testing';
import { AgreedPriceFlow } from './AgreedPriceFlow';

const { storeId, customerId } = TINY;
const cart = useCartStore.getState;
withOpenTill();

it('stays open for the next scan while a price is typed and not applied, and not for what the scanner typed', async () => {
  const [product = expect.unreachable()] = await productService.loadRegisterCatalog(storeId);
  cart().setCheckout({ customerId });
  cart().addToCart({ product });
  const [{ id } = expect.unreachable()] = cart().items;
  const agreed = { id, unitPriceCents: 4200, priorUnitPriceCents: 4500, unitCostCents: null };
  cart().applyAgreedPrices([agreed], {
    approverUserId: 'ama',
    approverName: 'Ama',
    approvedAt: '2026-03-05T10:00:00Z',
  });
  const close = vi.fn();
  renderOnDevice(
    <ActionSheetProvider>
      <AgreedPriceFlow storeId={storeId} currency="GHS" onClose={close} />
    </ActionSheetProvider>,
  );
  const price = await screen.findByLabelText<HTMLInputElement>(`Price of ${product.name}`);
  const type = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });
  type(price, '40');
  fireEvent.keyDown(document.body, { key: 'Escape' });
  await screen.findByText('These prices aren’t applied yet.');
  expect(await closeOpenModals()).toBe(false);
  await waitFor(() => expect(screen.queryByText('These prices aren’t applied yet.')).toBeNull());
  expect(close).not.toHaveBeenCalled();

  for (const field of [price, screen.getByLabelText('Or agree a total')]) {
    const { value } = field as HTMLInputElement;
    type(field, `${value}6001234567890`);
    type(field, value);
    expect(price.value).toBe('40');
  }
  type(price, '42.00');
  await closeOpenModals();
  expect(close).toHaveBeenCalled();
});
