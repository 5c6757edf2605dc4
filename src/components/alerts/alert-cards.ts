/*
 * Sorts what needs a person into cards for the dashboard. Items found on the device are gathered
 * by category into groups, issues are turned into cards by reconciliationCards, and both are
 * joined in one order.
 */
import { type ReconciliationIssue, type ReviewCard, reconciliationCards } from '@/lib/reports/reconciliation';

export type AttentionCategory = 'device' | 'sync' | 'setup' | 'orders' | 'stock' | 'inbox';

/** Something on this device that needs a person. */
export interface AttentionReviewItem {
  category: AttentionCategory;
  title: string;
  /**
   * Left out, zero or negative, it still counts as one thing.
   */
  count?: number;
  /** Where it is settled. */
  href: string;
}

/**
 * The order here is the order of the local cards.
 */
const GROUPS = [
  { id: 'phone', label: 'This phone', categories: ['device', 'sync'] },
  { id: 'setup', label: 'Setup', categories: ['setup'] },
  { id: 'orders', label: 'Orders', categories: ['orders'] },
  { id: 'shelf', label: 'Low stock', categories: ['stock'] },
  { id: 'messages', label: 'Messages', categories: ['inbox'] },
] as const;

export interface AlertCard {
  id: (typeof GROUPS)[number]['id'];
  label: string;
  count: number;
  line: string;
  items: AttentionReviewItem[];
}

export function localAlertCards(all: readonly AttentionReviewItem[]): AlertCard[] {
  return GROUPS.flatMap(({ id, label, categories }) => {
    const items = all.filter((item) => categories.some((category) => category === item.category));
    const [first] = items;
    // An empty group gives no card, as flatMap drops the empty list.
    if (!first) return [];
    // Counts of 3, none and 0 add up to 3 + 1 + 1 = 5, giving "5 things need you". A single item
    // shows its own title instead.
    const count = items.reduce((sum, item) => sum + Math.max(1, item.count ?? 1), 0);
    return { id, label, count, items, line: items.length === 1 ? first.title : `${count} things need you` };
  });
}

export type DashboardCard = AlertCard | ReviewCard;

/** What the phone itself needs comes first, then what was found in the outlet's records. */
export function dashboardAlertCards(
  items: readonly AttentionReviewItem[],
  issues: readonly ReconciliationIssue[] | null,
  now = Date.now(),
): DashboardCard[] {
  const local = localAlertCards(items);
  const isPhone = ({ id }: AlertCard) => id === 'phone';
  // Issues that are null, not read yet, simply add no cards.
  return [
    ...local.filter(isPhone),
    ...reconciliationCards(issues ?? [], now),
    ...local.filter((card) => !isPhone(card)),
  ];
}
