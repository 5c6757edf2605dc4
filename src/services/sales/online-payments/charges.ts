/*
 * Starts card and mobile money charges through the server, asks how they ended, and records cash
 * on a sale. A start gives back a reference and the status `pending`; the caller keeps the
 * reference and passes it to `verifyPayment` for the outcome. Failed requests don't throw here but
 * come back as results with a message.
 */
import { DOUBLE_PAYMENT_FLAGGED_MESSAGE, resolveVerifyOutcome } from '@/lib/payments/verify-outcome';
import type { PaymentRequest, PaymentResult } from '@/lib/sales/tenders';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { type Answer, getAnswer, postAnswer, refusalOf, textOf } from './answers';

const failed = (message: string): PaymentResult => ({ success: false, status: 'failed', message });

/**
 * The method fields and `tags` are spread after the request's own metadata, so they win over equal
 * names in it. The server's answer may wrap the payment or be the payment itself; callers get the
 * inner record either way.
 */
async function initiate(request: PaymentRequest, method: string, more: Answer, tags: Answer = {}): Promise<Answer> {
  const answer = await postAnswer('/payments/initiate', {
    method,
    amount_cents: request.amount,
    currency: request.currency,
    email: request.email,
    ...more,
    metadata: { ...request.metadata, payment_method: method, requested_method: method, ...tags },
  });
  return isRecord(answer.payment) ? answer.payment : answer;
}

/** Only starts the charge: the customer pays on the provider's page, and `verifyPayment` tells how that went. */
export async function processCardPayment(request: PaymentRequest): Promise<PaymentResult> {
  if (!request.email) return failed('Email is required for card payments');
  try {
    const payment = await initiate(request, 'card', {});
    const reference = textOf(payment.reference);
    const data = { authorizationUrl: payment.authorization_url, accessCode: payment.access_code, reference };
    // Here `success` means only that there is a reference to ask about later, not that money was
    // taken.
    return { success: reference !== undefined, status: 'pending', reference, data };
  } catch (error) {
    console.warn('Card payment error:', error);
    return failed(messageOr(error, 'Card payment failed'));
  }
}

export async function processMobileMoneyPayment(request: PaymentRequest): Promise<PaymentResult> {
  const provider = request.mobileMoneyConfig?.provider;
  if (!request.phone) return failed('Phone number is required for mobile money payments');
  if (!provider) return failed('Mobile money provider is required');
  try {
    // The phone number goes into the body itself, the provider into the metadata as
    // `mobile_provider`.
    const payment = await initiate(request, 'mobile_money', { phone: request.phone }, { mobile_provider: provider });
    const reference = textOf(payment.reference);
    const message = 'Please approve the payment on your mobile device';
    return { success: reference !== undefined, status: 'pending', reference, message, data: payment };
  } catch (error) {
    console.warn('Mobile money payment error:', error);
    return failed(messageOr(error, 'Mobile money payment failed'));
  }
}

/**
 * Only `paid` is a success. The messages are defaults, which a text from the server replaces.
 */
const VERDICTS = {
  paid: { success: true, status: 'completed', message: undefined },
  pending: { success: false, status: 'pending', message: 'Waiting for the customer to approve' },
  failed: { success: false, status: 'failed', message: 'Payment verification failed' },
  double_payment_flagged: { success: false, status: 'double_payment_flagged', message: DOUBLE_PAYMENT_FLAGGED_MESSAGE },
} as const;

const FORGOTTEN = 'The server has no record of this payment any more. Ask the customer whether it was taken.';

export async function verifyPayment(reference: string): Promise<PaymentResult> {
  try {
    // Encoded because the reference is one segment of the path: a slash in it would otherwise lead
    // to another address.
    const answer = await getAnswer(`/payments/verify/${encodeURIComponent(reference)}`);
    const verdict = VERDICTS[resolveVerifyOutcome(answer)];
    return { ...verdict, message: textOf(answer.message) ?? verdict.message, reference, data: answer };
  } catch (error) {
    console.warn('Payment verification error:', error);
    const { message, statusCode, code } = refusalOf(error, 'Payment verification failed');
    // A server that came back from a copy would be asked about it for good.
    if (statusCode === 404 && code === 'not_found') return { ...failed(FORGOTTEN), data: { isForgotten: true } };
    // Says nothing about the charge itself: it may still have gone through, so the same reference
    // can be asked about again. A 404 without the code `not_found` ends here too.
    return { success: false, status: 'network_error', message };
  }
}

export async function settleSaleWithCash(
  saleId: string,
  storeId: string,
  notes?: string | null,
  paymentRef?: string | null,
  cartSessionId?: string | null,
  /** The field visit on which it was taken. */
  visitId?: string | null,
): Promise<{ success: boolean; message?: string }> {
  try {
    // Empty strings and nulls become undefined through `textOf`, so these optional fields are left
    // out of the JSON body.
    const answer = await postAnswer(`/payments/sales/${encodeURIComponent(saleId)}/settle-cash`, {
      store_id: storeId,
      notes: textOf(notes),
      payment_ref: textOf(paymentRef),
      cart_session_id: textOf(cartSessionId),
      visit_id: textOf(visitId),
    });
    // Only an explicit `false` counts as a refusal; an answer that lacks the field is taken as
    // done.
    return { success: answer.success !== false, message: textOf(answer.error) };
  } catch (error) {
    return { success: false, message: refusalOf(error, 'Could not record cash on this sale').message };
  }
}
