import { showWarningToast } from '@/components/overlays/toast';
import { REGISTER_HREF } from '@/lib/landing/routes';
import { pathsMatch } from '@/lib/navigation/paths';
import { getObservedPathname } from '@/stores/navigation';
import { useScan } from './use-shortcut';

/** Whoever scans goes by the scanner's beep, and takes the article for sold. */
export function useUnsoldScans(): void {
  const tell = (code: string) => {
    const isOpening = pathsMatch(getObservedPathname(), REGISTER_HREF);
    const way = isOpening
      ? 'The till is still opening: scan it again.'
      : 'Scan it at the till, or into a search field.';
    showWarningToast(`${code} was not added. ${way}`);
  };
  useScan(tell, { when: () => true, overDialogs: true, isFallback: true });
}
