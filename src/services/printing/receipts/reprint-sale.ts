/*
 * Prints the receipt of an earlier sale again, together with its fiscal stamp if one can be
 * loaded. The copy is built from the stored transaction, the outlet's current phone and the stamp,
 * and then goes to the store's printer. After a stamped copy has printed, the reprint is reported
 * in the background, and a failed report doesn't change the result.
 */
import { isFiscalStamped } from '@/lib/fiscal/event';
import type { PrintResult } from '@/lib/printing/print-result';
import type { ReceiptData, ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { buildReprintReceiptData, type ReceiptOutlet } from '@/lib/receipts/sale-receipt';
import type { ReceiptFormatOptions } from '@/lib/receipts/slip/blocks';
import { resolveReceiptPhone } from '@/services/settings/receipt-phone';
import { loadFiscalArtifactForReceipt, markFiscalReprintDone } from '../fiscal';
import { enhancedPrinterService } from '../printers';
import { findStorePrinter } from './store-printer';

interface Copy {
  outlet: ReceiptOutlet | null;
  currencyCode?: string | null;
  timezone: string;
}

/** An earlier sale's receipt, with its stamp. */
export async function loadSaleCopy(
  transaction: ReceiptTransaction,
  { outlet, currencyCode, timezone }: Copy,
): Promise<{ data: ReceiptData; options: ReceiptFormatOptions }> {
  // A stamp that can't be loaded counts as none, so the copy still prints. A failure to read the
  // phone does stop it.
  const [phone, fiscal] = await Promise.all([
    resolveReceiptPhone(outlet),
    loadFiscalArtifactForReceipt(transaction).catch(() => null),
  ]);
  const data = buildReprintReceiptData(transaction, outlet, { phone, currencyCode });
  // The event goes into both data and options, and its presence alone turns the fiscal layout on.
  return { data: { ...data, fiscal }, options: { timezone, evatEnabled: fiscal !== null, fiscal } };
}

/** No money changes hands, so the drawer stays shut. */
export async function reprintSaleReceipt(transaction: ReceiptTransaction, copy: Copy): Promise<PrintResult> {
  // Looked up first, so that nothing is loaded when there is no printer.
  const printer = await findStorePrinter();
  if (!printer) throw new Error('No printer configured');
  const { data, options } = await loadSaleCopy(transaction, copy);
  const way = { printerId: printer.id, openCashDrawer: false, cutPaper: true };
  const result = await enhancedPrinterService.printReceipt(data, { ...options, ...way });
  // Nobody waits for the server here. Until it has heard, the till offers the slip once more.
  if (result.success && data.fiscal && isFiscalStamped(data.fiscal))
    void markFiscalReprintDone(transaction.store_id, data.fiscal.id).catch((error) =>
      console.warn('[Fiscal] The reprint was not reported', error),
    );
  return result;
}
