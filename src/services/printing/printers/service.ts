/*
 * Joins the printing modules into one object for the screens, and starts them on first use.
 * Starting loads the printers, gives the queue its print handler and then sets it going.
 * Operations wrapped in `onceInitialized` wait for that, so a screen may print without calling
 * `initialize` first. The remaining members go straight to the module behind them.
 */
import type { DiscoveredPrinter, PrinterRecord } from '@/lib/printing/printer';
import { printerConnectionManager } from './connections';
import { type PrinterEventListener, printerEvents } from './events';
import { executeJob, isPrinterReadyFor, openCashDrawer, print, printTestPage } from './print';
import { printQueue } from './print-queue';
import * as receipts from './print-receipt';
import * as list from './saved-list';
import * as pairing from './setup/pairing';

type AddOptions = Partial<
  Pick<
    PrinterRecord,
    'paperSize' | 'characterSet' | 'profileId' | 'isDefault' | 'metadata' | 'serviceUUID' | 'characteristicUUID'
  >
>;

/**
 * Stays true once set, while `initializing` exists only during a run and lets callers share it.
 */
let isInitialized = false;
let initializing: Promise<void> | null = null;

async function loadAndStart(): Promise<void> {
  // Runs on every call, even after the start, so that a forced or repeated call sees printers
  // saved since.
  await list.reloadPrinters();
  if (isInitialized) return;
  // Set with no `await` after the check, so two overlapping runs can't both register the listeners
  // below.
  isInitialized = true;
  list.followOtherTabs();
  // Must come before `printQueue.start()`, or jobs left in storage would find no handler.
  printQueue.setPrintHandler(executeJob, isPrinterReadyFor);
  printerConnectionManager.startHealthMonitoring();
  // A printer that is back sets its waiting jobs going. Nobody waits for the result, hence the
  // `void`.
  printerEvents.on('connection_restored', () => void printQueue.processQueue());
  await printQueue.start();
  console.log('[PrinterService] Initialized with', list.getPrinters().length);
}

/** Without a printer it looks again at every call: one may have been saved since. */
async function initialize(force = false): Promise<void> {
  // Callers who come during a start wait for the same one. `force` goes past this and past the
  // check below.
  if (!force && initializing) return initializing;
  if (!force && isInitialized && list.getPrinters().length > 0) return;
  // Cleared after a failure too, so the next call tries again instead of getting the old
  // rejection.
  initializing = loadAndStart().finally(() => {
    initializing = null;
  });
  return initializing;
}

/** A print that comes before the start-up has read the printers must not take the list for empty. */
const onceInitialized =
  <Arguments extends unknown[], Result>(operation: (...args: Arguments) => Promise<Result>) =>
  async (...args: Arguments) => {
    // If the start fails, the caller gets that error and the operation isn't run.
    await initialize();
    return operation(...args);
  };

/** An address that is saved already gives back its printer as it is. */
function addPrinter(
  {
    name,
    type,
    address,
    port,
    capabilities,
  }: Pick<DiscoveredPrinter, 'name' | 'type' | 'address' | 'port' | 'capabilities'>,
  { paperSize = '58mm', isDefault = false, metadata, ...options }: AddOptions = {},
): Promise<PrinterRecord> {
  // A printer typed in by hand may come without capabilities, and the three fields are then
  // undefined.
  const { transport, systemName, kind } = capabilities ?? {};
  // The caller's metadata is spread last, so it wins over what the search found, for instance on
  // `transport`.
  const found = { name, type, address, port, metadata: { capabilities, transport, systemName, kind, ...metadata } };
  const fields = { ...options, ...found, paperSize, isDefault, enabled: true };
  // The address alone decides, whatever the name or port. No start-up is needed first, because
  // `addPrinterManual` loads the stored list itself.
  return list.addPrinterManual(fields, (saved) => saved.address === address);
}

/** The one entry through which screens print, and keep their printers. */
export const enhancedPrinterService = {
  initialize,
  getPrinters: list.getPrinters,
  getDefaultPrinter: list.getDefaultPrinter,
  getPrinter: list.getPrinter,
  reloadPrinters: list.reloadPrinters,
  addPrinter,
  addPrinterManual: list.addPrinterManual,
  updatePrinter: list.updatePrinter,
  removePrinter: list.removePrinter,
  setDefaultPrinter: list.setDefaultPrinter,

  connect: onceInitialized(list.connect),
  // Wrapped in arrow functions so that the manager remains `this` inside its methods.
  disconnect: (id: string) => printerConnectionManager.disconnect(id),
  isConnected: (id: string) => printerConnectionManager.isConnected(id),
  onEvent: (listener: PrinterEventListener) => printerEvents.onAll(listener),

  print: onceInitialized(print),
  printLayout: onceInitialized(receipts.printLayout),
  printReceipt: onceInitialized(receipts.printReceipt),
  printTestPage: onceInitialized(printTestPage),
  openCashDrawer: onceInitialized(openCashDrawer),
  printHtmlFallback: receipts.printHtmlFallback,
  printToPDF: receipts.printToPDF,
  generatePDF: receipts.generatePDF,
  printLayoutToPDF: receipts.printLayoutToPDF,
  generateLayoutPDF: receipts.generateLayoutPDF,

  executeJob,
  getQueueStats: () => printQueue.getStats(),
  processQueue: onceInitialized(() => printQueue.processQueue()),

  pairUsbSerialPrinter: pairing.pairUsbSerialPrinter,
  pairWebBluetoothPrinter: pairing.pairWebBluetoothPrinter,
  pairAuthorizedWebSerialPrinter: pairing.pairAuthorizedWebSerialPrinter,
  pairElectronSerialPrinter: pairing.pairElectronSerialPrinter,
  pairElectronRawPrinter: pairing.pairElectronRawPrinter,
  applyUsbAutoConfig: pairing.applyUsbAutoConfig,
};
