/*
 * Values the stock on hand at cost and at list price, in total, by category and by product. One
 * reading from useStockReport feeds it all, marked as being about costs. The figures, the chart
 * and the three exports are given the full rows, and the search narrows just the table. So a
 * search never changes the totals above it.
 */
import type { KpiItem } from '@/components/charts';
import { ReportFrame, type ReportFrameColumn, useReportExport } from '@/components/report/frame';
import {
  formatReportOnHandQty,
  formatReportUnitsTotal,
  rollupStockByCategory,
  type StockRow,
  stockOnHandRowMatchesQuery,
  stockTotals,
} from '@/lib/reports/stock';
import { listInventoryValuation } from '@/services/reports/stock';
import { useThemeColor } from '@/theme/theme-store';
import { valuationFiles } from './exports';
import { figureColumn, sharesChart } from './parts';
import { useStockReport } from './use-stock-report';

export function InventoryValuationScreen() {
  const colors = useThemeColor();
  const { gate, reader, frame, rows, isReady } = useStockReport('valuation', listInventoryValuation, {
    isAboutCosts: true,
  });
  const { money } = reader;
  // No files until the rows are ready, so an export can't be made of a list still loading; the
  // three hooks below then get null.
  const files = isReady ? valuationFiles(rows, reader) : null;
  // One call per file, made on every render whether or not there are files, as hooks must be.
  const categories = useReportExport(gate, files?.categories ?? null);
  const products = useReportExport(gate, files?.products ?? null);
  const page = useReportExport(gate, files?.page ?? null);
  // There is a menu only once all three exports exist. The category and SKU items get a key and
  // label of their own to tell them apart in one list; as the key is fixed, this counts on a
  // single item from each. One export at work marks the whole menu as loading.
  const exportMenu = categories &&
    products &&
    page && {
      items: [
        ...categories.items.map((item) => ({ ...item, key: 'categories', label: 'Category CSV' })),
        ...products.items.map((item) => ({ ...item, key: 'products', label: 'SKU CSV' })),
        ...page.items,
      ],
      isLoading: categories.isLoading || products.isLoading || page.isLoading,
    };

  const totals = stockTotals(rows);
  // Counts a cost of 0 as well as a missing one. These products add nothing to the value at cost,
  // so the higher this figure, the more that value understates the stock.
  const uncosted = rows.filter((row) => !row.costCents).length;
  const kpis: KpiItem[] = [
    {
      key: 'cost',
      label: 'Value at cost',
      icon: 'cash-outline',
      value: money(totals.costValueCents),
      meta: 'At what they cost now',
    },
    {
      key: 'retail',
      label: 'Retail value',
      icon: 'pricetag-outline',
      value: money(totals.retailValueCents),
      meta: 'At list price',
    },
    {
      key: 'skus',
      label: 'SKUs',
      icon: 'cube-outline',
      value: formatReportUnitsTotal(totals.items),
      meta: `${formatReportUnitsTotal(totals.units)} units`,
    },
    {
      key: 'uncosted',
      label: 'Without a cost',
      icon: 'help-circle-outline',
      value: formatReportUnitsTotal(uncosted),
      meta: 'Valued at 0',
    },
  ];
  const columns: ReportFrameColumn<StockRow>[] = [
    { key: 'name', label: 'Product', flex: 2, render: (row) => row.name },
    { ...figureColumn('Value at cost', (row) => money(row.costValueCents)), flex: 1.2 },
    figureColumn('On hand', formatReportOnHandQty),
    { ...figureColumn('Retail value', (row) => money(row.retailValueCents)), flex: 1.2 },
  ];
  // Shares are by value at cost, so a category of uncosted products has a share of 0 however much
  // of it is in stock.
  const shares = rollupStockByCategory(rows).map((row) => ({ label: row.category, value: row.costValueCents }));
  // An empty table has two causes: if rows still has products, the search hid them; if not, there
  // is no stock.
  return (
    <ReportFrame
      {...frame}
      title="Inventory valuation"
      subtitle="What the stock on the Floor is worth"
      exportMenu={exportMenu}
      kpis={kpis}
      chartTitle="Value by category"
      chart={sharesChart(shares, money, colors)}
      tableTitle="Largest holdings first"
      columns={columns}
      rows={rows.filter((row) => stockOnHandRowMatchesQuery(row, reader.query))}
      keyExtractor={(row) => row.productId}
      emptyTitle={rows.length > 0 ? 'Nothing matches that search.' : 'No stock on hand.'}
    />
  );
}
