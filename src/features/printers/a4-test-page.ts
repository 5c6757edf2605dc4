/*
 * Builds the HTML of a sample report that shows whether a document printer handles A4 margins,
 * column alignment and a table. It makes only the string; printing is up to the caller.
 */
import { deviceDateTime } from '@/lib/dates/device-locale';
import { buildTableHtml, wrapReportHtml } from '@/lib/documents/report-page';

const SAMPLES = [
  { item: 'Sample product A', quantity: 12, note: 'Right-aligned numbers' },
  { item: 'Sample product B', quantity: 3, note: 'Table header repeats on each page' },
  { item: 'Sample product C', quantity: 40, note: '' },
];

/**
 * An empty or null `printerLabel` falls back to the words about the print dialog. `when` defaults
 * to the time of each call and must be a valid date, since `toISOString` throws on an invalid one.
 */
export function buildA4TestPageHtml(subtitle: string, printerLabel?: string | null, when = new Date()): string {
  const table = buildTableHtml<(typeof SAMPLES)[number]>(
    [
      { header: '#', value: (_, index) => index + 1, align: 'right', width: '8%' },
      { header: 'Item', value: (row) => row.item },
      { header: 'Qty', value: (row) => row.quantity, align: 'right', width: '12%' },
      { header: 'Counted', blank: true, width: '16%' },
      { header: 'Note', value: (row) => row.note },
    ],
    SAMPLES,
  );
  const body = `<p>If this page fills A4 with even margins, document printing is set up correctly.</p>${table}`;
  return wrapReportHtml('A4 test page', subtitle, body, {
    meta: [
      ['Printer', printerLabel || 'Chosen in the print dialog'],
      ['Printed', deviceDateTime(when.toISOString())],
    ],
    signatures: ['Checked by'],
  });
}
