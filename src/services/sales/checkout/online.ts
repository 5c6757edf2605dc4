import { type CheckoutSale, storeCreditPlan } from '@/lib/checkout/checkout-sale';
import { cardVerifyRetryMessage, isUnresolvedCardVerify } from '@/lib/payments/verify-outcome';
import { links } from '@/platform/links';
import { requestSync } from '@/services/local-write';
import { getPaystackConfig, verifyPayment } from '@/services/sales/online-payments';
import {
  type CardAttempt,
  forgetAttempt,
  keepCardAttempt,
  readCardAttempt,
  readMomoAttempt,
} from '@/services/sales/online-payments/kept-attempts';
import type { DirectReceivePaid } from '@/services/sales/online-payments/wallet-prompt';
import { type Ask, paidFor, pay, record, refused, STOPPED, sold, type TenderOutcome } from './attempt';

const NOT_SAVED = 'Payment received, but the sale was not saved. Do not charge again.';
const VERIFY_BUTTONS = { confirmText: 'Verify Payment', cancelText: 'Close' };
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

/** A card that was begun for this sale is asked about before any tender is taken: it may have been paid since. */
export async function settleEarlierCard(sale: CheckoutSale, askIfUnknown?: Ask): Promise<TenderOutcome | null> {
  const attempt = await readCardAttempt(paidFor(sale));
  if (!attempt) return null;
  const { success, status, message } = await verifyPayment(attempt.reference);
  if (success) {
    const outcome = await recordPaidCard(sale, attempt);
    return outcome.kind === 'sold' ? { ...outcome, notice: 'This sale was already paid by card.' } : outcome;
  }
  if (status === 'network_error' && askIfUnknown && !(await askIfUnknown(CARD_UNKNOWN))) return STOPPED;
  if (isUnresolvedCardVerify(status)) return null;
  await forgetAttempt('card', paidFor(sale));
  return status === 'double_payment_flagged' ? refused(message ?? 'Payment verification failed') : null;
}

/** Null when no wallet prompt for this sale is unanswered, or the cashier knows better. */
export async function warnOfLivePrompt(sale: CheckoutSale, ask: Ask): Promise<TenderOutcome | null> {
  if (!(await readMomoAttempt(paidFor(sale)))?.wasPrompted) return null;
  const goesOn = await ask({
    title: 'Mobile money may still be paid',
    message: 'A prompt for this sale has no answer yet. Choose Mobile Money again to check it without a second charge.',
    confirmText: 'Charge anyway',
    cancelText: 'Cancel',
  });
  return goesOn ? null : STOPPED;
}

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
async function recordPaidCard(sale: CheckoutSale, attempt: CardAttempt): Promise<TenderOutcome> {
  const { reference, email, tenderCents, creditAppliedCents } = attempt;
  const metadata = { customerEmail: sale.customer?.email || email, creditApplied: creditAppliedCents };
  if (creditAppliedCents > 0) {
    const remainder = { recordTenderRemainder: true, payment_ref: reference };
    const payment = { amount: tenderCents, method: 'card', email, metadata: remainder } as const;
    return record(sale, payment, { reference, email, metadata }, { otherwise: NOT_SAVED });
  }
  requestSync();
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
