import type { ComponentProps } from 'react';
import { AppText } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';

const KINDS = {
  note: { variant: 'sm', weight: 'regular' },
  label: { variant: 'sm', weight: 'semiBold' },
  body: { variant: 'md', weight: 'regular' },
  strong: { variant: 'md', weight: 'semiBold' },
  title: { variant: 'lg', weight: 'bold' },
  hero: { variant: 'xl', weight: 'bold' },
} as const;

/** The few kinds of text that orders are set in. Figures line up in all of them. */
export function OrderText({
  as = 'body',
  style,
  ...props
}: ComponentProps<typeof AppText> & { as?: keyof typeof KINDS }) {
  const colors = useThemeColor();
  const color = as === 'note' || as === 'label' ? colors.neutral : colors.neutralStrong;
  return <AppText {...KINDS[as]} {...props} style={[{ color, fontVariant: ['tabular-nums'] }, style]} />;
}
