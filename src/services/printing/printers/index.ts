export {
  cleanupPrinterAutoConnect,
  ensurePrinterConnection,
  forceReconnectPrinter,
  getPrinterConnectionState,
  initializePrinterAutoConnect,
  printerAutoConnect,
} from './auto-connect';
export * from './customer-display';
export { type PrinterEvent, printerEvents } from './events';
export { printQueue } from './print-queue';
export { dialogPageOf, type ReceiptLayout } from './print-receipt';
export { enhancedPrinterService } from './service';
