import { withinServerWait } from '@/lib/async/server-or-device';
import { isSameOrder } from '@/lib/checkout/charged-cart';
import { formatCheckoutMoney } from '@/lib/checkout/checkout-money';
import { type CheckoutSale, storeCreditPlan } from '@/lib/checkout/checkout-sale';
import { cardVerifyRetryMessage, isUnresolvedCardVerify } from '@/lib/payments/verify-outcome';
import { methodName } from '@/lib/sales/tenders';
import { links } from '@/platform/links';
import { requestSync } from '@/services/local-write';
import { getPaystackConfig } from '@/services/sales/online-payments';
import {
  forgetCharge,
  type KeptCharge,
  keepNewCharge,
  readChargeOf,
  readChargesOf,
  settleCharge,
  subjectOf,
} from '@/services/sales/online-payments/kept-attempts';
import {
  type Ask,
  askAbout,
  askedOf,
  callOff,
  describeCharge,
  giveBackText,
  goesOnBeside,
  readChargesAbout,
  saleIdOf,
  stillOpenQuestion,
} from '@/services/sales/online-payments/under-way';
import type { DirectReceivePaid } from '@/services/sales/online-payments/wallet-prompt';
import { isCartPaid, paidFor, pay, record, refused, STOPPED, sold, type TenderOutcome } from './attempt';

const NOT_SAVED = 'Payment received, but the sale was not saved. Do not charge again.';
const VERIFY_BUTTONS = { confirmText: 'Verify Payment', cancelText: 'Close' };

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
 * whatever the cart holds now. Null when the tender at hand may be taken.
 */
export async function settleEarlierCharges(
  sale: CheckoutSale,
  { method, ask }: { method: string; ask: Ask },
): Promise<TenderOutcome | null> {
  const about = paidFor(sale);
  for (const charge of await readChargesAbout(about)) {
    if (charge.subject !== subjectOf(about)) {
      if (!(await goesOnBeside(charge, about, ask))) return STOPPED;
      continue;
    }
    const isGoneOnWith = charge.method === method && isFor(charge, sale);
    const outcome = await settleEarlierCharge(sale, charge, isGoneOnWith ? undefined : ask);
    if (outcome) return outcome;
  }
  return null;
}

/** A charge that has no answer yet is gone on with only for what it was sent for: it will be sold as it was then. */
const isFor = ({ method, amountCents, customerId, sale: charged }: KeptCharge, sale: CheckoutSale): boolean =>
  amountCents === storeCreditPlan(sale, method).tenderCents &&
  customerId === paidFor(sale).customerId &&
  (!charged || isSameOrder(charged, sale));

/** `ask` is given where the tender at hand would be a second charge. */
async function settleEarlierCharge(sale: CheckoutSale, charge: KeptCharge, ask?: Ask): Promise<TenderOutcome | null> {
  const answer = await askAbout(charge);
  if (answer.success) return paidBefore(sale, charge, saleIdOf(answer));
  if (!isUnresolvedCardVerify(answer.status)) {
    await forgetCharge(charge);
    const mustBeKnown = answer.status === 'double_payment_flagged' || answer.data?.isForgotten;
    return mustBeKnown ? refused(answer.message ?? 'Payment verification failed') : null;
  }
  if (!ask) return null;
  if (!(await ask(stillOpenQuestion(charge, await describeCharge(charge))))) return STOPPED;
  if (await callOff(charge)) return null;
  // The customer may have been quicker than the cashier.
  const since = await askAbout(charge);
  return since.success ? paidBefore(sale, charge, saleIdOf(since)) : null;
}

async function paidBefore(sale: CheckoutSale, charge: KeptCharge, saleId: string | null): Promise<TenderOutcome> {
  const isCard = charge.method === 'card';
  const outcome = isCard ? await recordPaidCard(sale, charge, saleId) : await recordPaidWallet(sale, charge, saleId);
  if (outcome.kind !== 'sold') return outcome;
  return { ...outcome, notice: `This sale was already paid by ${methodName(charge.method, 'step').toLowerCase()}.` };
}

async function recordPaidWallet(
  current: CheckoutSale,
  charge: KeptCharge,
  saleId: string | null,
): Promise<TenderOutcome> {
  const { sale = current, paymentRef = '', phone = '' } = charge;
  const amountCents = storeCreditPlan(sale, 'mobile_money').tenderCents;
  if (!(await settleCharge(charge))) return paidTwice(amountCents, sale, saleId, askedOf(charge));
  return soldByWallet(sale, { saleId, paymentRef, amountCents, storeFundsStatus: 'in_escrow', phone });
}

/** The sale that the next wallet prompt is for: a live prompt is gone on with, whatever the cart holds now. */
export async function walletSaleOf(sale: CheckoutSale): Promise<CheckoutSale> {
  const charge = await readChargeOf('mobile_money', paidFor(sale));
  return (charge?.wasSent && charge.sale) || sale;
}

const paidTwice = (
  cents: number,
  { currency }: CheckoutSale,
  secondSaleId: string | null,
  asked = '',
): TenderOutcome => ({
  kind: 'cart-paid',
  message: `And now ${formatCheckoutMoney(cents, currency)}${asked} has come in for it a second time. ${giveBackText(secondSaleId)}`,
});

export async function takeCard(sale: CheckoutSale, email: string, ask: Ask): Promise<TenderOutcome> {
  const { paidByCredit, tenderCents, creditAppliedCents } = storeCreditPlan(sale, 'card');
  if (paidByCredit) return settleWithStoreCredit(sale, 'card');
  // Not only the latest: of two pages that stand open, the first may be for what the cart is again.
  const unresolved = (await readChargesOf('card', paidFor(sale))).findLast((charge) => isFor(charge, sale));
  if (unresolved) return awaitCard(sale, unresolved, ask);

  if (!email.includes('@')) return refused('Please enter a valid email address', 'Invalid Email');
  if (!(await withinServerWait(getPaystackConfig()).catch(() => null)))
    return refused('Payment configuration not loaded', 'Error');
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
  const charge = { amountCents: tenderCents, creditAppliedCents, paymentRef: reference, authorizationUrl, email };
  return awaitCard(sale, await keepNewCharge(paidFor(sale), { method: 'card', wasSent: true, ...charge }), ask);
}

async function awaitCard(sale: CheckoutSale, charge: KeptCharge, ask: Ask): Promise<TenderOutcome> {
  const url = charge.authorizationUrl;
  if (url && (await links.canOpen(url))) await links.open(url);
  // A browser opens no window by itself so long after the press: then the person does it from here.
  const page = url ? { title: 'Open card page', url } : undefined;
  let question = {
    title: 'Complete Payment',
    message: 'Finish the payment in the secure checkout window, then tap Verify Payment.',
  };
  while (await ask({ ...question, ...VERIFY_BUTTONS, page })) {
    const { success, status, message, data } = await askAbout(charge);
    if (success) return recordPaidCard(sale, charge, saleIdOf({ data }));
    if (!isUnresolvedCardVerify(status)) {
      await forgetCharge(charge);
      return refused(message || 'Payment verification failed');
    }
    question = { title: 'Payment not confirmed yet', message: cardVerifyRetryMessage(message) };
  }
  return STOPPED;
}

/** The server has made the sale, unless store credit pays a part: then this device records both parts as one. */
async function recordPaidCard(
  current: CheckoutSale,
  charge: KeptCharge,
  saleId: string | null,
): Promise<TenderOutcome> {
  const { paymentRef: reference = '', email = '', amountCents, creditAppliedCents = 0, sale = current } = charge;
  const metadata = { customerEmail: sale.customer?.email || email, creditApplied: creditAppliedCents };
  if (creditAppliedCents > 0) {
    const remainder = { recordTenderRemainder: true, payment_ref: reference };
    const payment = { amount: amountCents, method: 'card', email, metadata: remainder } as const;
    const outcome = await record(sale, payment, { reference, email, metadata }, { otherwise: NOT_SAVED });
    const isTwice = outcome.kind === 'refused' && (await isCartPaid(sale));
    if (outcome.kind === 'sold' || isTwice) await forgetCharge(charge);
    return isTwice ? paidTwice(amountCents, sale, saleId) : outcome;
  }
  requestSync();
  if (!(await settleCharge(charge))) return paidTwice(amountCents, sale, saleId);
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
