/** Brings the receipt printer online, and with it the receipts that wait. The returned function ends that. */
export function startPeripherals(): () => void {
  const started = import('@/services/printing/printers')
    .then((printing) => {
      void printing.initializePrinterAutoConnect();
      return printing.cleanupPrinterAutoConnect;
    })
    .catch((error) => console.warn('[Workspace] The printers could not be started:', error));
  return () => void started.then((stop) => stop?.());
}
