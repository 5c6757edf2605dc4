import { useOnlineReconnectStore } from '@/stores/online-reconnect-store';
import { isMidSale } from '@/stores/till';
import { useQuietOffer } from './use-quiet-offer';

/** Whether the screen offers to go online now. */
export function useOnlineOffer(pathname: string): boolean {
  const isOffered = useOnlineReconnectStore((state) => state.isOffered);
  return useQuietOffer(isOffered, pathname, isMidSale);
}
