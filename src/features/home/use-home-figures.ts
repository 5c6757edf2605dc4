/*
 * Works out whose money a person may see and reads Home's figures for it. useMoneyView joins
 * outlet, rights, time zone and period into a query and a key; useMoneyIn and useDashboardStats
 * take that view and hand both to a long reading. Key and query have to come from the same view,
 * because the key stands for what the query asks.
 */
import { usePermission } from '@/components/access/use-permission';
import { useLongReading } from '@/components/data/use-long-reading';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import type { Period } from '@/lib/reports/business-range';
import { DASHBOARD_TABLES, type DashboardStats, loadDashboardStats } from '@/services/reports/dashboard';
import { loadMoneyIn, MONEY_IN_TABLES, type MoneyInQuery } from '@/services/reports/money-in';
import type { countFulfilmentPipeline } from '@/services/sales/records/summaries';
import { useAuthStore } from '@/stores/auth-store';

/** Whose money the signed-in person sees: the outlet's with the right to its sales reports, else their own. */
export function useMoneyView(period: Period) {
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? '');
  const actorId = useAuthStore((state) => state.user?.id);
  const { can, loading } = usePermission(storeId);
  const timezone = useStoreTimezone(storeId);
  const today = useBusinessToday(timezone);
  const wholeShop = can('reports', 'view_sales');
  const hasMoney = wholeShop || can('sales', 'create');
  const query: MoneyInQuery = { storeId, ...period, scope: wholeShop ? 'shop' : 'own', actorId };
  // Today and the time zone are in the key though the query lacks them, so a new business day
  // changes the key even when the period is still 'today'. Without an outlet or a right to money
  // it is null.
  const key = storeId && hasMoney ? JSON.stringify([query, today, timezone]) : null;
  // A right that is already known ends the waiting, even while others load.
  return { key, query, wholeShop, hasMoney, isDeciding: loading && !hasMoney, timezone, today };
}

export type MoneyView = ReturnType<typeof useMoneyView>;

export const useMoneyIn = ({ key, query }: MoneyView) =>
  useLongReading(key, { tables: MONEY_IN_TABLES, calmMs: 80 }, (pace) => loadMoneyIn(query, pace));

export const useDashboardStats = ({ key, query }: MoneyView) =>
  useLongReading<DashboardStats>(key, { tables: DASHBOARD_TABLES, calmMs: 800 }, (pace, first) =>
    loadDashboardStats(query, pace, first),
  );

export type PipelineCounts = Awaited<ReturnType<typeof countFulfilmentPipeline>>;
