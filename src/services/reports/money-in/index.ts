/*
 * Works out the money that came in over a period. It reads the books for the period's days, then
 * drives the generator moneyInSteps to its end, and returns its final value with the notice about
 * older sales.
 */
import type { Period } from '@/lib/reports/business-range';
import { moneyInSteps } from '@/lib/reports/money-in/build';
import type { MoneyInResult, MoneyInScope } from '@/lib/reports/money-in/types';
import { readMoneyBooks } from '@/services/sales/money-books';
import { readPeriodDays } from '../older-sales';
import type { Pace } from '../pace';

export const MONEY_IN_TABLES = [
  'sales',
  'transactions',
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
];

export interface MoneyInQuery extends Period, MoneyInScope {
  storeId: string;
}

export interface MoneyIn extends MoneyInResult {
  olderSales: string | null;
}

export async function loadMoneyIn(query: MoneyInQuery, pace?: Pace): Promise<MoneyIn> {
  const { storeId, scope, actorId } = query;
  const { timezone, dates, olderSales } = await readPeriodDays(storeId, query);
  const allDates = query.preset === 'all';
  // For 'all' the steps get the flag and no days, though the books are still read by the listed
  // dates.
  const businessDates = allDates ? [] : dates;
  const books = await readMoneyBooks(storeId, dates, { pace });
  const steps = moneyInSteps({ ...books, timezone, businessDates, allDates, scope, actorId });
  for (;;) {
    // Between two steps the pace can hold the calculation back, or end it by throwing.
    await pace?.();
    const step = steps.next();
    if (step.done) return { ...step.value, olderSales };
  }
}
