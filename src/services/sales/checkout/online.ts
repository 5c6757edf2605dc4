import { formatCheckoutMoney } from '@/lib/checkout/checkout-money';
import { type CheckoutSale, storeCreditPlan } from '@/lib/checkout/checkout-sale';
import { isDefinitiveMomoFailure, isFlaggedMomoCapture } from '@/lib/payments/momo-status';
import { cardVerifyRetryMessage, isUnresolvedCardVerify } from '@/lib/payments/verify-outcome';
import { links } from '@/platform/links';
import { requestSync } from '@/services/local-write';
import { getPaystackConfig, verifyPayment } from '@/services/sales/online-payments';
import { textOf } from '@/services/sales/online-payments/answers';
import {
  type CardAttempt,
  forgetAttempt,
  keepCardAttempt,
  readCardAttempt,
  readMomoAttempt,
  settleAttempt,
} from '@/services/sales/online-payments/kept-attempts';
import type { DirectReceivePaid } from '@/services/sales/online-payments/wallet-prompt';
import { type Ask, isCartPaid, paidFor, pay, record, refused, STOPPED, sold, type TenderOutcome } from './attempt';

const NOT_SAVED = 'Payment received, but the sale was not saved. Do not charge again.';
const VERIFY_BUTTONS = { confirmText: 'Verify Payment', cancelText: 'Close' };
const cardStillOpen = ({ tenderCents }: CardAttempt, currency: string) => ({
  title: 'The card can still be charged',
  message: `A card payment of ${formatCheckoutMoney(tenderCents, currency)} was begun for this sale. If the customer finishes it as well, they pay twice.`,
  confirmText: 'Charge anyway',
  cancelText: 'Cancel',
});
const WALLET_OPEN = {
  title: 'Mobile money may still be paid',
  message: 'A prompt for this sale has no answer yet. Choose Mobile Money again to check it without a second charge.',
  confirmText: 'Charge anyway',
  cancelText: 'Cancel',
};
const CARD_UNKNOWN = {
  title: 'The card may have been charged',
  message: 'A card payment was begun for this sale, and the server cannot be asked about it now.',
  confirmText: 'Charge anyway',
  cancelText: 'Cancel',
};

export function settleWithStoreCredit(sale: CheckoutSale, method: 'card' | 'mobile_money'): Promise<TenderOutcome> {
  return record(
    sale,
    { amount: sale.chargeCents, method, metadata: { settleWithStoreCredit: true } },
    { metadata: { creditApplied: storeCreditPlan(sale, method).creditAppliedCents } },
    { otherwise: method === 'card' ? 'Card payment failed' : 'Could not apply store credit' },
  );
}

/**
 * What was begun for this cart on a card or a wallet may have been paid since: then it is a sale as it was charged,
 * whatever the cart holds now. `ask` is given where the tender at hand would be a second charge. Null when it may be taken.
 */
export async function settleEarlierCharges(
  sale: CheckoutSale,
  { method, ask }: { method: string; ask: Ask },
): Promise<TenderOutcome | null> {
  return (
    (await settleEarlierCard(sale, method === 'card' ? undefined : ask)) ??
    settleEarlierWallet(sale, method === 'mobile_money' ? undefined : ask)
  );
}

async function settleEarlierCard(sale: CheckoutSale, ask?: Ask): Promise<TenderOutcome | null> {
  const attempt = await readCardAttempt(paidFor(sale));
  if (!attempt) return null;
  const { success, status, message } = await verifyPayment(attempt.reference);
  if (success) return paidBefore(await recordPaidCard(sale, attempt), 'card');
  if (isUnresolvedCardVerify(status)) {
    const question = status === 'network_error' ? CARD_UNKNOWN : cardStillOpen(attempt, sale.currency);
    return !ask || (await ask(question)) ? null : STOPPED;
  }
  await forgetAttempt('card', paidFor(sale));
  return status === 'double_payment_flagged' ? refused(message ?? 'Payment verification failed') : null;
}

async function settleEarlierWallet(sale: CheckoutSale, ask?: Ask): Promise<TenderOutcome | null> {
  const attempt = await readMomoAttempt(paidFor(sale));
  if (!attempt?.wasPrompted) return null;
  if (attempt.paymentRef) {
    const { success, status, message, data } = await verifyPayment(attempt.paymentRef);
    if (success) {
      const charged = attempt.sale ?? sale;
      if (!(await settleAttempt('momo', paidFor(sale))))
        return paidTwice(storeCreditPlan(charged, 'mobile_money'), sale);
      const paid = {
        saleId: textOf(data?.sale_id) ?? null,
        paymentRef: attempt.paymentRef,
        amountCents: storeCreditPlan(charged, 'mobile_money').tenderCents,
        storeFundsStatus: 'in_escrow',
        phone: attempt.phone ?? '',
      };
      return paidBefore(soldByWallet(charged, paid), 'mobile money');
    }
    if (isDefinitiveMomoFailure(status) || isFlaggedMomoCapture(status)) {
      await forgetAttempt('momo', paidFor(sale));
      return isFlaggedMomoCapture(status) ? refused(message ?? 'Payment verification failed') : null;
    }
  }
  return !ask || (await ask(WALLET_OPEN)) ? null : STOPPED;
}

/** The sale that the next wallet prompt is for: a live prompt is gone on with, whatever the cart holds now. */
export async function walletSaleOf(sale: CheckoutSale): Promise<CheckoutSale> {
  const attempt = await readMomoAttempt(paidFor(sale));
  return (attempt?.wasPrompted && attempt.sale) || sale;
}

const paidBefore = (outcome: TenderOutcome, by: string): TenderOutcome =>
  outcome.kind === 'sold' ? { ...outcome, notice: `This sale was already paid by ${by}.` } : outcome;

const paidTwice = ({ tenderCents }: { tenderCents: number }, { currency }: CheckoutSale): TenderOutcome => ({
  kind: 'cart-paid',
  message: `And now ${formatCheckoutMoney(tenderCents, currency)} has come in for it a second time. Give that money back: look for the second sale under Sales and return it.`,
});

export async function takeCard(sale: CheckoutSale, email: string, ask: Ask): Promise<TenderOutcome> {
  const { paidByCredit, tenderCents, creditAppliedCents } = storeCreditPlan(sale, 'card');
  if (paidByCredit) return settleWithStoreCredit(sale, 'card');
  const unresolved = await readCardAttempt(paidFor(sale));
  if (unresolved) return awaitCard(sale, unresolved, ask);

  if (!email.includes('@')) return refused('Please enter a valid email address', 'Invalid Email');
  if (!(await getPaystackConfig())) return refused('Payment configuration not loaded', 'Error');
  const metadata = { customerEmail: sale.customer?.email || email };
  const { success, reference, message, data } = await pay(sale, {
    amount: tenderCents,
    method: 'card',
    email,
    metadata,
  });
  if (!success || !reference) return refused(message || 'Card payment failed');

  const url = data?.authorizationUrl ?? data?.authorization_url;
  const authorizationUrl = typeof url === 'string' ? url : undefined;
  const attempt = { reference, authorizationUrl, email, tenderCents, creditAppliedCents };
  await keepCardAttempt(paidFor(sale), attempt);
  return awaitCard(sale, attempt, ask);
}

async function awaitCard(sale: CheckoutSale, attempt: CardAttempt, ask: Ask): Promise<TenderOutcome> {
  const url = attempt.authorizationUrl;
  if (url && (await links.canOpen(url))) await links.open(url);
  let question = {
    title: 'Complete Payment',
    message: 'Finish the payment in the secure checkout window, then tap Verify Payment.',
  };
  while (await ask({ ...question, ...VERIFY_BUTTONS })) {
    const { success, status, message } = await verifyPayment(attempt.reference);
    if (success) return recordPaidCard(sale, attempt);
    if (!isUnresolvedCardVerify(status)) {
      await forgetAttempt('card', paidFor(sale));
      return refused(message || 'Payment verification failed');
    }
    question = { title: 'Payment not confirmed yet', message: cardVerifyRetryMessage(message) };
  }
  return STOPPED;
}

/** The server has made the sale, unless store credit pays a part: then this device records both parts as one. */
async function recordPaidCard(current: CheckoutSale, attempt: CardAttempt): Promise<TenderOutcome> {
  const { reference, email, tenderCents, creditAppliedCents, sale = current } = attempt;
  const metadata = { customerEmail: sale.customer?.email || email, creditApplied: creditAppliedCents };
  if (creditAppliedCents > 0) {
    const remainder = { recordTenderRemainder: true, payment_ref: reference };
    const payment = { amount: tenderCents, method: 'card', email, metadata: remainder } as const;
    const outcome = await record(sale, payment, { reference, email, metadata }, { otherwise: NOT_SAVED });
    return outcome.kind === 'refused' && (await isCartPaid(sale)) ? paidTwice(attempt, sale) : outcome;
  }
  requestSync();
  if (!(await settleAttempt('card', paidFor(sale)))) return paidTwice(attempt, sale);
  return sold(sale, { id: reference, method: 'card', reference, email, metadata });
}

/** The server has made the sale and taken its stock and any store credit; the sync brings all of it here. */
export function soldByWallet(sale: CheckoutSale, paid: DirectReceivePaid): TenderOutcome {
  requestSync();
  return sold(sale, {
    id: paid.saleId ?? paid.paymentRef,
    method: 'mobile_money',
    reference: paid.paymentRef,
    phone: paid.phone,
    metadata: {
      customerPhone: sale.customer?.phone || paid.phone,
      store_funds_status: 'in_escrow',
      creditApplied: sale.chargeCents - paid.amountCents,
    },
  });
}
