import { showWarningToast } from '@/components/overlays/toast';
import { bindScan, passScanOn } from '@/platform/screen/shortcut-keys';
import { useScan } from './use-shortcut';

/** Whoever scans goes by the scanner's beep, and takes the article for sold. */
export function useUnsoldScans(): void {
  const tell = (code: string) =>
    showWarningToast(`${code} was not added. Scan it at the till, or into a search field.`);
  useScan(tell, { when: () => true, overDialogs: true, isFallback: true });
}

const LOOK_AGAIN_MS = 50;

const passOnAfter = (isOpening: () => boolean) => async (code: string) => {
  while (isOpening()) await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
  passScanOn(code);
};

/** What is scanned while a page is still on its way is meant for that page. */
export const useScansAhead = (isOpening: () => boolean): void => useScan(passOnAfter(isOpening), { when: isOpening });

/** The same from the press that leads there, while the last page still stands. The returned function ends it. */
export const keepScansFor = (isOpening: () => boolean): (() => void) =>
  bindScan({
    take: passOnAfter(isOpening),
    isListening: isOpening,
    overDialogs: false,
    fromEmptyFields: false,
    isFallback: false,
  });
