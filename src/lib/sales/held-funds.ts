import { payoutOpenBucket } from '@/lib/payouts/open-money';
import { filledText } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { signedCents } from './cents';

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

/** Of the money for a sale. One that doesn't say more is held whole. */
export const heldOf = (
  moneyCents: number,
  { escrowHeldCents, storeFundsStatus }: { escrowHeldCents?: number; storeFundsStatus?: string | null },
): number => Math.min(moneyCents, escrowHeldCents ?? (HELD_FUNDS.includes(wordOf(storeFundsStatus)) ? moneyCents : 0));
