/*
 * Shows the outlet selection screen and passes it no props.
 */
import { StoreSelectionScreen } from '@/features/sign-in/outlets/StoreSelectionScreen';

export default function StoreSelectionRoute() {
  return <StoreSelectionScreen />;
}
