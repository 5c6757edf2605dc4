import { apkUpdateService } from '@/services/device/app-updates/apk';
import { hasOpenSale } from '@/stores/till';
import { useQuietOffer } from '../notices/use-quiet-offer';
import { useNativeUpdate } from './use-native-update';

/** An update that has begun keeps its dialog, which is the only way to cancel it. */
const mustWait = () => hasOpenSale() && !apkUpdateService.isUpdating();

/** Waits for the end of a sale: an update signs out, and the cart would go with the session. */
export function NativeUpdatePrompt({ pathname }: { pathname: string }) {
  const { showModal, UpdateModal } = useNativeUpdate();
  return useQuietOffer(showModal, pathname, mustWait) ? <UpdateModal /> : null;
}
