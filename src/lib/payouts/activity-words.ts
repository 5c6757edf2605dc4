/*
 * Puts escrow events into words: whether one failed, its detail in a line, a short preview of
 * that, and the text for an empty list. The detail joins its parts with ' · ' and the preview
 * splits at the same mark, so the two must change together. Amounts are worded by the function
 * that the caller hands in.
 */
import {
  type EscrowActivityEvent,
  type EscrowBatchItem,
  escrowActivityLabel,
  escrowTransferStatusLabel,
  type MoneyText,
} from './history';

// An event of the escrow as people read it.

export const escrowActivityIsFailed = (eventType: string): boolean => escrowActivityLabel(eventType) === 'Failed';

const SAY_NOTHING = ['Hold opened', 'Payment received', 'Transactions'];

const itemText = ({ type, id, amountCents, currency, status }: EscrowBatchItem, money: MoneyText) =>
  `${type === 'goods' ? 'Order' : 'Collect'} ${id} · ${money(amountCents, currency)} · ${escrowTransferStatusLabel(status)}`;

export function escrowActivityDetailText(event: EscrowActivityEvent, money: MoneyText): string {
  const said = event.summary?.trim() ?? '';
  // A summary that only repeats the event's label adds nothing, and is dropped like the fixed
  // ones. Both need an exact match.
  const summary = SAY_NOTHING.includes(said) || said === escrowActivityLabel(event.eventType) ? '' : said;
  // Those already quoted in the summary are left out below. Empty ones go too, since every text
  // includes ''.
  const further = [event.providerError, event.paymentRef, event.saleId].map((text) => text?.trim() ?? '');
  const payments = event.kind === 'batch' && event.itemCount > 0 ? `${event.itemCount} payments` : '';
  return [
    summary,
    ...further.filter((text) => !summary.includes(text)),
    event.items.length ? event.items.map((item) => itemText(item, money)).join('; ') : payments,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** The first sentence, or the first part. */
export function escrowActivityDetailPreview(full: string): { preview: string; hasMore: boolean } {
  const text = full.trim();
  // The mark must stand before a space or the end, so a decimal point doesn't cut: 'Sent 2.50.
  // Retry later.' gives 'Sent 2.50.'.
  const sentence = /^[\s\S]*?[.!?](?=\s|$)/.exec(text)?.[0];
  if (sentence) return { preview: sentence.trim(), hasMore: sentence.length < text.length };
  const [first = '', ...rest] = text.split(' · ');
  return rest.join('').trim() ? { preview: first, hasMore: true } : { preview: text || '—', hasMore: false };
}

/** What an empty list says, and why it is empty. */
export function escrowLoadEmptyCopy(
  state: string,
  copy: { emptyTitle: string; emptyHint: string; errorMessage?: string | null },
): { title: string; hint: string } {
  if (state === 'offline')
    return {
      title: 'You are offline',
      hint: 'This list loads from the server. Connect to the internet to see it.',
    };
  if (state === 'error')
    return {
      title: 'Could not load',
      hint: copy.errorMessage?.trim() || 'Check your connection and open this screen again.',
    };
  return { title: copy.emptyTitle, hint: copy.emptyHint };
}
