/*
 * Completes a receipt's data before layout: the fiscal seller and the tender from the ledger. All
 * reading is done once, up front, so the format function that comes back is synchronous and can be
 * used for several papers.
 */
import { cleanFileName } from '@/lib/documents/file-name';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import type { PaperSize, PrintOptions } from '@/lib/printing/printer';
import { formatReceipt, type ReceiptFormatOptions } from '@/lib/receipts/formatter';
import type { ReceiptData } from '@/lib/receipts/receipt-data';
import { getOutletFiscalSeller } from '../fiscal/outlet';
import { applyReceiptTenderFromLedger } from './tender-from-ledger';

export type ReceiptPrintOptions = PrintOptions & ReceiptFormatOptions;

/** A caller that says there is no seller is believed. */
export async function withOutletFiscalSeller<Options extends ReceiptFormatOptions>(
  data: ReceiptData,
  options: Options,
) {
  // An event in the options goes before the one in the data, and its store before the
  // transaction's.
  const event = options.fiscal ?? data.fiscal;
  const storeId = event?.store_id || data.transaction.store_id;
  // The seller is looked up only for a fiscal receipt with a known store; otherwise the options go
  // back untouched.
  if (options.fiscalSeller !== undefined || !(options.evatEnabled || event) || !storeId) return options;
  return { ...options, fiscalSeller: await getOutletFiscalSeller(storeId) };
}

/** Reads what the receipt still lacks, so that it can be laid out for whichever printer is chosen. */
export async function receiptLayoutOf(data: ReceiptData, given: ReceiptFormatOptions = {}) {
  const options = await withOutletFiscalSeller(data, given);
  const receipt = { ...data, transaction: await applyReceiptTenderFromLedger(data.transaction) };
  const jobName = data.receiptType || 'Receipt';
  return {
    jobName,
    fileName: cleanFileName(`${jobName} ${formatShortOrderReference(data.transaction.id)}`),
    // The printer's options are spread last, so they override the caller's.
    format: (paper: PaperSize, printer: ReceiptFormatOptions = {}) =>
      formatReceipt(receipt, paper, { ...options, ...printer }),
  };
}
