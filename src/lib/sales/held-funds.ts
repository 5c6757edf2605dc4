import { payoutOpenBucket } from '@/lib/payouts/open-money';
import { filledText } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { signedCents, wholeCents } from './cents';

// What a wallet has paid for a sale is held until it is paid out: only then has the outlet received it.

const HELD_FUNDS = ['in_escrow', 'awaiting_buyer_confirmation', 'payout_queued', 'held'];

/** Undefined where the sale doesn't say how much was paid that way. */
export function escrowHeldCentsOf(row: Readonly<Record<string, unknown>>): number | undefined {
  if (row.escrow_cents == null) return undefined;
  const isHeld = payoutOpenBucket({
    escrowStatus: filledText(row.escrow_status),
    payoutStatus: filledText(row.payout_status),
  });
  return isHeld ? signedCents(row.escrow_cents) : 0;
}

interface HeldSale {
  escrowHeldCents?: number;
  storeFundsStatus?: string | null;
}

/**
 * What is still to come for a sale. Where the outlet has a part of its money, all of it counts as received. Goods that come back
 * take nothing off: the shop itself gives the customer their money.
 */
export function heldOf(paidCents: number, { escrowHeldCents, storeFundsStatus }: HeldSale): number {
  const funds = wordOf(storeFundsStatus);
  if (funds === 'received') return 0;
  return escrowHeldCents ?? (HELD_FUNDS.includes(funds) ? paidCents : 0);
}

/** A payment on the account is money in already, also while it is held. */
export const heldBesideAccount = (heldCents: number | undefined, collectedCents: number | undefined): number =>
  wholeCents(wholeCents(heldCents) - wholeCents(collectedCents));
