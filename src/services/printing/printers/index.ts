export {
  cleanupPrinterAutoConnect,
  ensurePrinterConnection,
  forceReconnectPrinter,
  getPrinterConnectionState,
  initializePrinterAutoConnect,
  printerAutoConnect,
} from './auto-connect';
export { type PrinterEvent, printerEvents } from './events';
export { printQueue } from './print-queue';
export type { ReceiptPrintOptions } from './print-receipt';
export { enhancedPrinterService } from './service';
