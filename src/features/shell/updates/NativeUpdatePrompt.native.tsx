import { hasOpenSale } from '@/stores/till';
import { useQuietOffer } from '../notices/use-quiet-offer';
import { useNativeUpdate } from './use-native-update';

/** Waits for the end of a sale: an update signs out, and the cart would go with the session. */
export function NativeUpdatePrompt({ pathname }: { pathname: string }) {
  const { showModal, UpdateModal } = useNativeUpdate();
  return useQuietOffer(showModal, pathname, hasOpenSale) ? <UpdateModal /> : null;
}
