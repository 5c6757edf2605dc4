import { create } from 'zustand';
import type { PrinterRecord, PrintJob } from '@/lib/printing/printer';

interface PrinterState {
  /** The saved printers have been read. */
  ready: boolean;
  printers: readonly PrinterRecord[];
  defaultPrinter: PrinterRecord | null;
  /** The printers that this tab has a link to. */
  connectedIds: readonly string[];
  /** In the order in which they would print. */
  jobs: readonly PrintJob[];
}

/** What screens show of the printers. The printing code writes it, and need not be loaded for it to be read. */
export const usePrinterStore = create<PrinterState>()(() => ({
  ready: false,
  printers: [],
  defaultPrinter: null,
  connectedIds: [],
  jobs: [],
}));
