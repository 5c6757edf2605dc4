/*
 * Draws one outlet as a pressable row: a picture, then the name over a line of facts and pills,
 * then a chevron or a spinner. It keeps no state of its own, so whoever renders it decides through
 * `isEntering` and `disabled` how the row looks and whether it reacts. `offlineAvailable` steers
 * both the picture and the first pill.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { MerchantStatusPill, StoreCardMapThumbnail } from '@/components/organisation/merchant-chrome';
import { StoreTileAvatar } from '@/components/outlets/StoreTileAvatar';
import { jobLabel } from '@/lib/access/job-roles';
import type { HubOutlet } from '@/services/access/merchants/merchant-records';
import { OPACITY } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Both kinds of picture get this one size, so the texts of neighbouring cards line up whichever
 * kind is drawn.
 */
const PICTURE = 68;

interface OutletCardProps {
  outlet: HubOutlet;
  /** "Open now" or "Last opened". */
  note?: string | null;
  /**
   * Swaps the chevron for a spinner and reports the card as busy. It doesn't stop presses by
   * itself; that is left to `disabled`.
   */
  isEntering: boolean;
  /**
   * Dims the card only while `isEntering` is false, so the outlet that is being opened keeps its
   * full strength among the dimmed others.
   */
  disabled: boolean;
  onPress: () => void;
}

export function OutletCard({ outlet, note, isEntering, disabled, onPress }: OutletCardProps) {
  const colors = useThemeColor();
  const { name, role, logoUrl, storeCode, offlineAvailable } = outlet;
  // A code of nothing but spaces ends up empty and is filtered out below like a missing one, so no
  // separator is left dangling: the label "Cashier" with the code " A1 " reads "Cashier · A1", and
  // without a code just "Cashier".
  const code = storeCode?.trim();
  return (
    <Pressable
      role="button"
      accessibilityLabel={`Open outlet ${name}`}
      accessibilityState={{ disabled, busy: isEntering }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.card,
        { backgroundColor: colors.surface, borderColor: hovered ? colors.primaryBorder : colors.surfaceBorder },
        pressed && styles.pressed,
        disabled && !isEntering && styles.disabled,
      ]}
    >
      {offlineAvailable && !logoUrl ? (
        <StoreCardMapThumbnail size={PICTURE} />
      ) : (
        <StoreTileAvatar name={name} logoUrl={logoUrl} size={PICTURE} />
      )}
      <View style={styles.texts}>
        <Text numberOfLines={2} style={[styles.name, { color: colors.neutralStrong }]}>
          {name}
        </Text>
        <Text numberOfLines={1} style={[styles.facts, { color: colors.neutral }]}>
          {[jobLabel(role), code].filter(Boolean).join(' · ')}
        </Text>
        <View style={styles.pills}>
          <MerchantStatusPill
            tone={offlineAvailable ? 'success' : 'warning'}
            label={offlineAvailable ? 'Offline ready' : 'Online only'}
          />
          {note ? <MerchantStatusPill tone="primary" label={note} /> : null}
        </View>
      </View>
      {isEntering ? (
        <ActivityIndicator size="small" color={colors.primary} accessibilityLabel="Opening" />
      ) : (
        <Icon name="chevron-forward" size={20} color={colors.neutralSubtle} />
      )}
    </Pressable>
  );
}

/**
 * `texts` takes the width that the picture and the trailing icon leave, and its `minWidth: 0` lets
 * it shrink below its content, so a long name is cut instead of pushing the icon out.
 */
const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    padding: 14,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
  },
  pressed: { opacity: OPACITY.pressedCard },
  disabled: { opacity: OPACITY.readOnly },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  facts: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, marginTop: 4 },
});
