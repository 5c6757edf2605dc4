/*
 * Draws two reports from the stock rows that listStockOnHand reads for the open outlet: one rolls
 * them up by category, the other lists the low ones product by product. Both take the gate, the
 * rows, the search text and the shared frame props from useStockReport, then derive tiles, columns
 * and export files and hand them to ReportFrame. Tiles come from the rows before the search, which
 * narrows the table. Tiles and columns that carry costs go through ifCosts together with the
 * reader.
 */
import { router } from 'expo-router';
import type { KpiItem } from '@/components/charts';
import { StatusBadge } from '@/components/kit';
import { ReportFrame, type ReportFrameColumn, useReportExport } from '@/components/report/frame';
import {
  type CategoryStockRollup,
  formatReorderQty,
  formatReportOnHandQty,
  formatReportUnitsTotal,
  rollupStockByCategory,
  rowsOfMatchingCategories,
  type StockRow,
  stockOnHandRowMatchesQuery,
  stockRowStatus,
  stockTotals,
} from '@/lib/reports/stock';
import { FLOOR_ALERTS_ROUTE } from '@/lib/stock/inventory-paths';
import { listStockOnHand } from '@/services/reports/stock';
import { useThemeColor } from '@/theme/theme-store';
import { countOutOfStock, ifCosts, lowStockFiles, shareText, stockOnHandFiles } from './exports';
import { figureColumn, sharesChart } from './parts';
import { useStockReport } from './use-stock-report';

export function StockOnHandScreen() {
  const colors = useThemeColor();
  // Until the reading arrives rows is an empty array, so the code below runs on zero rows;
  // isReady, not the row count, decides whether there is anything to export.
  const { gate, reader, frame, rows, isReady } = useStockReport('stock-on-hand', (storeId) => listStockOnHand(storeId));
  const { money, showsCosts, query } = reader;
  const totals = stockTotals(rows);
  // The "Largest category" tile takes rollups[0], so it depends on the rollup putting the category
  // of highest cost value first. With no rows it falls back to money(0) and no category name.
  const rollups = rollupStockByCategory(rows);
  const kpis: KpiItem[] = [
    ...ifCosts<KpiItem>(reader, {
      key: 'value',
      label: 'Stock value',
      icon: 'cash-outline',
      value: money(totals.costValueCents),
      meta: 'At cost',
    }),
    {
      key: 'items',
      label: 'In stock',
      icon: 'cube-outline',
      value: formatReportUnitsTotal(totals.items),
      meta: `${formatReportUnitsTotal(totals.units)} units`,
    },
    ...ifCosts<KpiItem>(reader, {
      key: 'largest',
      label: 'Largest category',
      icon: 'pie-chart-outline',
      value: money(rollups[0]?.costValueCents ?? 0),
      meta: rollups[0]?.category,
    }),
    {
      key: 'low',
      label: 'Low stock',
      icon: 'alert-circle-outline',
      value: formatReportUnitsTotal(totals.lowItems),
      meta: 'Not out yet',
    },
  ];
  // figureColumn uses the label as the column's key, so two figure columns in one table must not
  // share a label.
  const columns: ReportFrameColumn<CategoryStockRollup>[] = [
    { key: 'category', label: 'Category', flex: 2, render: (row) => row.category },
    ...ifCosts(reader, {
      ...figureColumn('Value at cost', (row: CategoryStockRollup) => money(row.costValueCents)),
      flex: 1.5,
    }),
    { ...figureColumn('SKUs', (row) => row.items), flex: 0.6 },
    { ...figureColumn('Units', (row) => formatReportUnitsTotal(row.units)), flex: 0.8 },
    { ...figureColumn('Low', (row) => row.lowItems), flex: 0.6 },
    ...ifCosts(reader, {
      ...figureColumn('Share', (row: CategoryStockRollup) => shareText(row.costValueCents, totals.costValueCents)),
      flex: 0.6,
    }),
  ];
  // The slice value, its formatter and the chart title must all switch on the same showsCosts. A
  // category with 12 units worth 500 cents gives 500 to money or 12 to the units formatter; mixing
  // them would print units as money.
  const shares = rollups.map((row) => ({ label: row.category, value: showsCosts ? row.costValueCents : row.units }));
  // The table is rolled up afresh from the matching categories, but Share still divides by the
  // totals of all rows: a category worth 300 of 1000 cents passes 300 and 1000 to shareText even
  // when the search leaves it alone in the table.
  return (
    <ReportFrame
      {...frame}
      title="Stock on hand"
      subtitle="What is on the Floor, by category"
      exportMenu={useReportExport(gate, isReady ? stockOnHandFiles(rows, reader) : null)}
      kpis={kpis}
      chartTitle={showsCosts ? 'Value by category' : 'Units by category'}
      chart={sharesChart(shares, showsCosts ? money : formatReportUnitsTotal, colors)}
      tableTitle="Categories"
      columns={columns}
      rows={rollupStockByCategory(rowsOfMatchingCategories(rows, query))}
      keyExtractor={(row) => row.category}
      emptyTitle={rows.length > 0 ? 'Nothing matches that search.' : 'No stock on hand.'}
    />
  );
}

export function LowStockReportScreen() {
  // The name becomes part of the reading's key, so it must differ from 'stock-on-hand': both
  // screens read the same outlet, but this one asks for low rows alone.
  const { gate, reader, frame, rows, isReady } = useStockReport('low-stock-report', (storeId) =>
    listStockOnHand(storeId, { lowOnly: true }),
  );
  // These rows are already the low ones, so totals.items is the number of low products, and "Out
  // of stock" is counted within it, not added to it.
  const totals = stockTotals(rows);
  const kpis: KpiItem[] = [
    { key: 'low', label: 'Low items', icon: 'alert-circle-outline', value: formatReportUnitsTotal(totals.items) },
    {
      key: 'out',
      label: 'Out of stock',
      icon: 'close-circle-outline',
      value: formatReportUnitsTotal(countOutOfStock(rows)),
    },
    { key: 'units', label: 'Units left', icon: 'cube-outline', value: formatReportUnitsTotal(totals.units) },
    ...ifCosts<KpiItem>(reader, {
      key: 'value',
      label: 'Value at cost',
      icon: 'cash-outline',
      value: reader.money(totals.costValueCents),
    }),
  ];
  const columns: ReportFrameColumn<StockRow>[] = [
    { key: 'name', label: 'Product', flex: 3, render: (row) => row.name },
    {
      key: 'status',
      label: 'Status',
      // Stock below zero is toned like zero: 0 and -2 give danger, 3 gives warning.
      render: (row) => <StatusBadge label={stockRowStatus(row)} tone={row.onHand <= 0 ? 'danger' : 'warning'} />,
    },
    figureColumn('On hand', formatReportOnHandQty),
    figureColumn('Reorder at', formatReorderQty),
    ...ifCosts(
      reader,
      figureColumn('Value at cost', (row: StockRow) => reader.money(row.costValueCents)),
    ),
    { ...figureColumn('Category', (row) => row.category), flex: 2 },
  ];
  // The empty title looks at the rows before the search, to tell a search without a match from an
  // outlet with nothing low.
  return (
    <ReportFrame
      {...frame}
      title="Low stock"
      actions={[
        {
          key: 'replenish',
          label: 'Replenish',
          icon: 'add-circle-outline',
          // A push keeps the report on the stack, so going back returns to it.
          onPress: () => router.push(FLOOR_ALERTS_ROUTE),
        },
      ]}
      subtitle="On the Floor, at or below the reorder level"
      exportMenu={useReportExport(gate, isReady ? lowStockFiles(rows, reader) : null)}
      kpis={kpis}
      tableTitle="Products"
      columns={columns}
      rows={rows.filter((row) => stockOnHandRowMatchesQuery(row, reader.query))}
      keyExtractor={(row) => row.productId}
      emptyTitle={rows.length > 0 ? 'Nothing matches that search.' : 'No low-stock items.'}
    />
  );
}
