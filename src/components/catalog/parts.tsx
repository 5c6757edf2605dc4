import { StyleSheet } from 'react-native';
import { AppText, type AppTextProps } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';

export function Strong({ style, ...text }: AppTextProps) {
  return <AppText weight="semiBold" {...text} style={[{ color: useThemeColor().neutralStrong }, style]} />;
}

export function Body({ style, ...text }: AppTextProps) {
  return <AppText {...text} style={[{ color: useThemeColor().neutralStrong }, style]} />;
}

export function Hint({ style, ...text }: AppTextProps) {
  return <AppText variant="sm" {...text} style={[{ color: useThemeColor().neutral }, style]} />;
}

export const layout = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  stack: { gap: 12 },
  tight: { gap: 8 },
  fill: { flex: 1, minWidth: 0 },
  end: { alignItems: 'flex-end' },
  figure: { fontVariant: ['tabular-nums'] },
});
