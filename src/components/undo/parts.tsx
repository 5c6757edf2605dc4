/*
 * Small text pieces and shared spacing that the undo steps are built from.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Passed on so that the steps can take it from here along with Label and layout.
 */
export { Hint };

/**
 * The keys are also the tones that InlineMessage accepts. Except for note, each is looked up as a
 * theme colour too, so a new key needs a colour of the same name.
 */
const ICONS = {
  note: 'information-circle-outline',
  danger: 'alert-circle-outline',
  success: 'checkmark-circle-outline',
} as const;

export function InlineMessage({
  text,
  tone = 'note',
  icon,
}: {
  text?: string | null;
  tone?: keyof typeof ICONS;
  icon?: IconName;
}) {
  const colors = useThemeColor();
  const color = tone === 'note' ? colors.neutral : colors[tone];
  // Callers may pass an optional note unchecked, since empty text shows nothing. The check stands
  // after useThemeColor because a hook has to run on every render.
  if (!text) return null;
  return (
    <View role={tone === 'danger' ? 'alert' : undefined} style={styles.message}>
      <Icon name={icon ?? ICONS[tone]} size={16} color={color} />
      <AppText variant="sm" style={[layout.fill, { color }]}>
        {text}
      </AppText>
    </View>
  );
}

export function Label({ children, strong, color }: { children: ReactNode; strong?: boolean; color?: string }) {
  const colors = useThemeColor();
  return (
    <AppText weight={strong ? 'semiBold' : 'regular'} style={[styles.line, { color: color ?? colors.neutralStrong }]}>
      {children}
    </AppText>
  );
}

export const layout = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  stack: { gap: 8 },
  fill: { flex: 1 },
});

const styles = StyleSheet.create({
  message: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  line: { fontVariant: ['tabular-nums'] },
});
