import { useDeferredValue, useEffect, useState } from 'react';
import { useLocalData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { useSalesRepJob } from '@/components/debtors/use-sales-rep-job';
import { showWarningToast } from '@/components/overlays/toast';
import { useTillReportGate } from '@/components/report/use-till-report-gate';
import { dateFromCalendarYmd } from '@/lib/dates/calendar-date';
import { createStoreDatePresetRange, createWholePresetRange, toStoreFilterInstants } from '@/lib/dates/date-range';
import { idEndOfReference } from '@/lib/orders/order-texts';
import { filterReportRows, type ReportFilters, searchTextOf } from '@/lib/orders/report/filters';
import { isOrderReportStatusKey } from '@/lib/orders/report/row';
import { customRangeOf } from '@/lib/reports/date-range-id';
import { loadOrderReportRow, type OrderReportQuery, orderReportsService } from '@/services/orders/report';
import { withLinkedPaymentMoney } from '@/services/receivables/linked-money';
import { loadSalesMoney } from '@/services/receivables/sales-money';
import { readOlderSalesNotice } from '@/services/reports/older-sales';
import type { ReportView } from './views';

const REPORT_TABLES = [
  'sales',
  'sale_items',
  'transactions',
  'transaction_items',
  'orders',
  'customers',
  'credit_transactions',
  'payment_allocations',
  'use_credit_allocations',
  'customer_service_covers',
];

const NO_ROWS: never[] = [];

export const defaultFiltersOf = (view: ReportView): ReportFilters => ({
  origin: 'all',
  statuses: view.defaultStatuses,
});

type ViewQuery = OrderReportQuery & { focusSaleId: string; institutionNames: readonly string[] };

/** A preset is turned into days at each read, so that "Today" follows the outlet's calendar. */
async function loadReportSnapshot(
  view: ReportView,
  { institutionNames, ...query }: ViewQuery,
  period: string,
  timezone: string,
) {
  const days = customRangeOf(period);
  const rangeOf = view.deliveriesOnly ? createWholePresetRange : createStoreDatePresetRange;
  const { startDate, endDate } = days
    ? { startDate: dateFromCalendarYmd(days.start), endDate: dateFromCalendarYmd(days.end) }
    : rangeOf(period, timezone);
  const window = toStoreFilterInstants(startDate, endDate, timezone);
  const asked = {
    ...query,
    ...(view.deliveriesOnly ? { deliveryDays: period === 'all' ? null : window } : window),
    unbounded: period === 'all' || view.deliveriesOnly,
    deliveriesOnly: view.deliveriesOnly,
    unpaidOnly: view.unpaidOnly,
  };
  const snapshot = await orderReportsService.getSnapshot(asked);
  // The filter still offers the others, so theirs are read beside them.
  const older =
    snapshot.isCutByRows && institutionNames.length > 0
      ? (await orderReportsService.getSnapshot({ ...asked, institutionNames })).orders
      : [];
  const known = new Set(snapshot.orders.map(({ id }) => id));
  const linked = await withLinkedPaymentMoney([...snapshot.orders, ...older.filter(({ id }) => !known.has(id))]);
  const orders = linked.map((row) => ({ ...row, searchText: searchTextOf(row, timezone) }));
  const focused = await loadFocusSale(query);
  const tickets = focused && !orders.some(({ id }) => id === focused.id) ? [...orders, focused] : orders;
  const money = view.readsAccounts ? await loadSalesMoney(query.storeId, tickets) : null;
  const start = period === 'all' ? null : window.startDate;
  const olderSales = await readOlderSalesNotice(query.storeId, start?.toISOString() ?? null, timezone);
  return { ...snapshot, orders, focused, money, olderSales };
}

/** Read apart from the list: it may be of another day, and mustn't count in the period's totals or its export. */
async function loadFocusSale({ storeId, focusSaleId, cashierId }: Omit<ViewQuery, 'institutionNames'>) {
  const row = focusSaleId && (await loadOrderReportRow(storeId, focusSaleId, { cashierId }));
  return row ? (await withLinkedPaymentMoney([row]))[0] : undefined;
}

type Snapshot = Awaited<ReturnType<typeof loadReportSnapshot>>;

/** What the list was too long for, at its end: it is older. */
function withFound(list: Snapshot, found: Snapshot): Snapshot {
  const known = new Set(list.orders.map(({ id }) => id));
  const orders = [...list.orders, ...found.orders.filter(({ id }) => !known.has(id))];
  if (!list.money || !found.money) return { ...list, orders };
  const money = {
    ledgers: new Map([...found.money.ledgers, ...list.money.ledgers]),
    covers: new Map([...found.money.covers, ...list.money.covers]),
    dueById: new Map([...found.money.dueById, ...list.money.dueById]),
    walkInIds: new Set([...found.money.walkInIds, ...list.money.walkInIds]),
  };
  return { ...list, orders, money };
}

/** The sales of one view: what is asked for, what was read, and what the search and the filters leave of it. */
export function useOrderReport(view: ReportView, focusSaleId = '') {
  const gate = useTillReportGate(view.permission);
  const timezone = useStoreTimezone(gate.storeId);
  const today = useBusinessToday(timezone);
  const [period, setPeriod] = useState(view.preset);
  const [filters, setFilters] = useState(() => defaultFiltersOf(view));
  const [search, setSearch] = useState('');
  const searched = useDeferredValue(search);

  // Of the sales that aren't paid, a sales rep reads their own and those of their book.
  const repJob = useSalesRepJob(view.unpaidOnly ? gate.storeId : null, gate.userId);
  const seesAll = gate.can('sales', 'read_all') || gate.can('orders', 'read_all');
  const query = {
    storeId: gate.storeId ?? '',
    statuses: filters.statuses.filter(isOrderReportStatusKey),
    // What a customer owes doesn't go by who sold it.
    cashierId: seesAll || view.unpaidOnly ? null : gate.userId,
    salesRepId: repJob.isSalesRep ? gate.userId : null,
    focusSaleId,
    institutionNames: filters.institutions ?? [],
  };
  const mayRead = gate.storeId && gate.userId && gate.canView && repJob.resolved;
  const key = mayRead ? JSON.stringify([query, period, timezone, today]) : null;
  const list = useLocalData(key, REPORT_TABLES, () => loadReportSnapshot(view, query, period, timezone));
  // A busy shop's list holds some days, and people come back with a receipt of last week.
  const idEnd = list.data?.isCutByRows ? idEndOfReference(searched) : null;
  const found = useLocalData(idEnd && `${key}${idEnd}`, REPORT_TABLES, () =>
    loadReportSnapshot(view, { ...query, focusSaleId: '', idEnd: idEnd ?? '' }, period, timezone),
  );
  const snapshot = list.status === 'ready' && found.data ? { ...list, data: withFound(list.data, found.data) } : list;

  const { error } = snapshot;
  useEffect(() => {
    if (!error) return;
    console.error('[OrderReportScreen] Failed to load snapshot', error);
    showWarningToast('Could not load this report. Pull to refresh.');
  }, [error]);

  const loaded = snapshot.data?.orders ?? NO_ROWS;
  const rows = filterReportRows(loaded, filters, view.facets, searched);
  const narrowing = [
    filters.origin !== 'all',
    filters.statuses.join() !== view.defaultStatuses.join(),
    ...view.facets.map((facet) => filters[facet]?.length),
  ];
  return {
    view,
    gate,
    repJob,
    timezone,
    today,
    period,
    setPeriod,
    filters,
    setFilters,
    filterCount: narrowing.filter(Boolean).length,
    search,
    setSearch,
    searched,
    snapshot,
    loaded,
    rows,
  };
}

export type OrderReport = ReturnType<typeof useOrderReport>;
