import { businessDatesForPreset, type Period } from '@/lib/reports/business-range';
import { moneyInSteps } from '@/lib/reports/money-in/build';
import type { MoneyInResult, MoneyInScope } from '@/lib/reports/money-in/types';
import { readMoneyBooks } from '@/services/sales/money-books';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { listAllBusinessDates, type Pace } from '../pace';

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

export async function loadMoneyIn(query: MoneyInQuery, pace?: Pace): Promise<MoneyInResult> {
  const { storeId, scope, actorId } = query;
  const timezone = await loadStoreTimezone(storeId);
  const allDates = query.preset === 'all';
  const businessDates = businessDatesForPreset({ ...query, timezone });
  const books = await readMoneyBooks(
    storeId,
    allDates ? await listAllBusinessDates(storeId, timezone) : businessDates,
    { pace },
  );
  const steps = moneyInSteps({ ...books, timezone, businessDates, allDates, scope, actorId });
  for (;;) {
    await pace?.();
    const step = steps.next();
    if (step.done) return step.value;
  }
}
