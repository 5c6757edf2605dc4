/*
 * Lays out a list of actions in one row, with the first few as buttons and the remainder in an
 * action sheet opened by an ellipsis button. The caller's order therefore decides what stays in
 * sight. Both places read the same action objects, so a busy or disabled action is held back in
 * either. Nothing is remembered here; the split is worked out again on each render.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { IconButton } from '@/components/kit/IconButton';
import { showActionSheet } from '@/components/overlays/alerts';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export interface OverflowAction {
  id: string;
  label: string;
  icon: IconName;
  tone?: 'danger' | 'warning';
  busy?: boolean;
  disabled?: boolean;
  onPress: () => void;
}

interface OverflowActionRowProps {
  actions: readonly OverflowAction[];
  menuTitle: string;
  maxVisible?: number;
  moreAccessibilityLabel?: string;
}

/**
 * Keeps the order and leaves the input array as it was. Five actions with `maxVisible` 3 give
 * three visible and two in overflow; with three or fewer, `overflow` is empty and the row shows no
 * menu button.
 */
export function partitionOverflowActions<Action>(actions: readonly Action[], maxVisible: number) {
  return { visible: actions.slice(0, maxVisible), overflow: actions.slice(maxVisible) };
}

/** The first actions as buttons, and the rest behind a menu. */
export function OverflowActionRow({
  actions,
  menuTitle,
  maxVisible = 3,
  moreAccessibilityLabel = 'More actions',
}: OverflowActionRowProps) {
  const colors = useThemeColor();
  const { visible, overflow } = partitionOverflowActions(actions, maxVisible);
  // The sheet knows no warning style, so only 'danger' stands out there. A busy or disabled action
  // keeps its line but loses its handler, so choosing it runs nothing.
  const openMenu = () =>
    showActionSheet(menuTitle, undefined, [
      ...overflow.map(({ label, tone, busy, disabled, onPress }) => ({
        text: label,
        style: tone === 'danger' ? ('destructive' as const) : ('default' as const),
        onPress: busy || disabled ? undefined : onPress,
      })),
      { text: 'Cancel', style: 'cancel' },
    ]);
  return (
    <View style={styles.row}>
      {visible.map(({ id, label, icon, tone, busy, disabled, onPress }) => {
        // The tone doubles as a key of the theme colours, so a new tone needs a colour of the same
        // name.
        const color = colors[tone ?? 'primary'];
        return (
          <Pressable
            key={id}
            role="button"
            accessibilityLabel={label}
            accessibilityState={{ busy, disabled: busy || disabled }}
            disabled={busy || disabled}
            onPress={onPress}
            style={({ pressed }) => [
              styles.action,
              { backgroundColor: colors.surfaceMuted },
              pressed && { opacity: OPACITY.pressed },
              disabled && { opacity: OPACITY.disabled },
            ]}
          >
            {busy ? (
              <ActivityIndicator aria-hidden size={18} color={color} />
            ) : (
              <Icon name={icon} size={18} color={color} />
            )}
            <Text numberOfLines={1} style={[styles.label, { color }]}>
              {label}
            </Text>
          </Pressable>
        );
      })}
      {overflow.length ? (
        <IconButton icon="ellipsis-horizontal" label={moreAccessibilityLabel} onPress={openMenu} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  action: {
    flex: 1,
    minHeight: TOUCH_TARGET,
    padding: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: KIT_RADIUS.control,
  },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
});
