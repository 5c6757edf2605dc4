/*
 * Lists stock that hasn't sold for a chosen number of days, with how long each product has waited
 * and, for those who may see costs, the money tied up in it. The chosen age goes to the service,
 * so changing it loads a new list, while the search filters rows already loaded. The figures at
 * the top cover the whole list; the table and the export follow the search.
 */
import { useState } from 'react';
import type { KpiItem } from '@/components/charts';
import { StatusBadge } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { ReportFrame, type ReportFrameColumn, useReportExport } from '@/components/report/frame';
import {
  ageChip,
  formatReportOnHandQty,
  formatReportUnitsTotal,
  type SlowStockRow,
  stockOnHandRowMatchesQuery,
  stockTotals,
} from '@/lib/reports/stock';
import { listSlowStock } from '@/services/reports/stock';
import { ifCosts, slowStockFiles } from './exports';
import { figureColumn } from './parts';
import { useStockReport } from './use-stock-report';

const AGES = ['7', '14', '30', '60', '90'].map((value) => ({ value, label: `${value} days or more` }));

export function SlowStockScreen() {
  // Held as text because the options are; it should be one of AGES for the select to show it.
  const [days, setDays] = useState('14');
  // The days are part of the report's key, so lists of different ages aren't taken for one
  // another. The service gets them as a number.
  const { gate, reader, frame, rows, isReady } = useStockReport(`slow-stock:${days}`, (storeId) =>
    listSlowStock({ storeId, minDaysSinceSale: Number(days) }),
  );
  const totals = stockTotals(rows);
  const shown = rows.filter((row) => stockOnHandRowMatchesQuery(row, reader.query));
  // Null means no sale at all. The strict comparison matters, as a count of 0 days would also be
  // falsy.
  const neverSold = rows.filter((row) => row.daysSinceSale === null).length;
  // The result of ifCosts is spread, so the cost figure can drop out of the list without leaving a
  // gap; the table's cost column below works the same way.
  const kpis: KpiItem[] = [
    ...ifCosts<KpiItem>(reader, {
      key: 'value',
      label: 'Tied up at cost',
      icon: 'cash-outline',
      value: reader.money(totals.costValueCents),
    }),
    { key: 'items', label: 'Slow products', icon: 'hourglass-outline', value: formatReportUnitsTotal(totals.items) },
    { key: 'units', label: 'Units on hand', icon: 'cube-outline', value: formatReportUnitsTotal(totals.units) },
    { key: 'never', label: 'Never sold', icon: 'close-circle-outline', value: formatReportUnitsTotal(neverSold) },
  ];
  const columns: ReportFrameColumn<SlowStockRow>[] = [
    { key: 'name', label: 'Product', flex: 3, render: (row) => row.name },
    {
      key: 'age',
      label: 'Since last sale',
      flex: 1.3,
      // The label and look of the badge both come from ageChip, so the wording of ages is changed
      // there.
      render: (row) => <StatusBadge {...ageChip(row)} />,
    },
    figureColumn('On hand', formatReportOnHandQty),
    ...ifCosts(
      reader,
      figureColumn('Value at cost', (row: SlowStockRow) => reader.money(row.deadValueCents)),
    ),
    { ...figureColumn('Category', (row) => row.category), flex: 2 },
  ];
  // The export hook is called within the props, which works because nothing above returns early:
  // it still runs on every render. It is given the rows left by the search, so a file can hold
  // fewer products than the figures count. The empty message tells a search without matches from a
  // list with no slow stock, and names the chosen days in the second case.
  return (
    <ReportFrame
      {...frame}
      title="Slow-moving stock"
      subtitle="On the Floor, and not sold for a while"
      searchAccessory={<FilterSelect label="Not sold for" value={days} options={AGES} onChange={setDays} />}
      exportMenu={useReportExport(gate, isReady ? slowStockFiles(shown, days, reader) : null)}
      kpis={kpis}
      tableTitle="Products"
      columns={columns}
      rows={shown}
      keyExtractor={(row) => row.productId}
      emptyTitle={
        rows.length > 0 ? 'Nothing matches that search.' : `Everything in stock has sold in the last ${days} days.`
      }
    />
  );
}
