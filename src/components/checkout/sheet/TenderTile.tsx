/*
 * Draws one way to pay as a pressable tile with an icon, a title, a hint and, where given, the key
 * that chooses it. It holds no state: the list decides what is marked or disabled and what a press
 * does. A wide window sets the parts in a row, a phone stacks them.
 */
import type { Ref } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useCompactPaymentScreen } from '@/components/payments/use-compact-payment-screen';
import { KeyCap } from '@/components/shortcuts';
import { OPACITY, rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import type { CheckoutTenderOption } from './tender-looks';

interface TenderTileProps {
  tender: CheckoutTenderOption;
  /** The key that chooses it. */
  keyLabel?: string;
  /**
   * Swaps the tile to accent colours and turns off the hover and press highlight, which would
   * otherwise paint over them.
   */
  isMarked?: boolean;
  /**
   * Blocks the press and fades the tile, which stays visible in its place.
   */
  disabled?: boolean;
  onPress(): void;
  /**
   * Passed on to the Pressable, so the list can move focus to this tile.
   */
  ref?: Ref<View>;
}

export function TenderTile({ tender, keyLabel, isMarked = false, disabled = false, onPress, ref }: TenderTileProps) {
  const colors = useThemeColor();
  // The minimum height applies only to the wide layout; stacked tiles are as tall as their
  // content.
  const { tenderTileMinHeight, isTablet } = useCompactPaymentScreen();
  return (
    <Pressable
      ref={ref}
      role="button"
      accessibilityLabel={tender.title ?? tender.id}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.tile,
        isTablet ? [styles.beside, { minHeight: tenderTileMinHeight }] : styles.stacked,
        {
          backgroundColor: isMarked ? colors.surfaceAccent : colors.surface,
          borderColor: isMarked ? colors.primary : colors.surfaceBorder,
        },
        (pressed || hovered) && !isMarked && rowHighlight(colors),
        disabled && { opacity: OPACITY.disabled },
      ]}
    >
      <View style={[styles.badge, { backgroundColor: isMarked ? colors.primary : colors.primarySoft }]}>
        <Icon
          name={tender.icon ?? 'wallet-outline'}
          size={22}
          color={isMarked ? colors.primaryOnSurface : colors.primary}
        />
      </View>
      <View style={isTablet && styles.words}>
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          {tender.title ?? tender.id}
        </AppText>
        <Hint>{tender.subtitle}</Hint>
      </View>
      {keyLabel ? <KeyCap label={keyLabel} /> : null}
    </Pressable>
  );
}

/** Two tiles a row. */
export const tenderGrid = StyleSheet.create({ grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 } }).grid;

/**
 * Two bases of 40% fit in a row and a third would need 120%, so it wraps. flexGrow then shares out
 * the spare width, and an odd last tile fills its whole row.
 */
const styles = StyleSheet.create({
  tile: { flexGrow: 1, flexBasis: '40%', padding: 12, borderWidth: 1, borderRadius: KIT_RADIUS.card },
  beside: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 20 },
  stacked: { gap: 8 },
  badge: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: KIT_RADIUS.control },
  words: { flex: 1 },
});
