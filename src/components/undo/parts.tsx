import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';

interface ChoiceRowProps {
  label: string;
  note?: string | null;
  selected: boolean;
  disabled?: boolean;
  accessibilityLabel?: string;
  onPress(): void;
}

export function ChoiceRow({ label, note, selected, disabled, accessibilityLabel = label, onPress }: ChoiceRowProps) {
  const colors = useThemeColor();
  const look = selected
    ? { borderColor: colors.primary, backgroundColor: colors.primarySoft }
    : { borderColor: colors.surfaceBorder, backgroundColor: disabled ? colors.surfaceMuted : colors.surface };
  return (
    <Pressable
      role="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ selected, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={[layout.row, styles.choice, look]}
    >
      <Icon
        name={disabled ? 'ban-outline' : selected ? 'radio-button-on' : 'radio-button-off'}
        size={22}
        color={selected ? colors.primary : colors.neutralSubtle}
      />
      <View style={layout.fill}>
        <AppText weight="semiBold" style={{ color: disabled ? colors.neutral : colors.neutralStrong }}>
          {label}
        </AppText>
        {note ? <Hint>{note}</Hint> : null}
      </View>
    </Pressable>
  );
}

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

export function Hint({ children }: { children: ReactNode }) {
  const colors = useThemeColor();
  return (
    <AppText variant="sm" style={{ color: colors.neutral }}>
      {children}
    </AppText>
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
  choice: {
    minHeight: 48,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  message: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  line: { fontVariant: ['tabular-nums'] },
});
