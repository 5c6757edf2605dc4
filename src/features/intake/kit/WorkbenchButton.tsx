/*
 * Gives the kit's button a size that follows the window and a one-line label of its own in the
 * text colour of the variant.
 */
import { Text } from '@/components/base/Text';
import { Button, resolveButtonColors } from '@/components/kit';
import type { ButtonProps } from '@/components/kit/Button';
import { useThemeColor } from '@/theme/theme-store';
import { useIsWide } from './wide';

/** The kit's button, smaller and lighter: a row of the sheet holds several. */
export function WorkbenchButton({ size, children, title, variant = 'primary', ...button }: ButtonProps) {
  const colors = useThemeColor();
  const isWide = useIsWide();
  // A size from the caller wins over the window's.
  const taken = size ?? (isWide ? 'sm' : 'md');
  const label = (
    <Text
      numberOfLines={1}
      style={{
        flexShrink: 1,
        fontWeight: '600',
        fontSize: taken === 'sm' ? 13 : 14,
        color: resolveButtonColors(variant, colors).text,
      }}
    >
      {title}
    </Text>
  );
  // Children take the place of the label, while the title is still handed to the button.
  return (
    <Button {...button} title={title} variant={variant} size={taken}>
      {children ?? (title ? label : null)}
    </Button>
  );
}
