/*
 * Prints price labels on a receipt printer, or as a page in the browser where receipts are
 * delivered digitally. The thermal path sends one job for each product, in order, and sums up the
 * outcomes in a single result. Problems such as an empty choice or a missing printer come back as
 * a result with success false.
 */
import { delay } from '@/lib/dates/time';
import type { PrintResult } from '@/lib/printing/print-result';
import { type PrintOptions, receiptPaperOf } from '@/lib/printing/printer';
import { prefersDigitalReceiptDelivery } from '@/lib/receipts/digital-delivery';
import { clampLabelCopies, formatPriceLabel, formatPriceLabelsHtml, type PriceLabelInput } from '@/lib/receipts/labels';
import { labelPrintPage, printFailureText } from '@/lib/receipts/print-pages';
import { isNative } from '@/platform/app/runtime';
import { enhancedPrinterService } from '../printers';
import { openPrintPage } from './print-window';

const PRODUCT_GAP_MS = 400;

export interface LabelPrintOptions extends PrintOptions {
  /** The pause between two products, for the cutter. */
  productGapMs?: number;
}

export interface LabelPrintResult {
  success: boolean;
  mode: 'thermal' | 'browser';
  /**
   * True as soon as one product was queued, even if others were printed at once.
   */
  queued?: boolean;
  /** Products that the printer or its queue took. */
  printedCount?: number;
  results?: PrintResult[];
  error?: string;
  /** The person closed the print dialog. */
  cancelled?: boolean;
  /**
   * Set instead of an error text when there is neither the requested printer nor a default one.
   */
  needsPrinterSetup?: boolean;
}

export async function printPriceLabelsInBrowser(
  labels: readonly PriceLabelInput[],
  copies: number,
): Promise<LabelPrintResult> {
  const mode = 'browser';
  if (isNative()) return { success: false, mode, error: 'Browser print is only available on web' };
  // Copies of one label stay together: two products at three copies give A, A, A, B, B, B.
  const all = labels.flatMap((label) => Array(copies).fill(formatPriceLabel(label)));
  const page = labelPrintPage(formatPriceLabelsHtml(all), labels.length === 1 ? 'Price label' : 'Price labels');
  const outcome = await openPrintPage(page);
  if (outcome === 'opened') return { success: true, mode };
  if (outcome === 'cancelled') return { success: false, mode, cancelled: true };
  return { success: false, mode, error: outcome === 'blocked' ? page.blockedText : printFailureText(page) };
}

export async function printPriceLabels(
  labels: readonly PriceLabelInput[],
  { productGapMs = PRODUCT_GAP_MS, queueIfOffline = true, ...given }: LabelPrintOptions = {},
): Promise<LabelPrintResult> {
  const mode = 'thermal';
  if (labels.length === 0) return { success: false, mode, error: 'No products selected' };
  const copies = clampLabelCopies(given.copies);
  if (prefersDigitalReceiptDelivery()) return printPriceLabelsInBrowser(labels, copies);

  const service = enhancedPrinterService;
  await service.initialize();
  // A requested printer that is no longer known falls back to the default one.
  const printer = (given.printerId && service.getPrinter(given.printerId)) || service.getDefaultPrinter();
  if (!printer) return { success: false, mode, needsPrinterSetup: true };

  // What stands after the caller's options wins over them, so a label is always cut and never
  // opens the drawer.
  const options = { ...given, printerId: printer.id, copies, cutPaper: true, openCashDrawer: false, queueIfOffline };
  const results: PrintResult[] = [];
  for (const label of labels) {
    // No pause before the first product, nor after one that was only queued, since no paper moved
    // for it.
    if (results.length > 0 && !results.at(-1)?.queued) await delay(productGapMs);
    const result = await service.print(formatPriceLabel(label, receiptPaperOf(printer)).escpos, options);
    results.push(result);
    // Without a queue the first failure ends the run, and the products after it are not tried.
    if (!result.success && !queueIfOffline) break;
  }
  // One failure makes the whole result fail, but the count stays. If the second of three fails,
  // two are counted with the queue on; with it off the run stops there and one is counted.
  const failure = results.find((result) => !result.success);
  return {
    success: !failure,
    mode,
    queued: results.some((result) => result.queued),
    printedCount: results.filter((result) => result.success).length,
    results,
    ...(failure && { error: failure.error || (queueIfOffline ? 'Some labels failed' : 'Print failed') }),
  };
}

export const printPriceLabel = (label: PriceLabelInput, options?: LabelPrintOptions) =>
  printPriceLabels([label], options);
