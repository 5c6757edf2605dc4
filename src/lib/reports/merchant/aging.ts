import { formatCollectionAge } from '@/lib/receivables/follow-up/collections-due';

/** One debit of a customer's account. */
export interface AgingDebt {
  cents: number;
  at: string | null;
}

export interface CustomerAge {
  /** Of the oldest debt that still stands. */
  ageDays: number | null;
  ageLabel: string;
  bucket: string;
  /** What no debit explains. */
  unagedCents: number;
}

const BUCKETS = [
  [30, '0 to 30 days'],
  [60, '31 to 60 days'],
  [90, '61 to 90 days'],
] as const;

/** Payments settle the oldest debts first, so what is owed now are the newest. */
export function ageOfDue(dueCents: number, debts: readonly AgingDebt[], now: Date): CustomerAge {
  let open = Math.max(0, dueCents);
  let oldest: string | null = null;
  for (const { cents, at } of debts.toSorted((a, b) => String(b.at).localeCompare(String(a.at)))) {
    if (open <= 0) break;
    open -= Math.max(0, cents);
    if (cents > 0) oldest = at;
  }
  const { ageDays, ageLabel } = formatCollectionAge(oldest, now);
  const bucket = ageDays === null ? 'Unaged' : (BUCKETS.find(([days]) => ageDays <= days)?.[1] ?? 'Over 90 days');
  return { ageDays, ageLabel, bucket, unagedCents: Math.max(0, open) };
}
