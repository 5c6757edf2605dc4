import type { CashTenderResult } from '@/lib/checkout/cash-tender';
import { CUSTOMER_OTHER_OUTLET_MESSAGE, customerFromOtherOutlet } from '@/lib/checkout/checkout-customer';
import { type CheckoutSale, namedCustomerOf } from '@/lib/checkout/checkout-sale';
import type { ChequeEntry } from '@/lib/payments/collect-input';
import { messageOr } from '@/lib/values/error-message';
import { forgetAttempt } from '@/services/sales/online-payments/kept-attempts';
import { paymentService } from '@/services/sales/tenders';
import { type Ask, NEEDS_DELIVERY_CUSTOMER, paidFor, refused, type TenderOutcome } from './attempt';
import { takeCash } from './cash';
import { bookCashOnDelivery, chargeAccount, takeCheque } from './on-account';
import { settleEarlierCard, settleWithStoreCredit, takeCard, warnOfLivePrompt } from './online';

export type { Ask, Question, TenderOutcome } from './attempt';
export { previewPosCouponTotals } from './coupon';
export { soldByWallet } from './online';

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
export async function takeTender(sale: CheckoutSale, tender: Tender, ask: Ask): Promise<TenderOutcome> {
  try {
    // A card goes on with its earlier charge, so it can't become a second one.
    const stop = await checkSale(sale, tender.method === 'card' ? undefined : ask);
    return stop ?? (await warnOfLivePrompt(sale, ask)) ?? (await take(sale, tender, ask));
  } catch (error) {
    console.error(`[checkout] ${tender.method} payment error:`, error);
    return failureOf(tender, error);
  }
}

/** A wallet prompt goes past the payment service, so its refusals are asked for here. Null when it may be sent. */
export async function checkBeforeWalletPrompt(sale: CheckoutSale, ask: Ask): Promise<TenderOutcome | null> {
  try {
    const refusal = await paymentService.refusalOfAnyTender();
    return refusal ? refused(refusal) : await checkSale(sale, ask);
  } catch (error) {
    return refused(messageOr(error, 'Payment failed'));
  }
}

/** Once the cart is emptied: a later sale of the same goods is another sale. */
export async function forgetAttemptsOf(sale: CheckoutSale): Promise<void> {
  await forgetAttempt('card', paidFor(sale));
  await forgetAttempt('momo', paidFor(sale));
}

async function checkSale(sale: CheckoutSale, askIfUnknown?: Ask): Promise<TenderOutcome | null> {
  if (customerFromOtherOutlet(sale.customer, sale.register.store_id)) return refused(CUSTOMER_OTHER_OUTLET_MESSAGE);
  if (sale.fulfillmentMode === 'deliver_later' && !namedCustomerOf(sale)) return NEEDS_DELIVERY_CUSTOMER;
  return settleEarlierCard(sale, askIfUnknown);
}

function take(sale: CheckoutSale, tender: Tender, ask: Ask): Promise<TenderOutcome> {
  switch (tender.method) {
    case 'cash':
      return takeCash(sale, tender.cash, ask);
    case 'cheque':
      return takeCheque(sale, tender);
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
