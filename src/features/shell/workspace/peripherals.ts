import { showWarningToast } from '@/components/overlays/toast';

/** Brings up the receipt printer, with the receipts that wait, and the customer's screen. The returned function ends that. */
export function startPeripherals(): () => void {
  const started = import('@/services/printing/printers')
    .then((printing) => {
      void printing.initializePrinterAutoConnect();
      return [printing.cleanupPrinterAutoConnect, printing.installCustomerDisplayMirror(showWarningToast)];
    })
    .catch((error) => {
      console.warn('[Workspace] The printers could not be started:', error);
      return [];
    });
  return () => {
    void started.then((stops) => {
      for (const stop of stops) stop();
    });
  };
}
