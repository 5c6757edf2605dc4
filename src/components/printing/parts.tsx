/*
 * Holds the small shared pieces that the printer screens and the setup wizard are built from:
 * texts, an icon tile, a status line and common layouts. The components keep no state; they read
 * the theme's colors on rendering, so a change of theme recolors them. Sizes and gaps that do not
 * depend on the theme stay in static style sheets.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { IconButton } from '@/components/kit/IconButton';
import { Hint } from '@/components/kit/Words';
import type { PrinterType } from '@/lib/printing/printer';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** What the printer screens and sheets are drawn with. */

export const PRINTER_ICONS: Record<PrinterType, IconName> = {
  wifi: 'wifi',
  bluetooth: 'bluetooth',
  device: 'phone-portrait-outline',
  serial: 'print-outline',
  usb: 'print-outline',
};

export function Heading({ children }: { children: string }) {
  const color = useThemeColor().neutralStrong;
  return (
    <Text role="heading" aria-level={2} style={[styles.heading, { color }]}>
      {children}
    </Text>
  );
}

/**
 * A given color wins over the theme's strong neutral. The text is cut after two lines, and it may
 * shrink so that a badge or icon beside it keeps its room.
 */
export function Label({ children, color }: { children: ReactNode; color?: string }) {
  const colors = useThemeColor();
  return (
    <Text numberOfLines={2} style={[styles.label, { color: color ?? colors.neutralStrong }]}>
      {children}
    </Text>
  );
}

/**
 * Passed on so that the wizard's files can take all their texts from here.
 */
export { Hint };

export function SheetHead({ title, onClose }: { title: string; onClose: () => void }) {
  return (
    <View style={layout.row}>
      <View style={layout.fill}>
        <Heading>{title}</Heading>
      </View>
      <IconButton icon="close" label="Close" onPress={onClose} />
    </View>
  );
}

export function IconTile({ icon, color, background }: { icon: IconName; color?: string; background?: string }) {
  const colors = useThemeColor();
  return (
    <View style={[styles.tile, { backgroundColor: background ?? colors.primarySoft }]}>
      <Icon name={icon} size={20} color={color ?? colors.primary} />
    </View>
  );
}

/**
 * The state word comes first and the facts follow, so facts of '80mm' and 'Kitchen' give
 * "Connected · 80mm · Kitchen". With no facts the word stands alone, without a separator.
 */
export function ConnectionLine({ isConnected, facts }: { isConnected: boolean; facts: readonly string[] }) {
  const colors = useThemeColor();
  return (
    <View style={styles.status}>
      <View style={[styles.dot, { backgroundColor: isConnected ? colors.success : colors.warning }]} />
      <Hint>{[isConnected ? 'Connected' : 'Disconnected', ...facts].join(' · ')}</Hint>
    </View>
  );
}

/**
 * Shared with the wizard's files, unlike the styles below, which serve this module's components.
 */
export const layout = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  wrap: { flexDirection: 'row', alignItems: 'center', flexWrap: 'wrap', gap: 8 },
  stack: { gap: 12 },
  list: { gap: 8 },
  fill: { flex: 1, gap: 2 },
  grow: { flex: 1 },
});

const styles = StyleSheet.create({
  heading: { fontSize: FONT_SIZE.lg, fontWeight: '700' },
  label: { fontSize: FONT_SIZE.md, fontWeight: '600', flexShrink: 1 },
  tile: { width: 40, height: 40, borderRadius: KIT_RADIUS.control, alignItems: 'center', justifyContent: 'center' },
  status: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  dot: { width: 8, height: 8, borderRadius: 4 },
});
