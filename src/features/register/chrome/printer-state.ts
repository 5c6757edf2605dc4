import type { ToastOptions } from '@/components/overlays/toast';
import { usePrinter } from '@/components/printing/use-printer';

export const LONG_AT_TOP: ToastOptions = { duration: 'long', position: 'top' };

export const receiptCount = (count: number, kind = ''): string => `${count} ${kind}receipt${count === 1 ? '' : 's'}`;

/** The till's printer as it is now. A terminal's own is always there. */
export function useTillPrinter() {
  const { defaultPrinter: printer, printers, isConnected, unprintedCount: waiting } = usePrinter();
  const connected = printer !== null && (printer.type === 'device' || isConnected(printer.id));
  return { printer, connected, waiting, hasOthers: printers.length > 1 };
}
