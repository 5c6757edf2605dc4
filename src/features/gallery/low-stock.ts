/*
 * Makes up 48 products and turns them into a CSV text or a printable report page. Both are built
 * from the same rows on each call.
 */
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import { formatCurrency } from '@/lib/money';

/**
 * Used in turn, so the fourth row has the first name again. Only the code is unique to a row.
 */
const NAMES = ['Milo Tin 400 g', 'Peak Evaporated Milk 160 g × 48', 'Royal Aroma Thai Jasmine Rice 25 kg'];

/** Enough for a second page. */
export const LOW_STOCK = Array.from({ length: 48 }, (_, at) => ({
  name: NAMES[at % NAMES.length],
  code: `60300123${4500 + at}`,
  left: at % 7,
  cost: 4250 * (at + 1),
}));

/**
 * Every value is quoted but not escaped, so a name may hold a comma but not a double quote.
 */
export const lowStockCsv = () =>
  ['"Product","Barcode","Left"', ...LOW_STOCK.map(({ name, code, left }) => `"${name}","${code}","${left}"`)].join(
    '\n',
  );

export function lowStockPage(): string {
  // Summed in cents before formatting: 4250 × (1 + … + 48) is 4,998,000.
  const total = formatCurrency(
    LOW_STOCK.reduce((sum, row) => sum + row.cost, 0),
    'GHS',
  );
  // The total row has one cell for each of the five columns, blanks included.
  return buildStandardReportHtml({
    title: 'Low stock',
    subtitle: 'Osu Main Store',
    stamp: 'Draft',
    meta: [
      ['Counted by', 'Ama Mensah'],
      ['Date', '05-Mar-2025'],
    ],
    summaryCards: [
      { label: 'Products', value: LOW_STOCK.length },
      { label: 'To restock', value: total },
    ],
    columns: [
      { header: 'Product', value: (row) => row.name },
      { header: 'Barcode', value: (row) => row.code, nowrap: true },
      { header: 'Left', value: (row) => row.left, align: 'right' },
      { header: 'To restock', value: (row) => formatCurrency(row.cost, 'GHS'), align: 'right', nowrap: true },
      { header: 'Ordered', blank: true },
    ],
    rows: LOW_STOCK,
    totalRow: ['Total', '', '', total, ''],
    signatures: ['Counted by', 'Approved by'],
  });
}
