/*
 * Draws the sheets that go with one sale: till persona, payment, customer picker, receipt and
 * printer setup. The component keeps no state of its own; the flags that open a sheet and the
 * handlers that close it come from the `sale` object. The payment sheet and the customer picker
 * both write to the same selected customer, so a choice made in one reaches the other on the next
 * render.
 */
import { lazy, Suspense } from 'react';
import { ReceiptModal } from '@/components/receipts';
import { prefersDigitalReceiptDelivery } from '@/lib/receipts/digital-delivery';
import { CustomerQuickSelect } from './customer/CustomerQuickSelect';
import { TillPersonaPicker } from './customer/TillPersonaPicker';
import type { RegisterSale } from './sale/use-register-sale-flow';
import { PaymentCheckout } from './sheet/PaymentCheckout';

/**
 * `lazy` needs a module with a default export, so the named export is wrapped in one. The wizard's
 * code is loaded when it is first rendered.
 */
const PrinterSetupWizard = lazy(async () => ({
  default: (await import('@/components/printing/wizard/PrinterSetupWizard')).PrinterSetupWizard,
}));

interface RegisterSaleModalsProps {
  sale: RegisterSale;
  /**
   * With false, nothing here answers to `sale.showCustomerModal`.
   */
  includeCustomerPicker?: boolean;
}

/** Every sheet of a sale. It stays mounted while the cart is empty: the receipt shows after the cart has gone. */
export function RegisterSaleModals({ sale, includeCustomerPicker = true }: RegisterSaleModalsProps) {
  // Payment, picker and receipt stay in the tree and are told whether they are visible. The wizard
  // is mounted just while it is wanted, so its state does not outlast a visit, and `Suspense`
  // without a fallback shows nothing while its code loads. The picker leaves out the default
  // customer during a visit or when a named one is required.
  return (
    <>
      {sale.isInFront ? <TillPersonaPicker /> : null}
      <PaymentCheckout
        visible={sale.showPaymentModal}
        onClose={sale.closePayment}
        amount={sale.total}
        currency={sale.currencyCode}
        onSuccess={sale.handlePaymentSuccess}
        initialFulfillmentMode={sale.fulfillmentMode}
        initialMethod={sale.payOptions.initialMethod}
        isMethodChosen={sale.payOptions.isMethodChosen}
        onCustomerChange={sale.setSelectedCustomer}
        metadata={sale.paymentMetadata}
        cartItems={sale.transactionItems}
        customer={sale.selectedCustomer}
        chequeCheckoutEnabled={sale.chequeCheckoutEnabled}
      />
      {includeCustomerPicker ? (
        <CustomerQuickSelect
          visible={sale.showCustomerModal}
          onClose={() => sale.setShowCustomerModal(false)}
          onSelect={sale.setSelectedCustomer}
          storeId={sale.selectedStore?.id ?? ''}
          currencyCode={sale.currencyCode}
          currentCustomer={sale.selectedCustomer}
          excludeDefault={sale.activeVisit !== null || sale.requireNamedField}
        />
      ) : null}
      <ReceiptModal
        visible={sale.showReceiptModal}
        transaction={sale.completedTransaction}
        onClose={sale.handleCloseReceipt}
        onPrint={sale.handlePrintReceipt}
        onSharePdf={sale.handleShareReceiptPdf}
        onAirPrint={sale.handleAirPrintReceipt}
        isPrinting={sale.isPrinting}
        digitalReceiptMode={prefersDigitalReceiptDelivery()}
      />
      {sale.showPrinterSetup ? (
        <Suspense>
          <PrinterSetupWizard
            visible
            withoutPrinter={{ share: sale.handleShareReceiptPdf, print: sale.handleAirPrintReceipt, isReceipt: true }}
            onCancel={() => sale.setShowPrinterSetup(false)}
            onComplete={sale.handleWizardComplete}
          />
        </Suspense>
      ) : null}
    </>
  );
}
