import { useEffectEvent } from 'react';
import { showWarningToast } from '@/components/overlays/toast';
import { passScanOn } from '@/platform/screen/shortcut-keys';
import { useScan } from './use-shortcut';

/** Whoever scans goes by the scanner's beep, and takes the article for sold. */
export function useUnsoldScans(): void {
  const tell = (code: string) =>
    showWarningToast(`${code} was not added. Scan it at the till, or into a search field.`);
  useScan(tell, { when: () => true, overDialogs: true, isFallback: true });
}

const LOOK_AGAIN_MS = 50;

/** What is scanned while a page is still on its way is meant for that page. */
export function useScansAhead(isOpening: () => boolean): void {
  // Asked anew each time: somebody who leaves meanwhile isn't kept waiting for the page that they left.
  const isStillOpening = useEffectEvent(isOpening);
  const hold = async (code: string) => {
    while (isStillOpening()) await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
    passScanOn(code);
  };
  useScan(hold, { when: isOpening });
}
