/*
 * Ranks customers by what they paid in a period, with a pie, a table and a CSV. One reading holds
 * the rows, and a chip above the report decides whether walk-in sales are among them. That choice
 * is applied while rendering, so it changes the figures, the pie, the table and the file together
 * without loading again. Pressing a row can lead to the customer's page.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { buildCsv } from '@/lib/documents/csv';
import { COUNTS_PAID_SALES } from '@/lib/reports/counts';
import { isWalkInCustomerRow, type TopCustomerRow, visibleTopCustomerRows } from '@/lib/reports/sales/customers';
import { sumCents } from '@/lib/sales/cents';
import { formatCount } from '@/lib/text/count';
import { listTopCustomers } from '@/services/reports/sales';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, wordsColumn } from '../text-columns';
import { SalesReportFrame } from './SalesReportFrame';
import { ScopeChips } from './ScopeChips';
import { topShares } from './top-shares';
import { useSalesReport } from './use-sales-report';

/**
 * The second item of a pair is the value includeWalkIn takes; false, the state at the start,
 * selects "Named only".
 */
const SCOPES = [
  ['Named only', false],
  ['Include walk-in', true],
] as const;

/**
 * A row without a customer gets a fixed key, which is unique as long as there is at most one such
 * row. The list and the pie both use it.
 */
const keyOf = (row: TopCustomerRow) => row.customerId ?? 'nobody';

export function TopCustomersScreen() {
  const report = useSalesReport({
    id: 'top_customers',
    title: 'Sales by Customers',
    permission: 'reports:view_sales',
    preset: 'thisMonth',
    load: listTopCustomers,
  });
  const { money, average, can } = report.gate;
  const colors = useThemeColor();
  const [includeWalkIn, setIncludeWalkIn] = useState(false);
  // The Customers figure filters these rows once more without walk-ins: with four named customers
  // and a walk-in row included it says 4, while sales, visits and their average take in all five
  // rows.
  const rows = visibleTopCustomerRows(report.figures ?? [], includeWalkIn);
  const [sales, visits] = [sumCents(rows, (row) => row.netCents), sumCents(rows, (row) => row.visits)];
  // Walk-in rows don't respond, as they have no customer page to open. The id is encoded because
  // it becomes a segment of the path. The handler is handed to the table only if the user may read
  // customers.
  const open = (row: TopCustomerRow) => {
    if (!isWalkInCustomerRow(row)) router.push(`/customer/${encodeURIComponent(keyOf(row))}`);
  };
  // The pie names the first rows and lumps later ones together, so it relies on the order of the
  // rows. The file keeps lastAt as it was loaded, while the table formats it in the store's
  // timezone.
  return (
    <SalesReportFrame<TopCustomerRow>
      report={report}
      counts={`${COUNTS_PAID_SALES}${includeWalkIn ? '' : ' Walk-in sales are left out.'}`}
      headerExtension={<ScopeChips options={SCOPES} value={includeWalkIn} onChange={setIncludeWalkIn} />}
      kpis={[
        { key: 'sales', label: 'Paid sales', value: money(sales) },
        { key: 'customers', label: 'Customers', value: formatCount(visibleTopCustomerRows(rows, false).length) },
        { key: 'visits', label: 'Visits', value: formatCount(visits) },
        { key: 'average', label: 'Average visit', value: average(sales, visits) },
      ]}
      chartTitle="Share of sales"
      chart={{
        kind: 'pie',
        cells: topShares(
          rows.map((row) => ({ id: keyOf(row), label: row.name, value: row.netCents })),
          money,
          colors,
        ),
        centerTitle: 'Paid sales',
        centerValue: money(sales),
      }}
      tableTitle="Customers"
      columns={[
        wordsColumn('customer', 'Customer', (row) => row.name),
        figureColumn('sales', 'Paid sales', (row) => money(row.netCents)),
        figureColumn('visits', 'Visits', (row) => formatCount(row.visits), 56),
        figureColumn('last', 'Last sale', (row) => row.lastAt && formatStoreDate(row.lastAt, report.days?.timezone)),
      ]}
      rows={rows}
      keyExtractor={keyOf}
      onRowPress={can('customers', 'read') ? open : undefined}
      csv={() =>
        buildCsv(
          ['customer', 'net_cents', 'visits', 'last_sale_at'],
          rows.map((row) => [row.name, row.netCents, row.visits, row.lastAt]),
        )
      }
    />
  );
}
