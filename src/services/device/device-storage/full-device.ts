import { onNoRoom } from '@/platform/storage/no-room';
import { showQuietNotice } from '@/stores/quiet-notice';

const QUIET_SECONDS = 10;
const AGAIN_MS = 30 * 60_000;

let isTold = false;

/** A browser without room may throw its files away once it is closed, sales among them. An open page can still send them. */
export function warnOfFullDevice(): void {
  const tellAgainLater = () => {
    setTimeout(() => {
      isTold = false;
    }, AGAIN_MS);
  };
  onNoRoom(() => {
    if (isTold) return;
    isTold = true;
    const notice = {
      title: 'No room left for Vesk POS',
      message: 'Connect to the internet and free some space. Keep Vesk POS open until your sales are sent.',
      buttons: [{ text: 'OK', onPress: tellAgainLater }],
    };
    showQuietNotice(notice, QUIET_SECONDS);
  });
}
