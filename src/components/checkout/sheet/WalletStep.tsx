import { DirectReceivePrompt } from '@/components/payments';
import { namedCustomerOf, storeCreditPlan, walletSaleDetails } from '@/lib/checkout/checkout-sale';
import { saleTotals } from '@/lib/checkout/transaction-items';
import { soldByWallet } from '@/services/sales/checkout';
import { setTillPaymentProcessing } from '@/services/sales/till/till-session';
import type { PaymentSheet } from './use-payment-sheet';

/** `onTakeOver` tells whether the prompt needs the whole sheet. */
export function WalletStep({ sheet, onTakeOver }: { sheet: PaymentSheet; onTakeOver(hasTakenOver: boolean): void }) {
  const { sale } = sheet;
  const customer = namedCustomerOf(sale);
  const totals = saleTotals(sale.items, sale.chargeCents);
  const hold = (isHeld: boolean) => {
    onTakeOver(isHeld);
    setTillPaymentProcessing(isHeld);
  };
  return (
    <DirectReceivePrompt
      amountCents={storeCreditPlan(sale, 'mobile_money').tenderCents}
      currency={sale.currency}
      storeId={sale.register.store_id}
      customerId={customer?.id}
      customerPhone={customer?.phone}
      isNamedCustomer={customer !== null}
      visitId={sale.activeVisit?.visitId}
      items={sale.items}
      cart={sale}
      details={walletSaleDetails(sale)}
      taxCents={totals.tax_cents}
      subtotalCents={totals.subtotal_cents}
      saleTotalCents={sale.chargeCents}
      fulfillmentMode={sale.fulfillmentMode}
      onStageChange={(stage) => hold(stage !== 'form' && stage !== 'paid')}
      onPaid={(paid) => sheet.finish(soldByWallet(sale, paid))}
      onCancel={() => {
        hold(false);
        sheet.back();
      }}
    />
  );
}
