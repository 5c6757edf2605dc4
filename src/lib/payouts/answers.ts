/*
 * Maps raw payout answers onto the summary, preview and batch that screens use. Fields are read
 * one by one, so what isn't named here is dropped, except inside items, which keep their other
 * keys. Amounts and counts fall back to 0.
 */
import { isRecord } from '@/lib/values/guards';
import { numberOr, readRecord } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';
import type { PayoutBatch, PayoutBatchPreview, PayoutItem, PayoutSummary } from './batch-words';

// The server's records of payouts, as the screens read them.

type Wire = Record<string, unknown>;

const sumOf = (value: unknown) => {
  const sum = readRecord(value);
  return { cents: numberOr(sum?.cents, 0), count: numberOr(sum?.count, 0) };
};

/** With everything else that the server said of them: they go back to it as they came. */
const itemsOf = (value: unknown): PayoutItem[] =>
  (Array.isArray(value) ? value : []).filter(isRecord).flatMap((item) => {
    // An item of another type or without an id is dropped silently, so the list can be shorter
    // than item_count. The checked type and id come after the spread and win: an id of 7 becomes
    // '7'.
    const { type, id } = item;
    return (type === 'goods' || type === 'collect') && id ? [{ ...item, type, id: String(id) }] : [];
  });

export function payoutSummaryFrom(answer: Wire): PayoutSummary {
  // Only a literal true opens the gate; a missing gate or ok: 'true' leaves it shut.
  const gate = readRecord(answer.gate);
  return {
    available: sumOf(answer.available),
    sending: sumOf(answer.sending),
    failed: sumOf(answer.failed),
    gate: { ok: gate?.ok === true, code: trimmedText(gate?.code) },
    payout_number: { status: trimmedText(readRecord(answer.payout_number)?.status) ?? '' },
  };
}

/**
 * A missing remaining stays null, which is told apart from a sum of 0 cents.
 */
export const payoutPreviewFrom = (answer: Wire): PayoutBatchPreview => ({
  payout_profile_id: trimmedText(answer.payout_profile_id) ?? '',
  amount_cents: numberOr(answer.amount_cents, 0),
  item_count: numberOr(answer.item_count, 0),
  destination: trimmedText(answer.destination),
  mobile_network: trimmedText(answer.mobile_network),
  masked_account_number: trimmedText(answer.masked_account_number),
  payout_number: trimmedText(answer.payout_number),
  remaining: answer.remaining ? sumOf(answer.remaining) : null,
  selected_all: answer.selected_all === true,
  items: itemsOf(answer.items),
});

export const payoutBatchFrom = (answer: Wire): PayoutBatch => ({
  status: trimmedText(answer.status) ?? '',
  amount_cents: numberOr(answer.amount_cents, 0),
  error_code: trimmedText(answer.error_code),
});
