/*
 * Charges a mobile money wallet through the server, in steps that must follow one another.
 * `verifyMomoRegistration` checks the wallet and returns the registration proof that
 * `initiateDirectReceive` has to send; `cancelDirectReceive` works on the reference that the start
 * gave back. Check and start build their common fields with `attemptBody`, so both describe the
 * same attempt in the same way. A failed check throws, while a failed start or cancel comes back
 * as a result.
 */
import { refusedWith } from '@/lib/api/api-error';
import type { CheckoutSale } from '@/lib/checkout/checkout-sale';
import { DOUBLE_PAYMENT_FLAGGED_MESSAGE, isFlaggedAnswer, plainStatus } from '@/lib/payments/verify-outcome';
import type { PaymentResult } from '@/lib/sales/tenders';
import { messageOr } from '@/lib/values/error-message';
import { type Answer, postAnswer, refusalOf, textOf } from './answers';

const PATH = '/payments/direct-receive';

/** What a wallet is asked to pay for: a sale that exists, the lines of a new one, or else the customer's account. */
export interface DirectReceiveSale {
  amountCents: number;
  storeId: string;
  saleId?: string | null;
  customerId?: string | null;
  visitId?: string | null;
  items?: readonly object[];
  /** Of a new sale: the cart that is charged. It never leaves the device. */
  cart?: CheckoutSale;
  /** Further fields of a new sale, under the server's names. */
  details?: Answer;
  taxCents?: number;
  subtotalCents?: number;
  /**
   * Sent only if it exceeds the amount charged, that is for a part payment: 10000 with a charge of
   * 4000 is sent, 4000 with 4000 is not.
   */
  saleTotalCents?: number;
  fulfillmentMode?: string;
  notes?: string | null;
}

interface WalletCheck extends DirectReceiveSale {
  phone: string;
  channel: string;
  idempotencyKey: string;
}

/**
 * Ids that are null or empty become undefined and so drop out of the JSON body.
 */
const attemptBody = (check: WalletCheck): Answer => ({
  phone: check.phone,
  channel: check.channel,
  amount_cents: check.amountCents,
  store_id: check.storeId,
  sale_id: textOf(check.saleId),
  customer_id: textOf(check.customerId),
  idempotency_key: textOf(check.idempotencyKey),
});

export async function verifyMomoRegistration(check: WalletCheck) {
  const answer = await postAnswer(`${PATH}/verify-number`, { ...attemptBody(check), items: check.items ?? [] });
  const name = textOf(answer.name);
  const status = textOf(answer.status);
  const registrationProof = textOf(answer.registration_proof);
  const expiresInMs = Number(answer.expires_in_ms);
  // All four are needed. A missing expiry turns into NaN, which is falsy like 0, so it leads to
  // the error as well.
  if (name && status && registrationProof && expiresInMs) return { name, status, registrationProof, expiresInMs };
  throw new Error('Could not verify this Mobile Money wallet. Retry or choose another tender.');
}

function promptStatus(answer: Answer): PaymentResult['status'] {
  // Asked first, so that a flagged double payment isn't reported as completed when the answer also
  // says `paid`.
  if (isFlaggedAnswer(answer)) return 'double_payment_flagged';
  if (answer.status === 'paid' || answer.store_funds_status === 'in_escrow') return 'completed';
  // A status of `unknown` stays pending, since the charge may still go through. What matches none
  // of these cases counts as failed.
  const isPending = answer.pending === true || ['created', 'pending', 'unknown'].includes(plainStatus(answer.status));
  return isPending ? 'pending' : 'failed';
}

/**
 * Every failed request is a "network_error"; `data.statusCode` tells a refusal from a broken connection, and `data.isPage`
 * that some network answered in the server's place.
 */
export async function initiateDirectReceive(
  prompt: WalletCheck & { registrationProof: string },
): Promise<PaymentResult> {
  const { saleTotalCents = 0, amountCents } = prompt;
  try {
    // `details` is spread first, so the fields named below it win, even where they are undefined.
    // The fields are picked one by one instead of spreading `prompt`, which is what keeps `cart`
    // out of the request.
    const answer = await postAnswer(PATH, {
      ...prompt.details,
      ...attemptBody(prompt),
      visit_id: textOf(prompt.visitId),
      items: prompt.items,
      registration_proof: prompt.registrationProof,
      tax_cents: prompt.taxCents ?? 0,
      subtotal_cents: prompt.subtotalCents,
      sale_total_cents: saleTotalCents > amountCents ? saleTotalCents : undefined,
      fulfillment_mode: prompt.fulfillmentMode,
      notes: textOf(prompt.notes),
    });
    // `success` and `status` are separate: an accepted prompt is a success while still `pending`,
    // so only `completed` tells that the money has come.
    return {
      success: answer.success !== false,
      status: promptStatus(answer),
      reference: textOf(answer.payment_ref),
      transactionId: textOf(answer.sale_id),
      message: textOf(answer.message) ?? textOf(answer.error),
      data: answer,
    };
  } catch (error) {
    const { message, ...data } = refusalOf(error, 'Mobile money charge failed');
    // Without a status code no answer came at all, so that case is never a page. A code that
    // `refusedWith` doesn't confirm makes it one.
    const isPage = data.statusCode !== undefined && !refusedWith(error, data.statusCode);
    return { success: false, status: 'network_error', message, data: { ...data, isPage } };
  }
}

export interface CancelResult {
  status: 'paid' | 'failed' | 'cancelled' | 'error' | 'double_payment_flagged';
  saleId: string | null;
  storeFundsStatus: string | null;
  message?: string;
}

export async function cancelDirectReceive(reference: string, storeId: string): Promise<CancelResult> {
  try {
    const answer = await postAnswer(`${PATH}/${encodeURIComponent(reference)}/cancel`, { store_id: storeId });
    const storeFundsStatus = textOf(answer.store_funds_status) ?? null;
    // A flagged answer returns early and names no sale, so the caller can't take it for an
    // ordinary `paid`.
    if (isFlaggedAnswer(answer)) {
      return {
        status: 'double_payment_flagged',
        saleId: null,
        storeFundsStatus: storeFundsStatus ?? 'not_received',
        message: textOf(answer.message) ?? DOUBLE_PAYMENT_FLAGGED_MESSAGE,
      };
    }
    // `paid` is a possible outcome of a cancel, so an answer alone doesn't mean that the charge is
    // gone. Any status outside the three, such as `pending`, becomes `error`.
    const status = (['paid', 'failed', 'cancelled'] as const).find((known) => known === answer.status) ?? 'error';
    return { status, saleId: textOf(answer.sale_id) ?? null, storeFundsStatus };
  } catch (error) {
    const message = messageOr(error, 'Could not cancel the prompt');
    // Leaves open whether the prompt was cancelled, as the request may have failed before or after
    // reaching the server.
    return { status: 'error', saleId: null, storeFundsStatus: null, message };
  }
}
