import type { CrmStatItem } from '@/components/crm/stat-items';
import { crmMoneyDisplay } from '@/components/crm/stat-items';
import type { PayoutSummary } from '@/lib/payouts/batch-words';
import { type PayoutCards, type PayoutLedgerFilter, payoutAvailableCaptionParts, type Sum } from '@/lib/payouts/ledger';
import type { PayoutMoneyTotals, PayoutSourceErrors } from '@/lib/payouts/open-money';
import { PAYOUT_PAID_OUT_LABEL, PAYOUT_PROCESSING_LABEL } from '@/lib/payouts/payout-rows';
import type { StatusTotal } from '@/lib/payouts/status-groups';

const moneyStat = (cents: number, currency: string) => {
  const { value, fullValue } = crmMoneyDisplay(cents, currency);
  return { value, fullValue, muted: cents === 0, isLarge: true };
};

const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`;

interface OverviewStats {
  cards: PayoutCards;
  currency: string;
  filter: PayoutLedgerFilter;
  toggleFilter(filter: PayoutLedgerFilter): void;
  summary: PayoutSummary | null;
}

const addUp = (...sums: readonly Sum[]): Sum => ({
  cents: sums.reduce((total, { cents }) => total + cents, 0),
  count: sums.reduce((total, { count }) => total + count, 0),
});

/** What can be sent now, and what is on its way. The server's own sums count where they are known. */
export function payoutOverviewStats({ cards, currency, filter, toggleFilter, summary }: OverviewStats): CrmStatItem[] {
  const toggle = (wanted: PayoutLedgerFilter) => () => toggleFilter(filter === wanted ? 'all' : wanted);
  const available = summary?.available ?? addUp(cards.held, cards.retryableFailed);
  const sending = summary?.sending ?? cards.inProgress;
  const failedCents = summary ? (summary.failed.count > 0 ? summary.failed.cents : 0) : cards.retryableFailed.cents;
  const text = (cents: number) => crmMoneyDisplay(cents, currency).fullValue;
  const parts = payoutAvailableCaptionParts({
    readyCents: available.cents - failedCents,
    failedCents,
    readyText: text(available.cents - failedCents),
    failedText: text(failedCents),
  });
  const what = 'Money you can send now';
  return [
    {
      ...moneyStat(available.cents, currency),
      key: 'available',
      label: 'Available',
      emphasize: true,
      flex: 1.15,
      selected: filter === 'available',
      onPress: toggle('available'),
      accessibilityLabel: `${parts ? `${what}, including failed payouts you can retry` : what}, ${counted(available.count, 'item')},`,
      ...(parts && {
        caption: {
          leading: parts.leading,
          actionLabel: parts.failedLabel,
          actionSelected: filter === 'retry_failed',
          onAction: toggle('retry_failed'),
          actionAccessibilityLabel: `Show failed payouts you can send again, ${parts.failedLabel}`,
        },
      }),
    },
    {
      ...moneyStat(sending.cents, currency),
      key: 'in_progress',
      label: 'Sending',
      selected: filter === 'in_progress',
      onPress: toggle('in_progress'),
      accessibilityLabel: `Money submitted and not yet confirmed, now, ${counted(sending.count, 'item')},`,
    },
  ];
}

const ATTENTION = ['Failed', 'Reversed', 'Held back', PAYOUT_PROCESSING_LABEL, 'Queued', 'Status unknown'];

/** How much happened in a period, and the money of each kind of event. */
export const activityStats = (groups: readonly StatusTotal[], currency: string, count: number): CrmStatItem[] => [
  { key: 'activity_total', label: 'Activity', value: String(count), muted: count === 0, isLarge: true },
  ...groups.map(({ label, cents }) => ({
    ...moneyStat(cents, currency),
    key: label,
    label: label === 'Paid' ? PAYOUT_PAID_OUT_LABEL : label,
    emphasize: ATTENTION.includes(label),
    success: label === 'Paid' || label === PAYOUT_PAID_OUT_LABEL,
  })),
];

const NOT_KNOWN = { value: '—', fullValue: 'not known', muted: true, isLarge: true };

export function missingMoneyText({ activity, goods, collect }: PayoutSourceErrors): string | null {
  const names = [activity && 'the payouts sent', goods && 'the held sales', collect && 'the collections'];
  const list = names.filter(Boolean).join(' and ');
  return list ? `Couldn’t read ${list}. Pull down to try again.` : null;
}

/** What was paid out in a period, and what is open now. */
export const payoutMoneyStats = (given: {
  totals: PayoutMoneyTotals;
  isSentPartial: boolean;
  /** What couldn't be read: its figure isn't known. */
  missing: PayoutSourceErrors;
  currency: string;
  onOpen(key: 'held'): void;
}): CrmStatItem[] => {
  const { totals, isSentPartial, missing, currency, onOpen } = given;
  const isOpenKnown = !missing.goods && !missing.collect;
  const known = (isKnown: boolean, cents: number) => (isKnown ? moneyStat(cents, currency) : NOT_KNOWN);
  return [
    {
      ...known(!missing.activity, totals.sentCents),
      key: 'sent',
      label: isSentPartial ? 'Paid out, at least' : PAYOUT_PAID_OUT_LABEL,
    },
    {
      ...known(isOpenKnown, totals.heldCents),
      key: 'held',
      label: 'Held',
      emphasize: true,
      onPress: () => onOpen('held'),
      accessibilityLabel: 'Money held for you',
    },
    { ...known(isOpenKnown, totals.inProgressCents), key: 'progress', label: PAYOUT_PROCESSING_LABEL },
  ];
};
