/*
 * Asks the server about payments held for an outlet and has them paid out, singly or in batches. A
 * batch goes from a preview, through a key made for it, to the submission, and a later call
 * reconciles the batches. Answers are loosely typed records that are narrowed here into an Outcome
 * plus one payload. The listing, the summary and the batch calls turn a thrown error into an
 * Outcome without success, whereas the single payouts and the payout profile let it reach the
 * caller.
 */
import { newId } from '@/lib/ids';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { type Answer, getAnswer, postAnswer, refusalOf, textOf } from './answers';

/** Money that a customer paid through the server, held there until it is paid out to the outlet. */
export interface EscrowedCollection {
  payment_ref: string;
  amount_cents: number;
  customer_id: string | null;
  customer_name: string | null;
  customer_phone: string | null;
  visit_id: string | null;
  escrow_status: string;
  payout_status: string;
  store_funds_status: string;
  created_at?: string;
  updated_at?: string;
}

interface Outcome {
  success: boolean;
  message?: string;
  code?: string | null;
}

const BATCHES = '/payments/escrow/payout-batches';

/**
 * An answer counts as a success unless it says false outright, so one without the field passes.
 */
const outcomeOf = (answer: Answer): Outcome => ({ success: answer.success !== false, message: textOf(answer.error) });
const recordOf = (value: unknown) => (isRecord(value) ? value : undefined);
/**
 * Empty values, such as null, '' and 0, become undefined, so that the ?? defaults in toCollection
 * take effect. The number 12 becomes '12'.
 */
const asText = (value: unknown) => (value ? String(value) : undefined);
/**
 * A Date goes out as an instant in UTC, while a string such as '2026-03-03' is sent as it stands.
 */
const asDateText = (date: Date | string) => (date instanceof Date ? date.toISOString() : date);

function refused(error: unknown, otherwise: string): Outcome {
  const { message, code } = refusalOf(error, otherwise);
  return { success: false, message, code };
}

/**
 * Makes a full row out of a partial one. An amount that isn't a number, such as 'abc', counts as
 * 0, and a row that doesn't name its states reads as money still held.
 */
function toCollection(row: Answer): EscrowedCollection {
  return {
    payment_ref: asText(row.payment_ref) ?? '',
    amount_cents: Number(row.amount_cents) || 0,
    customer_id: asText(row.customer_id) ?? null,
    customer_name: asText(row.customer_name) ?? null,
    customer_phone: asText(row.customer_phone) ?? null,
    visit_id: asText(row.visit_id) ?? null,
    escrow_status: asText(row.escrow_status) ?? 'held_in_escrow',
    payout_status: asText(row.payout_status) ?? 'held',
    store_funds_status: asText(row.store_funds_status) ?? 'in_escrow',
    created_at: asText(row.created_at),
    updated_at: asText(row.updated_at),
  };
}

/**
 * A failure gives an empty list too, so look at success before taking it to mean that nothing is
 * held.
 */
export async function listCollectEscrow(
  storeId: string,
  { startDate, endDate }: { startDate?: Date | string; endDate?: Date | string } = {},
): Promise<Outcome & { payments: EscrowedCollection[] }> {
  const query = new URLSearchParams({ store_id: storeId });
  if (startDate) query.set('start_date', asDateText(startDate));
  if (endDate) query.set('end_date', asDateText(endDate));
  try {
    const answer = await getAnswer(`/payments/collect-escrow?${query}`);
    // Entries that aren't records are dropped, so one malformed row doesn't lose the others.
    const payments = Array.isArray(answer.payments) ? answer.payments.filter(isRecord).map(toCollection) : [];
    return { ...outcomeOf(answer), payments };
  } catch (error) {
    return { success: false, payments: [], message: messageOr(error, 'Failed to load collect escrow') };
  }
}

export async function previewPayoutPosEscrowBatch(selection: {
  storeId: string;
  selectAll?: boolean;
  items?: readonly unknown[];
}): Promise<Outcome & { preview?: Answer }> {
  // selectAll wins: items given beside it are not sent.
  const chosen = selection.selectAll ? { select: 'all_eligible' } : { items: selection.items };
  try {
    const answer = await postAnswer(`${BATCHES}/preview`, { store_id: selection.storeId, ...chosen });
    // The null code clears nothing but says that there was no refusal; a refusal carries the code
    // that refusalOf found.
    return { ...outcomeOf(answer), preview: recordOf(answer.preview), code: null };
  } catch (error) {
    return refused(error, 'Could not review payout selection');
  }
}

export async function getPayoutSummary(storeId: string): Promise<Outcome & { summary?: Answer }> {
  try {
    const answer = await getAnswer(`/payments/escrow/payout-summary?store_id=${encodeURIComponent(storeId)}`);
    return { ...outcomeOf(answer), summary: recordOf(answer.summary) };
  } catch (error) {
    return refused(error, 'Could not load payout summary');
  }
}

/** One key for each accepted preview: sent again with it, a batch is paid once. */
export const createPayoutBatchIdempotencyKey = newId;

/**
 * The key comes from the caller, who has to hold on to it between tries: with a new key, the same
 * items would go out as a different request. The expected profile and amount travel with the
 * items.
 */
export async function payoutPosEscrowBatch(batch: {
  storeId: string;
  idempotencyKey: string;
  expectedProfileId: string;
  expectedAmountCents: number;
  items: readonly unknown[];
}): Promise<Outcome & { batch?: Answer }> {
  try {
    const answer = await postAnswer(BATCHES, {
      store_id: batch.storeId,
      idempotency_key: batch.idempotencyKey,
      expected_payout_profile_id: batch.expectedProfileId,
      expected_amount_cents: batch.expectedAmountCents,
      items: batch.items,
    });
    return { ...outcomeOf(answer), batch: recordOf(answer.batch), code: null };
  } catch (error) {
    return refused(error, 'Could not submit payout batch');
  }
}

export async function reconcileEscrowPayoutBatches(storeId: string, minAgeSeconds?: number): Promise<Outcome> {
  try {
    // An age of 0 is treated like a missing one, and neither is sent as a number.
    await postAnswer(`${BATCHES}/reconcile`, { store_id: storeId, min_age_seconds: minAgeSeconds || undefined });
    return { success: true };
  } catch (error) {
    return refused(error, 'Could not refresh payout status');
  }
}

/**
 * Shared by both single payouts, which differ only in their path. It catches nothing, so callers
 * must handle a rejection as well as an Outcome without success.
 */
async function payOut(path: string, storeId?: string): Promise<Outcome & { escrowStatus?: string }> {
  const answer = await postAnswer(path, { store_id: textOf(storeId) });
  return { ...outcomeOf(answer), escrowStatus: textOf(answer.escrow_status) };
}

export const payoutPosEscrow = (saleId: string, storeId?: string) =>
  payOut(`/payments/sales/${encodeURIComponent(saleId)}/payout`, storeId);

/**
 * For a payment known by its reference instead of a sale. Encoding keeps a reference with a slash
 * in it within one segment of the path.
 */
export const payoutPosCollectEscrow = (paymentRef: string, storeId?: string) =>
  payOut(`/payments/refs/${encodeURIComponent(paymentRef)}/payout`, storeId);

/**
 * Null means that the answer held no profile. A failed request rejects instead, so the two can't
 * be confused.
 */
export async function getStorePayoutProfile(storeId: string): Promise<Answer | null> {
  const answer = await getAnswer(`/stores/${encodeURIComponent(storeId)}/payout-profile`);
  return recordOf(answer.payout_profile) ?? null;
}
