/*
 * Gives a function that takes a waiting new version in the browser, or null when there is nothing
 * to offer. useQuietOffer keeps the offer from coming or going on a screen with an open sale. A
 * press then passes three gates in turn: nothing blocks the update, the user agrees, and the
 * session may end. Saying "Later" hides the offer for as long as the hook stays mounted.
 */
import { useState } from 'react';
import { mayEndSession } from '@/components/navigation/may-end-session';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { useUpdateInfo } from '@/components/status/use-app-update-status';
import { messageOr } from '@/lib/values/error-message';
import { isWebBrowser } from '@/platform/app/runtime';
import { blocksUpdate, FINISH_SALE_TITLE, getUpdateAdapter, OPEN_SALE_TEXT } from '@/services/device/app-updates';
import { useAuthStore } from '@/stores/auth-store';
import { hasOpenSale } from '@/stores/till';
import { useQuietOffer } from './use-quiet-offer';

/** In a browser a new version is there already, and needs only a page that is loaded anew. Null while none is offered. */
export function useUpdateOffer(pathname: string): (() => void) | null {
  const info = useUpdateInfo();
  const [isPostponed, setIsPostponed] = useState(false);
  const isReady = isWebBrowser() && (info?.updateAvailable ?? false);
  const isOffered = useQuietOffer(isReady && !isPostponed, pathname, hasOpenSale);

  const take = async () => {
    // Asked again at the press, since a sale may have begun after the offer appeared and the offer
    // stays in place then.
    if (blocksUpdate()) return showAlert(FINISH_SALE_TITLE, OPEN_SALE_TEXT);
    // The next start brings it in any case.
    if (!(await isAgreed())) setIsPostponed(true);
    else if (await mayEndSession()) await getUpdateAdapter().applyUpdate();
  };
  // The catch covers the whole chain, so a failure in the question or the session check ends in
  // the toast too.
  return isOffered
    ? () => void take().catch((error) => showErrorToast(messageOr(error, 'Could not start the update.')))
    : null;
}

async function isAgreed(): Promise<boolean> {
  // Signed out, there is no session to lose, so nothing is asked. The state is read at the press
  // and not at the last render.
  if (!useAuthStore.getState().isAuthenticated) return true;
  return confirm('Update Vesk POS?', 'It takes a few seconds. You sign in again afterwards.', {
    confirmText: 'Update',
    cancelText: 'Later',
  });
}
