import { wordOf } from '@/lib/values/words';
import { isEscrowNeedsAttention } from './payout-rows';

// What the server holds for an outlet at this moment.

export interface OpenEscrowRow {
  id?: string;
  escrowStatus?: string | null;
  payoutStatus?: string | null;
  escrowHoldReason?: string | null;
  amountCents: number;
}

export type PayoutBucket = 'held' | 'progress' | 'review';

/** In cents. What was sent follows a period; the others say what is open now. */
export interface PayoutMoneyTotals {
  sentCents: number;
  heldCents: number;
  inProgressCents: number;
  reviewCents: number;
}

export interface PayoutSourceErrors {
  activity: boolean;
  goods: boolean;
  collect: boolean;
}

export const NO_PAYOUT_SOURCE_ERRORS: PayoutSourceErrors = { activity: false, goods: false, collect: false };

export const OPEN_ESCROW_STATUSES = ['held_in_escrow', 'release_queued', 'held_manual', 'disputed', 'release_failed'];
const ON_ITS_WAY = ['queued', 'processing', 'submitting', 'unknown'];
export const OPEN_PAYOUT_STATUSES = ['held', 'failed', 'on_hold', ...ON_ITS_WAY];

/** Null for money that has left the escrow. */
export function payoutOpenBucket(row: Omit<OpenEscrowRow, 'amountCents'>): PayoutBucket | null {
  const [escrow, payout] = [wordOf(row.escrowStatus), wordOf(row.payoutStatus)];
  if (!OPEN_ESCROW_STATUSES.includes(escrow) && !OPEN_PAYOUT_STATUSES.includes(payout)) return null;
  if (isEscrowNeedsAttention({ ...row, id: row.id ?? '' })) return 'review';
  return escrow === 'release_queued' || ON_ITS_WAY.includes(payout) ? 'progress' : 'held';
}

const TOTALS = { held: 'heldCents', progress: 'inProgressCents', review: 'reviewCents' } as const;

/** A payment that both the sales and the collections list counts once. */
export function summarizePayoutMoney({
  paidTransferCents,
  openRows,
}: {
  paidTransferCents: readonly number[];
  openRows: readonly OpenEscrowRow[];
}): PayoutMoneyTotals {
  const totals = { sentCents: 0, heldCents: 0, inProgressCents: 0, reviewCents: 0 };
  for (const cents of paidTransferCents) totals.sentCents += cents;
  const seen = new Set<string>();
  for (const row of openRows) {
    if (row.id && seen.has(row.id)) continue;
    if (row.id) seen.add(row.id);
    const bucket = payoutOpenBucket(row);
    if (bucket) totals[TOTALS[bucket]] += row.amountCents;
  }
  return totals;
}
