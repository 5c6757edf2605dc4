/*
 * Draws a strip whose whole row is one button: icon, sentence, coloured action and chevron. The
 * callers give the words, the icon and the handler, so it keeps no state of its own. Only the
 * topmost strip pads itself down from the edge of the device; any other begins flush under the
 * notice before it.
 */
import { StatusBar, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface OfferLineProps {
  /**
   * At most one notice of the stack gets true; a second would leave an empty gap as high as the
   * status bar.
   */
  isTopmost: boolean;
  icon: IconName;
  iconColor: string;
  text: string;
  action: string;
  onPress: () => void;
}

/** One line over the screens with something to do. It waits until somebody has a hand free for it. */
export function OfferLine({ isTopmost, icon, iconColor, text, action, onPress }: OfferLineProps) {
  const colors = useThemeColor();
  // An inset of 0 counts as none below, hence `||` there: with top 0 and a status bar of 24 the
  // padding is 24, with top 32 it is 32. The status bar height is known on Android alone, so
  // elsewhere it ends at 0.
  const { top } = useSafeAreaInsets();
  // Some Android devices report no inset at all.
  const paddingTop = isTopmost ? top || (StatusBar.currentHeight ?? 0) : 0;
  return (
    <View
      role="status"
      style={[styles.line, { paddingTop, backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}
    >
      <Pressable
        role="button"
        onPress={onPress}
        style={({ pressed, hovered }) => [styles.offer, hovered && styles.hovered, pressed && styles.pressed]}
      >
        <Icon name={icon} size={20} color={iconColor} />
        <Text style={[styles.text, { color: colors.neutralStrong }]}>
          {text} <Text style={[styles.action, { color: colors.primary }]}>{action}</Text>
        </Text>
        <Icon name="chevron-forward" size={18} color={colors.primary} />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  line: { borderBottomWidth: 1 },
  offer: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 16,
    paddingVertical: 6,
    outlineOffset: -3,
  },
  text: { flexShrink: 1, fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  action: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  hovered: { opacity: OPACITY.hovered },
  pressed: { opacity: OPACITY.pressed },
});
