/*
 * Builds timeline titles for escrow money from a tender name and a state phrase, and works out the
 * tender from the sale's method and channel.
 */
import { wordOf } from '@/lib/values/words';

export type EscrowTenderKey = 'card' | 'momo';

export const ESCROW_STATE_HELD_SUFFIX = 'held in escrow';

const TENDER_NAMES = { card: 'Card', momo: 'MoMo' };
const STATE_SUFFIXES = {
  held: ESCROW_STATE_HELD_SUFFIX,
  released: 'released to the store',
  awaiting_buyer: 'held until the buyer confirms',
};

/** Where the method doesn't say, online buyers paid by card and everybody else by mobile money. */
export function escrowTenderKeyForSale(sale: {
  paymentMethod?: string | null;
  saleChannel?: string | null;
}): EscrowTenderKey {
  const [method, channel] = [wordOf(sale.paymentMethod), wordOf(sale.saleChannel)];
  if (method === 'mobile_money' || method === 'momo') return 'momo';
  // The channel counts only after mobile money is ruled out, so a MoMo sale made online stays
  // 'momo', while a sale with no method is 'card' there.
  return method === 'card' || channel.includes('marketplace') || channel === 'online' ? 'card' : 'momo';
}

export const escrowTimelineTitle = (tender: EscrowTenderKey, state: keyof typeof STATE_SUFFIXES): string =>
  `${TENDER_NAMES[tender]} ${STATE_SUFFIXES[state]}`;
