// @vitest-environment jsdom
import { screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { answerSheet, registerActionSheet } from '@/components/overlays/alerts';
import { RecordSalePayment } from '@/components/payments/RecordSalePayment';
import { press, renderOnDevice, untilRead } from '@/components/testing';
import { saveDeliveryFee, saveDeliverySettlement } from '@/services/orders/delivery';
import { recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { cocoaFor, readBalance, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';

const { storeId, customerId } = TINY;
withOpenTill();
// The screen and the receipts work for the outlet that is selected in this store, so it has to be
// set before anything is rendered.
beforeEach(async () => useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) }));

it('notes the money that was handed over, also where a colleague took a part of it meanwhile', async () => {
  // Of 40.00 in goods 10.00 is paid at the sale, which leaves 30.00 owed.
  const saleId = await sell(
    cocoaFor(4000, 'cash', 1000, { fulfillmentMode: 'deliver_later', isPartial: true, salePaidCents: 1000 }),
  );
  await saveDeliveryFee(saleId, 500);
  await saveDeliverySettlement(saleId, 'store_collect');
  // More than is owed is asked about once.
  onTestFinished(
    registerActionSheet((sheet) => {
      // Only a sheet with a Continue button is answered. The microtask puts the answer off until
      // the code that opened the sheet has finished running.
      const goOn = sheet?.buttons.find(({ text }) => text === 'Continue');
      if (sheet && goOn) queueMicrotask(() => answerSheet(sheet, goOn));
    }),
  );
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  const field = await screen.findByLabelText<HTMLInputElement>('Payment amount');
  // The proposal is the 30.00 still owed plus the 5.00 fee.
  await waitFor(() => expect(field.value).toBe('35.00'));
  await press(/^Continue/);
  // Stands for the colleague: while the allocation step is open, 10.00 is paid on the same sale
  // and 20.00 remains owed.
  await recordCustomerPaymentWithAllocations({
    customerId,
    storeId,
    amountCents: 1000,
    type: 'payment',
    allocationLines: [{ saleId, amountCents: 1000 }],
  });
  // The first tap only finds that the debts have changed and records nothing. The second one
  // confirms the updated breakdown.
  await press(/^Confirm payment/);
  await screen.findByText(/^Debts changed since this preview/);
  expect(screen.getByText('Added to customer credit')).toBeTruthy();
  await press(/^Confirm payment/);
  await untilRead();
  // 35.00 was handed over: 5.00 for the fee, 20.00 for the rest, and 10.00 are the customer's.
  await waitFor(async () => expect(await readBalance()).toBe(-1000));
  await untilRead();
  // The fee is noted as well, although the debt was smaller than at the start.
  expect((await readSale(saleId))?.delivery_payment_status).toBe('collected');
});
