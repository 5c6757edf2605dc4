import { showWarningToast } from '@/components/overlays/toast';

/** Brings up the receipt printer, with the receipts that wait, and the customer's screen. */
export function startPeripherals(): () => void {
  const started = import('@/services/printing/printers')
    .then((printing) => {
      void printing.initializePrinterAutoConnect();
      // For the whole run: the next workspace starts before this one ends, and would go without.
      printing.installCustomerDisplayMirror(showWarningToast);
      return printing.cleanupPrinterAutoConnect;
    })
    .catch((error) => {
      console.warn('[Workspace] The printers could not be started:', error);
    });
  return () => void started.then((stop) => stop?.());
}
