import { aheadOfSlices } from '@/db/read-slices';
import type { CashTenderResult } from '@/lib/checkout/cash-tender';
import { CUSTOMER_OTHER_OUTLET_MESSAGE, customerFromOtherOutlet } from '@/lib/checkout/checkout-customer';
import { type CheckoutSale, namedCustomerOf } from '@/lib/checkout/checkout-sale';
import { reportUnforeseen } from '@/lib/diagnostics/report-failure';
import type { ChequeEntry } from '@/lib/payments/collect-input';
import { messageOr } from '@/lib/values/error-message';
import type { Ask } from '@/services/sales/online-payments/under-way';
import { paymentService } from '@/services/sales/tenders';
import {
  CART_PAID,
  checkOlderDebts,
  isCartPaid,
  NEEDS_DELIVERY_CUSTOMER,
  refused,
  type TenderOutcome,
} from './attempt';
import { takeCash } from './cash';
import { bookCashOnDelivery, chargeAccount, takeCheque } from './on-account';
import { settleEarlierCharges, settleWithStoreCredit, takeCard } from './online';

export type { Ask, Question } from '@/services/sales/online-payments/under-way';
export type { TenderOutcome } from './attempt';
export { previewPosCouponTotals } from './coupon';
export { soldByWallet, walletSaleOf } from './online';

/** What the cashier confirmed. */
export type Tender =
  | { method: 'cash'; cash: CashTenderResult }
  | { method: 'cheque'; entry: ChequeEntry; banksCount: number; cash: CashTenderResult | null }
  | { method: 'card'; email: string }
  | { method: 'on_account' }
  | { method: 'cod' }
  /** Only when store credit pays all; a wallet is charged by its own prompt. */
  | { method: 'mobile_money' };

/** Takes one tender for a sale. Never fails. The caller sees to it that only one runs at a time. */
export const takeTender = (sale: CheckoutSale, tender: Tender, ask: Ask): Promise<TenderOutcome> =>
  aheadOfSlices(() => tryTender(sale, tender, ask));

async function tryTender(sale: CheckoutSale, tender: Tender, ask: Ask): Promise<TenderOutcome> {
  try {
    const cash = 'cash' in tender ? tender.cash : null;
    const refusal = (await checkSale(sale, tender.method, ask)) ?? (cash && (await checkOlderDebts(sale, cash)));
    const outcome = refusal ?? (await take(sale, tender, ask));
    // Another tab may have been quicker by a moment; the sale's own transaction has then refused this one.
    return outcome.kind === 'refused' && (await isCartPaid(sale)) ? CART_PAID : outcome;
  } catch (error) {
    console.error(`[checkout] ${tender.method} payment error:`, error);
    reportUnforeseen(error, 'Sale', { method: tender.method });
    return failureOf(tender, error);
  }
}

/** A wallet prompt goes past the payment service, so its refusals are asked for here. Null when it may be sent. */
export async function checkBeforeWalletPrompt(sale: CheckoutSale, ask: Ask): Promise<TenderOutcome | null> {
  try {
    const refusal = await paymentService.refusalOfAnyTender();
    return refusal ? refused(refusal) : await checkSale(sale, 'mobile_money', ask);
  } catch (error) {
    reportUnforeseen(error, 'Sale', { method: 'mobile_money' });
    return refused(messageOr(error, 'Payment failed'));
  }
}

async function checkSale(sale: CheckoutSale, method: string, ask: Ask): Promise<TenderOutcome | null> {
  if (await isCartPaid(sale)) return CART_PAID;
  if (customerFromOtherOutlet(sale.customer, sale.register.store_id)) return refused(CUSTOMER_OTHER_OUTLET_MESSAGE);
  if (sale.fulfillmentMode === 'deliver_later' && !namedCustomerOf(sale)) return NEEDS_DELIVERY_CUSTOMER;
  return settleEarlierCharges(sale, { method, ask });
}

function take(sale: CheckoutSale, tender: Tender, ask: Ask): Promise<TenderOutcome> {
  switch (tender.method) {
    case 'cash':
      return takeCash(sale, tender.cash, ask);
    case 'cheque':
      return takeCheque(sale, tender, ask);
    case 'card':
      return takeCard(sale, tender.email.trim(), ask);
    case 'on_account':
      return chargeAccount(sale, ask);
    case 'cod':
      return bookCashOnDelivery(sale, ask);
    case 'mobile_money':
      return settleWithStoreCredit(sale, 'mobile_money');
  }
}

const FAILURES = {
  cheque: 'Failed to record cheque.',
  card: 'Payment failed',
  on_account: 'Failed to charge Customer account.',
  mobile_money: 'Could not apply store credit',
};

function failureOf({ method }: Tender, error: unknown): TenderOutcome {
  if (method === 'cash') return refused('Payment processing failed. Please try again.', 'Payment failed');
  if (method === 'cod') return refused('Failed to create CoD order. Please try again.');
  return refused(messageOr(error, FAILURES[method]));
}
