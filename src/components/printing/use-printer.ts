import { useEffect } from 'react';
import { isUnprintedJob, isWaitingJob, type PrinterRecord } from '@/lib/printing/printer';
import { usePrinterStore } from '@/stores/printer-store';

/** Formatters and transports are large, and a screen that only shows the printer's state opens without them. */
export async function loadPrinterService() {
  const { enhancedPrinterService } = await import('@/services/printing/printers');
  await enhancedPrinterService.initialize();
  return enhancedPrinterService;
}

const connect = async (printerId: string) => (await loadPrinterService()).connect(printerId);
const setDefaultPrinter = async (printerId: string) => (await loadPrinterService()).setDefaultPrinter(printerId);

/**
 * Gives whether the printer is back. All that waits is then on its way, also what has used up its attempts. For a printer
 * that the browser has forgotten, a tap opens its list.
 */
export async function reconnectPrinter({ id, metadata }: PrinterRecord): Promise<boolean> {
  const service = await loadPrinterService();
  const canChoose = metadata.transport === 'web-bluetooth';
  if (!(await service.connect(id)) && !(canChoose && (await service.pairWebBluetoothPrinter(id)))) return false;
  const { printQueue } = await import('@/services/printing/printers');
  printQueue.retryAll(id).catch((error) => console.warn('[PrintQueue] The queue did not run:', error));
  return true;
}

/** The saved printers, their links and the queue, as they are now. */
export function usePrinter() {
  const { connectedIds, ...state } = usePrinterStore();
  useEffect(() => {
    loadPrinterService().catch((error) => console.warn('[PrinterService] Could not be loaded:', error));
  }, []);
  return {
    ...state,
    pendingCount: state.jobs.filter(isWaitingJob).length,
    /** Also the job being tried, and those that have used up their attempts. */
    unprintedCount: state.jobs.filter(isUnprintedJob).length,
    isConnected: (printerId: string) => connectedIds.includes(printerId),
    connect,
    setDefaultPrinter,
  };
}
