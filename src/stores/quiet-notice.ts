import { isInDialog } from '@/platform/screen/open-modals';
import { type Notice, showNotice } from './notices';
import { isMidSale } from './till';
import { wasTouchedWithin } from './typed-work';

const SECOND_MS = 1000;

/**
 * Shows a notice that can wait: not in the middle of a sale, nor over its receipt. With `quietSeconds` the till has to be
 * left alone for so long first.
 */
export function showQuietNotice(notice: Pick<Notice, 'title' | 'message'> & Partial<Notice>, quietSeconds = 0): void {
  const wait = (left: number) => {
    const isBusy = isMidSale() || isInDialog() || (quietSeconds > 0 && wasTouchedWithin(SECOND_MS));
    if (!isBusy && left === 0) return void showNotice(notice);
    setTimeout(wait, SECOND_MS, isBusy ? quietSeconds : left - 1);
  };
  wait(quietSeconds);
}
