// No caller yet.

import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS, resolveBadgeColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { usePrinter } from './use-printer';

/**
 * Sides of the round button, from which its other measures follow: 32 gives an icon of 16 and a
 * dot of 8, 48 gives 24 and 12.
 */
const SIDES = { small: 32, normal: 40, large: 48 };

/**
 * Shared by the button and the badge, so that both show and speak the same state.
 */
function useDefaultPrinter() {
  const { defaultPrinter: printer, isConnected } = usePrinter();
  // Also false when there is no printer, so callers look at `printer` first to tell a missing one
  // from a disconnected one.
  const connected = printer !== null && isConnected(printer.id);
  // The drawing tells the connection by colour alone; these words carry it to a screen reader.
  const spoken = printer ? `${printer.name}, ${connected ? 'connected' : 'disconnected'}` : 'No printer';
  return { printer, connected, spoken };
}

/**
 * Shows the default printer as a filled icon with a coloured dot, or an outlined icon without one
 * when none is set. What a press opens is up to the caller.
 */
export function PrinterSwitcherButton({
  onPress,
  size = 'normal',
}: {
  onPress: () => void;
  size?: keyof typeof SIDES;
}) {
  const colors = useThemeColor();
  const { printer, connected, spoken } = useDefaultPrinter();
  const side = SIDES[size];
  // A quarter of the side. The warning colour means disconnected, never missing, since the dot is
  // drawn only for a printer that exists.
  const dot = { width: side / 4, height: side / 4, backgroundColor: connected ? colors.success : colors.warning };
  return (
    <Pressable
      role="button"
      accessibilityLabel={`Select printer: ${spoken}`}
      hitSlop={touchSlop(side)}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { width: side, height: side, backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
        pressed && { opacity: OPACITY.pressedIcon },
      ]}
    >
      <Icon
        name={printer ? 'print' : 'print-outline'}
        size={side / 2}
        color={printer ? colors.neutralStrong : colors.neutralSubtle}
      />
      {printer ? <View style={[styles.dot, dot]} /> : null}
    </Pressable>
  );
}

/**
 * A badge to look at, not to press. `compact` hides a printer's name but not the words 'No
 * printer', and the spoken label keeps the name either way.
 */
export function PrinterStatusBadge({ compact = false }: { compact?: boolean }) {
  const { printer, connected, spoken } = useDefaultPrinter();
  // Three states: neutral without a printer, success when connected, warning when not.
  const { background, foreground } = resolveBadgeColors(
    printer ? (connected ? 'success' : 'warning') : 'neutral',
    useThemeColor(),
  );
  return (
    <View role="img" accessibilityLabel={spoken} style={[styles.pill, { backgroundColor: background }]}>
      <Icon name={printer ? 'print' : 'print-outline'} size={16} color={foreground} />
      {printer && compact ? null : (
        <Text numberOfLines={1} style={[styles.name, { color: foreground }]}>
          {printer?.name ?? 'No printer'}
        </Text>
      )}
    </View>
  );
}

/**
 * The dot is placed absolutely in the button's top right corner, so it doesn't push the icon off
 * centre.
 */
const styles = StyleSheet.create({
  button: { borderRadius: KIT_RADIUS.pill, borderWidth: 1, alignItems: 'center', justifyContent: 'center' },
  dot: { position: 'absolute', top: 0, right: 0, borderRadius: KIT_RADIUS.pill },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 4,
    borderRadius: KIT_RADIUS.pill,
    paddingHorizontal: 8,
    paddingVertical: 4,
  },
  name: { fontSize: FONT_SIZE.sm, fontWeight: '600', flexShrink: 1 },
});
