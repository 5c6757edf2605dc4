/*
 * Words the shared offer line for a waiting version and passes the press straight on to the
 * caller, keeping no state itself.
 */
import { useThemeColor } from '@/theme/theme-store';
import { OfferLine } from './OfferLine';

export function NewVersionLine({ isTopmost, onPress }: { isTopmost: boolean; onPress: () => void }) {
  const colors = useThemeColor();
  return (
    <OfferLine
      isTopmost={isTopmost}
      icon="sparkles-outline"
      iconColor={colors.primary}
      text="A new version is ready."
      action="Update now"
      onPress={onPress}
    />
  );
}
