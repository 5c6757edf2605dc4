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

/** For a count the sales go by the clock of their till, as the counts do. */
export async function loadMoneyIn(query: MoneyInQuery, pace?: Pace, isForCount = false): Promise<MoneyIn> {
  const { storeId, scope, actorId } = query;
  const { timezone, dates, olderSales } = await readPeriodDays(storeId, query);
  const allDates = query.preset === 'all';
  const businessDates = allDates ? [] : dates;
  const books = await readMoneyBooks(storeId, dates, { pace });
  const sales = isForCount
    ? books.sales.map((sale) => ({ ...sale, placedAt: sale.writtenAt ?? sale.placedAt }))
    : books.sales;
  const steps = moneyInSteps({ ...books, sales, timezone, businessDates, allDates, scope, actorId });
  for (;;) {
    await pace?.();
    const step = steps.next();
    if (step.done) return { ...step.value, olderSales };
  }
}
