/*
 * Exports orders as CSV from two sources: the selected ones are built from the orders already at
 * hand, and the sales of a period are downloaded from the server. Both ways end in csvFile and
 * exportTextFile, and failures while exporting are logged and shown here, so callers get no result
 * back. A small helper also copies an order's id.
 */
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { showError, showInfo } from '@/components/overlays/alerts';
import { showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { csvFile } from '@/lib/documents/csv';
import { isOnline } from '@/lib/network';
import { buildSelectedOrdersCsv } from '@/lib/orders/queue/csv';
import type { QueueOrder } from '@/lib/orders/queue/order';
import { messageOr } from '@/lib/values/error-message';
import { exportTextFile } from '@/platform/files/export-file';
import { ApiError } from '@/services/api';
import { daysOfPeriod } from '@/services/orders/queue';
import { downloadSalesCsv } from '@/services/orders/sales-export';

export async function exportSelectedOrdersCsv(orders: readonly QueueOrder[]): Promise<void> {
  if (orders.length === 0) return showInfo('Export', 'Select at least one order to export.');
  try {
    // The milliseconds in the name keep files exported one after another apart.
    const file = { fileName: `orders_selected_${Date.now()}.csv`, content: csvFile(buildSelectedOrdersCsv(orders)) };
    await exportTextFile({ ...file, mimeType: 'text/csv', title: 'Share selected orders' });
    showSuccessToast(`Exported ${orders.length} orders`);
  } catch (error) {
    console.error('[OrdersScreen] Selected export failed', error);
    showError('Export failed', messageOr(error, 'Could not export selection'));
  }
}

export async function exportServerSalesCsv({ storeId, timezone }: OrdersViewer, period: string): Promise<void> {
  if (!storeId) return showInfo('Select a store', 'Choose a store before exporting sales.');
  if (!(await isOnline())) return showInfo('Offline', 'Connect to the internet to export sales.');
  try {
    // The period is turned into days by the viewer's timezone, because a day starts at a different
    // moment in each zone.
    const file = await downloadSalesCsv({ storeId, ...daysOfPeriod(period, timezone) });
    await exportTextFile({
      fileName: file.fileName,
      content: csvFile(file.content),
      mimeType: 'text/csv',
      title: 'Share Orders Export',
    });
    showSuccessToast('Orders CSV downloaded');
  } catch (error) {
    console.error('[OrdersScreen] Export failed', error);
    // Only the message of an ApiError is shown; anything else gets the fixed text, and its details
    // stay in the log.
    showError(
      'Export failed',
      error instanceof ApiError ? error.message : 'Failed to export sales data. Please try again.',
    );
  }
}

export async function copyOrderId(id: string): Promise<void> {
  // The clipboard module is loaded on first use. The catch covers both a failed import and a
  // failed copy, and then the id is shown in a toast to be read off.
  const isCopied = await import('expo-clipboard').then(({ setStringAsync }) => setStringAsync(id)).catch(() => false);
  if (isCopied) showSuccessToast('Copied Transaction ID');
  else showInfoToast(`ID: ${id}`);
}
