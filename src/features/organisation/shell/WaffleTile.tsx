/*
 * Draws a single large tile with an icon, a count and a label of up to two lines, and sets the
 * measure that makes a wrapping row hold three of them. The tile keeps no state: its data and its
 * press handler arrive together in one object, which the tile menu builds anew on each render.
 */
import { StyleSheet, View } from 'react-native';
import { CountBadge } from '@/components/badges/CountBadge';
import type { IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { VanOrIonicon } from '@/components/organisation/navigation/VanOrIonicon';
import { OPACITY } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export interface Tile {
  /**
   * Serves twice: as the React key in the grid and as `chromeKey` for the icon, so renaming one
   * may affect the picture.
   */
  key: string;
  label: string;
  icon: IconName;
  onPress: () => void;
  badge?: number;
  disabled?: boolean;
}

/** One entry of the tile menu. */
export function WaffleTile({ tile }: { tile: Tile }) {
  const colors = useThemeColor();
  // A missing badge counts as 0 and a missing `disabled` as false, so most tiles need neither.
  const { key, label, icon, badge = 0, disabled = false, onPress } = tile;
  // The count is added to the spoken label, as in "Invitations, 3", and left out at 0.
  return (
    <Pressable
      role="button"
      accessibilityLabel={badge > 0 ? `${label}, ${badge}` : label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.tile,
        {
          backgroundColor: pressed || hovered ? colors.surfaceHighlight : colors.surfaceMuted,
          borderColor: colors.surfaceBorder,
        },
        disabled && styles.disabled,
      ]}
    >
      <View>
        <VanOrIonicon chromeKey={key} name={icon} size={26} color={colors.neutralStrong} />
        <CountBadge count={badge} style={styles.badge} />
      </View>
      <Text numberOfLines={2} style={[styles.label, { color: colors.neutralStrong }]}>
        {label}
      </Text>
    </Pressable>
  );
}

/**
 * Three bases of 30% and two gaps fit a row, while a fourth tile wraps. In a row 360 wide, three
 * tiles grow to about 114.7 each, and a lone last one stops at 115.9, so the columns nearly line
 * up.
 */
const styles = StyleSheet.create({
  tile: {
    // Three in a row, also where the last row has fewer.
    flexBasis: '30%',
    flexGrow: 1,
    maxWidth: '32.2%',
    minHeight: 92,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingVertical: 8,
    // The longest single word just fits on a narrow phone.
    paddingHorizontal: 4,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
  },
  badge: { position: 'absolute', top: -8, left: 16 },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600', textAlign: 'center' },
  disabled: { opacity: OPACITY.disabled },
});
