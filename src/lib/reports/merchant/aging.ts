import { applyCustomerDueCover, openCentsOf } from '@/lib/receivables/debt-lines';
import { formatCollectionAge } from '@/lib/receivables/follow-up/collections-due';
import { sumCents, wholeCents } from '@/lib/sales/cents';

/** What a sale still owes, or what was put on the customer's account without one. */
export interface AgingDebt {
  cents: number;
  at: string;
}

export interface CustomerAge {
  /** Of the oldest debt that still stands. */
  ageDays: number | null;
  ageLabel: string;
  bucket: string;
  /** What no record explains. */
  unagedCents: number;
}

const BUCKETS = [
  [30, '0 to 30 days'],
  [60, '31 to 60 days'],
  [90, '61 to 90 days'],
] as const;

/**
 * As a till lists a customer's debts: the sales that are open, in the order in which money pays them, and an earlier balance
 * for what they don't explain.
 */
export function ageOfDue(
  dueCents: number,
  { sales, others }: { sales: readonly AgingDebt[]; others: readonly AgingDebt[] },
  now: Date,
): CustomerAge {
  const owing = sales.map(({ cents, at }) => ({ at, pickableCents: cents, awaitingCents: 0 }));
  const open = applyCustomerDueCover(owing, dueCents).filter(({ pickableCents }) => pickableCents > 0);
  const earlierCents = wholeCents(dueCents - openCentsOf(open));
  const earlier = earlierCents > 0 ? others : [];
  const [oldest] = [...open, ...earlier].map(({ at }) => at).sort();
  const { ageDays, ageLabel } = formatCollectionAge(oldest ?? null, now);
  const bucket = ageDays === null ? 'Unaged' : (BUCKETS.find(([days]) => ageDays <= days)?.[1] ?? 'Over 90 days');
  const explainedCents = sumCents(earlier, ({ cents }) => cents);
  return { ageDays, ageLabel, bucket, unagedCents: wholeCents(earlierCents - explainedCents) };
}
