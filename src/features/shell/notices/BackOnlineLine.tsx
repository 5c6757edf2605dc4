/*
 * Fills the shared offer line with the icon and words for a till that can reconnect. A press runs
 * the reconnect store's own open action; whether the line shows is left to the parent.
 */
import { useOnlineReconnectStore } from '@/stores/online-reconnect-store';
import { useThemeColor } from '@/theme/theme-store';
import { OfferLine } from './OfferLine';

/** For a till that could be online again. */
export function BackOnlineLine({ isTopmost }: { isTopmost: boolean }) {
  const colors = useThemeColor();
  const open = useOnlineReconnectStore((state) => state.open);
  return (
    <OfferLine
      isTopmost={isTopmost}
      icon="cloud-done-outline"
      iconColor={colors.success}
      text="Back online."
      action="Enter passcode to sync"
      onPress={open}
    />
  );
}
