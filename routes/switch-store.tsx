/*
 * Reuses the sign-in feature's store selection screen, in its "switch" variant.
 */
import { StoreSelectionScreen } from '@/features/sign-in/outlets/StoreSelectionScreen';

export default function SwitchStoreScreen() {
  return <StoreSelectionScreen variant="switch" />;
}
