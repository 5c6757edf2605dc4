import { create } from 'zustand';

type Retry = () => void;

interface PrinterSetupPrompt {
  visible: boolean;
  /** The print that found no printer. */
  retry: Retry | null;
  /** A later request takes the place of one that still waits. */
  open(retry?: Retry | null): void;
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
  open: (retry = null) => set({ visible: true, retry }),
  close: () => set({ visible: false, retry: null }),
  finish: () => {
    const { retry } = get();
    set({ visible: false, retry: null });
    if (retry) setTimeout(retry, RETRY_DELAY_MS);
  },
}));
