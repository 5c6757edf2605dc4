import { withinTime } from '@/lib/async/time-limit';
import { useAuthStore } from '@/stores/auth-store';
import { hidePermissionDenied } from '@/stores/permission-denied-store';
import { getTill } from '@/stores/till';
import { releasePages } from '@/stores/typed-work';
import { keepPageFor } from '../navigation/deep-link-intent';

// All tabs of a browser share one sign-in. When it ends or changes in one of them, the others start anew from it.

/** Where the web build's secure store keeps who is signed in. */
export const CROSS_TAB_AUTH_USER_ID_KEY = 'qivo_secure_user_id';
export const CROSS_TAB_AUTH_TOKEN_KEY = 'qivo_secure_auth_token';

/** Signing out changes several entries in a row. */
const RELOAD_DELAY_MS = 50;

type StorageChange = Pick<StorageEvent, 'key' | 'oldValue' | 'newValue'>;

/** A renewed token belongs to the same session. */
export function decideCrossTabAuthAction({ key, oldValue, newValue }: StorageChange): 'reload' | 'ignore' {
  if (key === CROSS_TAB_AUTH_USER_ID_KEY) return (oldValue ?? '') === (newValue ?? '') ? 'ignore' : 'reload';
  if (key === CROSS_TAB_AUTH_TOKEN_KEY) return oldValue && !newValue ? 'reload' : 'ignore';
  return 'ignore';
}

/** However long it takes, the page goes. */
const PARK_LIMIT_MS = 2000;

/** The tab that signed out has paused or discarded the sale that it knew, which needn't be the one that is open here. */
async function parkOwnSale(): Promise<void> {
  const till = getTill();
  await till?.park(useAuthStore.getState().user?.id ?? null);
  till?.setStoreId(null);
  await till?.flush();
}

async function reloadPage(): Promise<void> {
  try {
    hidePermissionDenied();
    keepPageFor(useAuthStore.getState().user?.id);
    await withinTime(parkOwnSale(), PARK_LIMIT_MS, 'The open sale was not parked in time');
  } catch (error) {
    console.warn('[CrossTabAuth] The page goes anyway:', error);
  }
  releasePages();
  window.location.reload();
}

export function subscribeCrossTabAuthReload({ reload = reloadPage }: { reload?: () => void } = {}): () => void {
  if (typeof window === 'undefined' || typeof window.addEventListener !== 'function') return () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  const onChange = (change: StorageEvent) => {
    if (decideCrossTabAuthAction(change) === 'ignore') return;
    clearTimeout(timer);
    timer = setTimeout(reload, RELOAD_DELAY_MS);
  };
  window.addEventListener('storage', onChange);
  return () => {
    clearTimeout(timer);
    window.removeEventListener('storage', onChange);
  };
}
