import { AppText, type AppTextProps } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';

/** What names a card or a row. */
export function Label({ style, ...text }: AppTextProps) {
  return <AppText weight="semiBold" {...text} style={[{ color: useThemeColor().neutralStrong }, style]} />;
}

/** What explains it. */
export function Hint({ style, ...text }: AppTextProps) {
  return <AppText variant="sm" {...text} style={[{ color: useThemeColor().neutral }, style]} />;
}
