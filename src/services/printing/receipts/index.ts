/*
 * Gathers the receipt functions in one place for the rest of the app and adds three that belong to
 * the printer service.
 */
import { enhancedPrinterService } from '../printers';

export { loadCustomerAccountReceipt, printCustomerAccountReceipt } from './account-receipt';
export { printReceiveStockReceipt } from './goods-received';
export { type LabelPrintResult, printPriceLabel, printPriceLabels, printPriceLabelsInBrowser } from './labels';
export { type ReceiptPrintOptions, receiptLayoutOf } from './layout';
export { loadSaleCopy, reprintSaleReceipt } from './reprint-sale';
export { reprintStampedSlips } from './reprint-stamped';
export { findStorePrinter, prepareStorePrinter } from './store-printer';
export { saleToReceiptData } from './stored-sale';
export { applyReceiptTenderFromLedger } from './tender-from-ledger';

/**
 * Taken off the service when this module loads and called without it, so these three must not rely
 * on "this".
 */
export const { printReceipt, printToPDF, generatePDF } = enhancedPrinterService;
