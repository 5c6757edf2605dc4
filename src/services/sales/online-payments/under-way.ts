import { withLocalDb } from '@/db';
import { readPaidCarts } from '@/db/marks/paid-carts';
import { withinServerWait } from '@/lib/async/server-or-device';
import { restMark } from '@/lib/cart/paid-lines';
import { isWalkInCustomer } from '@/lib/customers/walk-in';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { formatCurrencyInFull } from '@/lib/money';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { isDefinitiveMomoFailure, isFlaggedMomoCapture } from '@/lib/payments/momo-status';
import { DOUBLE_PAYMENT_FLAGGED_MESSAGE } from '@/lib/payments/verify-outcome';
import { methodName, type PaymentResult } from '@/lib/sales/tenders';
import { requestSync } from '@/services/local-write';
import { showKeptNotice } from '@/services/messages/kept-notice';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { dropPaidCarts } from '@/stores/cart/paid-carts';
import { isMidSale } from '@/stores/till';
import { textOf } from './answers';
import { verifyPayment } from './charges';
import { cancelDirectReceive, initiateDirectReceive } from './direct-receive';
import {
  forgetCharge,
  type KeptCharge,
  keepCharge,
  type PaidFor,
  readCharges,
  settleCharge,
  subjectOf,
} from './kept-attempts';

// What became of the charges that this device has begun. Whoever takes money asks first.

export interface Question {
  title: string;
  message: string;
  confirmText: string;
  cancelText: string;
  /** A page that the person may open from the question. */
  page?: { title: string; url: string };
}

/** Puts a question to the cashier; true when they confirm. */
export type Ask = (question: Question) => Promise<boolean>;

const NO_ANSWER: PaymentResult = { success: false, status: 'network_error' };

/** The server's word on a charge, for which nobody waits longer than a moment. */
export const askAbout = (charge: KeptCharge): Promise<PaymentResult> =>
  withinServerWait(charge.paymentRef ? verifyPayment(charge.paymentRef) : askByKey(charge)).catch(() => NO_ANSWER);

/** The answer to its prompt was lost. Sent again without a checked wallet, the same key finds the charge or nothing. */
async function askByKey(charge: KeptCharge): Promise<PaymentResult> {
  const { storeId, amountCents, phone = '', channel = '', idempotencyKey = '' } = charge;
  const sent = { storeId, amountCents, phone, channel, idempotencyKey, registrationProof: '' };
  const answer = await initiateDirectReceive(sent);
  if (answer.data?.code === 'momo_registration_required') return { success: false, status: 'failed' };
  if (answer.reference) await keepCharge({ ...charge, paymentRef: answer.reference });
  return { ...answer, success: answer.status === 'completed' };
}

/** True when the prompt can't be paid any more. */
export async function callOff({ id, method, storeId }: KeptCharge): Promise<boolean> {
  const charge = (await readCharges()).find((kept) => kept.id === id);
  if (!charge) return true;
  if (method === 'card' || !charge.paymentRef) return false;
  const { status } = await withinServerWait(cancelDirectReceive(charge.paymentRef, storeId)).catch(() => NO_ANSWER);
  const isOver = status === 'cancelled' || status === 'failed';
  if (isOver) await forgetCharge(charge);
  return isOver;
}

/** As a person tells one payment from another. */
export async function describeCharge({ storeId, amountCents, at, method }: KeptCharge) {
  const [outlet, timezone] = await Promise.all([
    withLocalDb((db) =>
      db.getFirstAsync<{ currency_code: string | null }>('SELECT currency_code FROM stores WHERE id = ?', [storeId]),
    ),
    loadStoreTimezone(storeId),
  ]);
  const amount = formatCurrencyInFull(amountCents, outlet?.currency_code);
  return `${amount} by ${methodName(method, 'step').toLowerCase()} (${formatStoreDate(at, timezone)})`;
}

/** Whose wallet: the customer may have left. A card has none. */
export const askedOf = ({ phone }: KeptCharge): string => (phone ? `, asked of ${phone},` : '');

/** For whoever hears of a cart that was paid twice. Not everybody may return a sale. */
export function giveBackText(secondSaleId: string | null | undefined): string {
  const way = secondSaleId
    ? ` by returning sale #${formatShortOrderReference(secondSaleId)}`
    : ': look for the second sale under Sales and return it';
  return `Give this money back${way}. If you can't do that, tell the owner.`;
}

const RELATED_FOR_MS = 24 * 60 * 60_000;

/** Those that pay the same thing, or the cart of which it is the rest, and for a day those of the same customer. */
export async function readChargesAbout(paid: PaidFor): Promise<KeptCharge[]> {
  const charges = (await readCharges()).filter((charge) => charge.wasSent);
  if (charges.length === 0) return [];
  const subject = subjectOf(paid);
  const customer = await withLocalDb((db) =>
    db.getFirstAsync<{ id: string; name: string | null; is_default: number | null }>(
      'SELECT id, name, is_default FROM customers WHERE id = ?',
      [paid.customerId ?? ''],
    ),
  );
  const payer = customer && !isWalkInCustomer(customer) ? customer.id : null;
  const isRelated = ({ customerId, at, wasTold }: KeptCharge) =>
    payer !== null && customerId === payer && !wasTold && Date.now() - Date.parse(at) < RELATED_FOR_MS;
  return charges.filter(
    (charge) => charge.subject === subject || restMark(charge.subject) === subject || isRelated(charge),
  );
}

export const stillOpenQuestion = (charge: KeptCharge, what: string): Question => ({
  title: charge.method === 'card' ? 'The card can still be charged' : 'Mobile money may still be paid',
  message: `${what}${askedOf(charge)} has no answer yet. If the customer pays it as well, they pay twice.`,
  confirmText: 'Charge anyway',
  cancelText: 'Cancel',
});

/**
 * Before money is taken for a sale that exists, or for an account: tells of a charge that was paid meanwhile, or that may
 * still be. False when the person would rather not go on. A wallet's prompt goes on with the earlier one by itself.
 */
export async function mayTakeMoney(
  paid: Omit<PaidFor, 'totalCents'>,
  ask: Ask,
  method: KeptCharge['method'] | 'cash' = 'cash',
): Promise<boolean> {
  const about = { ...paid, totalCents: 0 };
  for (const charge of await readChargesAbout(about)) {
    if (charge.method === method && charge.subject === subjectOf(about)) continue;
    if (!(await goesOnBeside(charge, about, ask))) return false;
  }
  return true;
}

/** A prompt for the same thing is called off first. One for something else, such as the customer's debts, stays. */
export async function goesOnBeside(charge: KeptCharge, about: PaidFor, ask: Ask): Promise<boolean> {
  const answer = await askAbout(charge);
  const news = await endCharge(charge, answer);
  if (news) return ask({ ...news, confirmText: 'Take this payment too', cancelText: 'Cancel' });
  if (isDefinitiveMomoFailure(answer.status)) return true;
  if (!(await ask(stillOpenQuestion(charge, await describeCharge(charge))))) return false;
  if (charge.subject !== subjectOf(about) || (await callOff(charge))) return true;
  // The customer may have been quicker than the cashier.
  const since = await endCharge(charge, await askAbout(charge));
  return !since || ask({ ...since, confirmText: 'Take this payment too', cancelText: 'Cancel' });
}

/** Closes the note of a charge that is over. Gives what a person has to know of it. */
async function endCharge(
  charge: KeptCharge,
  { success, status, message, data }: PaymentResult,
): Promise<{ title: string; message: string } | null> {
  if (isFlaggedMomoCapture(status)) {
    await forgetCharge(charge);
    return {
      title: 'Paid twice',
      message: `${await describeCharge(charge)}: ${message ?? DOUBLE_PAYMENT_FLAGGED_MESSAGE}`,
    };
  }
  if (!success) {
    if (isDefinitiveMomoFailure(status)) await forgetCharge(charge);
    return data?.isForgotten
      ? { title: 'Payment unknown', message: `${await describeCharge(charge)}: ${message}` }
      : null;
  }
  if (charge.creditAppliedCents) return endPartOfSale(charge);
  const isFirst = await settleCharge(charge);
  requestSync();
  const what = await describeCharge(charge);
  const dropped = await dropPaidCarts().catch(() => null);
  if (isFirst)
    return {
      title: 'Payment received',
      message: [`${what} has arrived.`, dropped?.partPaid].filter(Boolean).join(' '),
    };
  return {
    title: 'Paid twice',
    message: `${what}${askedOf(charge)} has arrived, for a cart that had been paid already. ${giveBackText(saleIdOf({ data }))}`,
  };
}

/** Store credit pays the rest, so the till makes the sale: whoever takes money for that cart finds the card paid. */
async function endPartOfSale(charge: KeptCharge): Promise<{ title: string; message: string } | null> {
  const { paymentRef = '', sale, wasTold } = charge;
  const [isSold, isCartPaid] = await withLocalDb(async (db) => [
    await db.getFirstAsync('SELECT 1 FROM transactions WHERE payment_ref = ?', [paymentRef]),
    sale?.cartMark && (await readPaidCarts(db, [sale.cartMark])).size > 0,
  ]);
  if (isSold || isCartPaid) await forgetCharge(charge);
  else if (!wasTold) await keepCharge({ ...charge, wasTold: true });
  if (isSold || wasTold) return null;
  return {
    title: 'Card payment without a sale',
    message: `${await describeCharge(charge)} has arrived. Finish its sale, or give the money back: it stands under Payment issues.`,
  };
}

/** So long a prompt may still have its screen, which asks by itself. */
const HAS_SCREEN_MS = 5 * 60_000;

let isAsking = false;

/** Charges that nobody waits for any more: a late payment is told to whoever is at the till. */
export async function followUpCharges(storeId: string): Promise<void> {
  if (isAsking || isMidSale()) return;
  isAsking = true;
  try {
    const isDue = (charge: KeptCharge) => Date.now() - Date.parse(charge.at) > HAS_SCREEN_MS;
    for (const charge of (await readCharges()).filter(isDue)) {
      if (!charge.wasSent) await forgetCharge(charge);
      else if (charge.storeId === storeId) {
        const news = await endCharge(charge, await askAbout(charge));
        if (news) showKeptNotice(news);
      }
    }
    await dropPaidCarts();
  } finally {
    isAsking = false;
  }
}

export const saleIdOf = ({ data }: Pick<PaymentResult, 'data'>): string | null => textOf(data?.sale_id) ?? null;
