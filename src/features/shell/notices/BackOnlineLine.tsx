import { StatusBar, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from '@/components/Icon';
import { Pressable } from '@/components/Pressable';
import { Text } from '@/components/Text';
import { useOnlineReconnectStore } from '@/stores/online-reconnect-store';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** One line over the screens of a till that could be online again. It waits until somebody has a hand free for it. */
export function BackOnlineLine({ isTopmost }: { isTopmost: boolean }) {
  const colors = useThemeColor();
  const { top } = useSafeAreaInsets();
  const open = useOnlineReconnectStore((state) => state.open);
  // Some Android devices report no inset at all.
  const paddingTop = isTopmost ? top || (StatusBar.currentHeight ?? 0) : 0;
  return (
    <View
      role="status"
      style={[styles.line, { paddingTop, backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}
    >
      <Pressable
        role="button"
        onPress={open}
        style={({ pressed, hovered }) => [styles.offer, hovered && styles.hovered, pressed && styles.pressed]}
      >
        <Icon name="cloud-done-outline" size={20} color={colors.success} />
        <Text style={[styles.text, { color: colors.neutralStrong }]}>
          Back online. <Text style={[styles.action, { color: colors.primary }]}>Enter passcode to sync</Text>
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
