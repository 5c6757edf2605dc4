// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { answerSheet, registerActionSheet, type SheetRequest } from '@/components/overlays/alerts';
import { getLocalDb } from '@/db';
import type { CartLine, PartnerPricing } from '@/lib/cart/records';
import type { CompletedSale } from '@/lib/checkout/checkout-sale';
import { forgetCharge, keepCharge } from '@/services/sales/online-payments/kept-attempts';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { useAuthStore } from '@/stores/auth-store';
import { EMPTY_CART, useCartStore } from '@/stores/cart/cart-store';
import { TINY } from '../../../../server/testing';
import { useReceiptActions } from './use-receipt-actions';
import { useRegisterSaleFlow } from './use-register-sale-flow';

vi.mock('expo-router', () => ({
  ...{ useSegments: () => [], usePathname: () => '/', useSitemap: () => null, router: {} },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
}));

const { storeId, products } = TINY;
withOpenTill();

it('opens the payment for goods that are kept for a customer only once somebody has said so', async () => {
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  await sell(cocoaFor(4000, 'cash', 4000, { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' }));
  const line = { id: 'line', product_id: products[0].id, name: 'Cocoa', quantity: 23, base_quantity: 23 };
  useCartStore.setState({ ...EMPTY_CART, storeId, items: [line as CartLine] });
  const asked = vi.fn<(request: SheetRequest | null) => void>();
  registerActionSheet(asked);
  const { result } = renderHook(() => useRegisterSaleFlow());
  for (const [answer, opens] of [
    ['Cancel', false],
    ['Sell', true],
  ] as const) {
    asked.mockClear();
    act(() => result.current.startCheckout());
    await waitFor(() => expect(asked.mock.lastCall?.[0]?.message).toMatch(/kept for a customer/));
    const question = asked.mock.lastCall?.[0];
    if (question)
      await act(async () =>
        answerSheet(
          question,
          question.buttons.find(({ text }) => text === answer),
        ),
      );
    await waitFor(() => expect(result.current.showPaymentModal).toBe(opens));
  }
});

it('refuses an order under its partner’s minimum before any money is counted', async () => {
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  const line = {
    id: 'line',
    product_id: products[0].id,
    name: 'Cocoa',
    quantity: 2,
    base_quantity: 2,
    price_cents: 500,
  };
  const partnerPricing = { partnerName: 'School', effectiveMinimumOrderCents: 2000 } as PartnerPricing;
  useCartStore.setState({ ...EMPTY_CART, storeId, mark: 'cart', items: [line as CartLine], partnerPricing });
  const told = vi.fn<(request: SheetRequest | null) => void>();
  registerActionSheet(told);
  const { result } = renderHook(() => useRegisterSaleFlow());
  const setBlocked = async (blocked: number) =>
    (await getLocalDb()).runAsync(
      'INSERT INTO store_settings (store_id, block_partner_minimum_order) VALUES (?, ?) ON CONFLICT (store_id) DO UPDATE SET block_partner_minimum_order = excluded.block_partner_minimum_order',
      [storeId, blocked],
    );

  await setBlocked(1);
  act(() => result.current.startCheckout());
  await waitFor(() => expect(told.mock.lastCall?.[0]?.message).toMatch(/^The minimum order for School is ₵20\.00/));
  expect(result.current.showPaymentModal).toBe(false);
  const opens = async () => {
    act(() => result.current.startCheckout());
    await waitFor(() => expect(result.current.showPaymentModal).toBe(true));
    act(() => result.current.closePayment());
  };
  // Its money may be there already, and only the payment finds out.
  const charge = { id: 'card', method: 'card', subject: 'cart', storeId, amountCents: 2500, wasSent: true } as const;
  await keepCharge({ ...charge, at: new Date().toISOString() });
  await opens();
  await forgetCharge({ ...charge, at: '' });
  await setBlocked(0);
  await opens();
});

it('sets up a printer only beside the receipt that was to be printed', async () => {
  vi.stubGlobal('__ELECTRON__', true);
  const sale = { id: 'sale', items: [] } as unknown as CompletedSale;
  const { result, rerender } = renderHook(useReceiptActions, { initialProps: sale as CompletedSale | null });
  await act(() => result.current.handlePrintReceipt());
  expect(result.current.showPrinterSetup).toBe(true);
  rerender(null);
  expect(result.current.showPrinterSetup).toBe(false);
  rerender({ ...sale, id: 'next' });
  expect(result.current.showPrinterSetup).toBe(false);
});
