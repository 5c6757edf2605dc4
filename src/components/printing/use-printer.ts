import { useEffect } from 'react';
import { isUnprintedJob, isWaitingJob } from '@/lib/printing/printer';
import { usePrinterStore } from '@/stores/printer-store';

/** Formatters and transports are large, and a screen that only shows the printer's state opens without them. */
export async function loadPrinterService() {
  const { enhancedPrinterService } = await import('@/services/printing/printers');
  await enhancedPrinterService.initialize();
  return enhancedPrinterService;
}

const connect = async (printerId: string) => (await loadPrinterService()).connect(printerId);
const setDefaultPrinter = async (printerId: string) => (await loadPrinterService()).setDefaultPrinter(printerId);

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
