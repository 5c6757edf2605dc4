/*
 * Puts counts and amounts into the words, percentages and stars of a rep's home. The wording goes
 * through joined, which adds the words of the chosen preset, while goal figures rest on the share
 * between 0 and 1 that clampProgress gives. overallProgress averages such shares, and
 * starsFromProgress and paceLabel grade a progress number on the same scale.
 */
import { textSearch } from '@/lib/values/fold';
import type { FieldDatePreset, FieldTopAccount } from './home-model';

// The lines and figures of the rep's home.

const PRESET_WORDS: Readonly<Record<FieldDatePreset, string>> = {
  all: '',
  today: 'today',
  thisWeek: 'this week',
  thisMonth: 'this month',
  lastMonth: 'last month',
};

/**
 * The preset "all" has an empty word, which must drop out or a double space would remain in "No
 * customer sales yet."
 */
const joined = (...words: (string | number)[]) => words.filter((word) => word !== '').join(' ');

/** "3 orders this week" */
export function orderCountNote(count: number | null | undefined, preset: FieldDatePreset = 'thisWeek'): string | null {
  const orders = Math.round(count ?? 0);
  // Tested after rounding, so 0.4 gives no note and 0.6 counts as 1 order.
  if (!Number.isFinite(orders) || orders <= 0) return null;
  return joined(orders, orders === 1 ? 'order' : 'orders', PRESET_WORDS[preset]);
}

export const topAccountsSectionEyebrow = (preset: FieldDatePreset): string =>
  joined('Top accounts', PRESET_WORDS[preset]);
export const outstandingSectionEyebrow = (preset: FieldDatePreset): string => joined('Due', PRESET_WORDS[preset]);

export const outstandingEmptyLine = (preset: FieldDatePreset): string =>
  `${joined('No balances due for your customers', PRESET_WORDS[preset])}.`;

export const topAccountsEmptyLine = (preset: FieldDatePreset): string =>
  `${joined('No customer sales', PRESET_WORDS[preset], 'yet')}.`;

export function filterFieldHomeTopAccounts(accounts: readonly FieldTopAccount[], search: string): FieldTopAccount[] {
  const isFound = textSearch(search);
  return accounts.filter(({ name, placeHint, note }) => isFound([name, placeHint, note].filter(Boolean).join(' ')));
}

/** With one decimal; null when there is nothing to compare with. */
export function salesChangePercent(current: number, prior: number | null | undefined): number | null {
  if (prior == null || !Number.isFinite(prior) || prior <= 0) return null;
  // Going from 1000 to 1125 gives 12.5. A negative or NaN current counts as 0 and gives -100.
  return Math.round(((Math.max(0, current || 0) - prior) / prior) * 1000) / 10;
}

interface Progress {
  actual: number;
  goal: number;
}

export const clampProgress = (actual: number, goal: number): number =>
  Number.isFinite(actual) && Number.isFinite(goal) && goal > 0 ? Math.min(1, Math.max(0, actual / goal)) : 0;

export const remainingToGoal = (actual: number, goal: number): number =>
  Number.isFinite(actual) && Number.isFinite(goal) ? Math.max(0, goal - actual) : 0;

/** Any progress earns one. */
export const starsFromProgress = (progress: number, maxStars = 5): number =>
  Number.isFinite(progress) && progress > 0 ? Math.min(maxStars, Math.max(1, Math.round(progress * maxStars))) : 0;

/**
 * Each share is capped before averaging, so one goal passed cannot make up for another: 150 of 100
 * and 0 of 10 give 0.5.
 */
export const overallProgress = (items: readonly Progress[]): number =>
  items.length === 0 ? 0 : items.reduce((sum, item) => sum + clampProgress(item.actual, item.goal), 0) / items.length;

export function paceLabel(progress: number): string {
  if (progress >= 1) return 'Target hit';
  if (progress >= 0.7) return 'On pace';
  return progress >= 0.4 ? 'Behind' : 'Needs a push';
}
