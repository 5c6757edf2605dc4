import { create } from 'zustand';

type Retry = () => void;

/** How the waiting receipt gets out all the same. */
export interface WithoutPrinter {
  share(): void;
  print(): unknown;
  /** Whoever has chosen the browser's dialog for receipts isn't asked again. Labels ask: they want other paper. */
  isReceipt?: boolean;
}

interface PrinterSetupPrompt {
  visible: boolean;
  /** The print that found no printer. */
  retry: Retry | null;
  withoutPrinter: WithoutPrinter | null;
  /** A later request takes the place of one that still waits. */
  open(retry?: Retry | null, withoutPrinter?: WithoutPrinter | null): void;
  /** The person gave up. */
  close(): void;
  /** A printer is there now. */
  finish(): void;
}

/** The wizard has left the screen by then. */
const RETRY_DELAY_MS = 300;

/** The one request of the application to set up a receipt printer. */
export const usePrinterSetupPrompt = create<PrinterSetupPrompt>()((set, get) => ({
  visible: false,
  retry: null,
  withoutPrinter: null,
  open: (retry = null, withoutPrinter = null) => set({ visible: true, retry, withoutPrinter }),
  close: () => set({ visible: false, retry: null, withoutPrinter: null }),
  finish: () => {
    const { retry } = get();
    set({ visible: false, retry: null, withoutPrinter: null });
    if (retry) setTimeout(retry, RETRY_DELAY_MS);
  },
}));
