// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { loadCustomerPage } from '@/services/customers/page';
import { withOpenTill } from '@/services/sales/testing';
import { EMPTY_CART, useCartStore } from '@/stores/cart/cart-store';
import { TINY } from '../../../../server/testing';
import { useCustomerActions } from './use-customer-actions';

vi.mock('expo-router', () => ({ useSitemap: () => null, router: { navigate() {} } }));

const { storeId, customerId, cashier } = TINY;
withOpenTill();

it('opens the till with an order to be delivered, which leaves no trace on the next sale', async () => {
  useCartStore.setState(EMPTY_CART);
  const page = await loadCustomerPage(storeId, customerId, cashier.id);
  if (typeof page === 'string') throw new Error(page);
  const host = { storeId, exportItems: [], open() {}, onLeave() {} };
  const { result } = renderHook(() => useCustomerActions(page, host));
  await waitFor(() => expect(result.current.order).toBeTruthy());
  result.current.order?.();
  expect(useCartStore.getState().checkout).toMatchObject({ customerId, fulfillmentMode: 'deliver_later' });
  useCartStore.getState().setCheckout({ customerId: null });
  expect(useCartStore.getState().checkout.fulfillmentMode).toBe('take_now');
});
