import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE } from './cheque-details';

// A share says which debt a part of a payment paid. It never moves the balance: the payment's ledger row did that.

export type ShareStatus = 'applied' | 'pending' | 'reversed';

/** The same on every device, so that one payment pays one sale once. */
export const shareIdFor = (paymentId: string, saleId: string): string =>
  stableUuidFromSeed(`vesk:payment-alloc:${paymentId}:${saleId}`);

export const withAppendedNote = (notes: string | null, note: string | null | undefined): string | null =>
  [notes, note].filter(Boolean).join('\n') || null;

export const nextShareVersion = (version: number | null): number => Math.max(1, version ?? 1) + 1;

export const CHEQUE_RESPLIT_NOTE =
  'Re-split when the cheque cleared: this line was set aside while the cheque was waiting. The cleared money now pays the oldest debt first.';

export const reopenedShareNote = (heldCents: number | null): string =>
  `Reopened on cheque clear: replaces the temporary ${heldCents} cent hold with the current oldest-first share.`;

const HOLD_PHRASES =
  /re-split when the cheque cleared|pays no order until it clears|reopened on cheque clear|replaced on sync/i;

/** A share that was only set aside for a cheque can pay again. Any other is history, which nothing rewrites. */
export function canReopenShare(
  share: { status: string | null; server_note: string | null },
  reuseBouncedHolds: boolean,
): boolean {
  const note = share.server_note?.trim() ?? '';
  if (share.status?.toLowerCase() !== 'reversed') return false;
  // The server never took what a refused clearance had paid, so that is no history.
  const isOnlySetAside = HOLD_PHRASES.test(note) || note === CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE;
  return isOnlySetAside || (reuseBouncedHolds && note === '');
}
