/*
 * Draws the way from page to page: an arrow at either end and, between them, page numbers or a
 * short text. Arrows and numbers come from the same `step` helper, which aims each button at a
 * target page and passes that page to `onChange`. The current page is the caller's to keep, so
 * nothing moves until a new `page` comes in.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { OPACITY, rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { pageMarks } from './page-marks';

/** As many as a phone holds between the arrows. */
const PHONE_MARKS = 5;

interface PagerProps {
  /**
   * Counts from 1, up to and including `pageCount`.
   */
  page: number;
  pageCount: number;
  onChange(page: number): void;
}

/** Under a list that has more than one page. */
export function Pager({ page, pageCount, onChange }: PagerProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  // The hooks stand above this return because React needs the same hooks in the same order at each
  // render, also when the count passes from one page to two.
  if (pageCount <= 1) return null;
  const step = (label: string, to: number, face: ReactNode, selected?: boolean) => {
    // This stops the arrows at both ends. On page 1 the back arrow aims at 0, and on page 5 of 5
    // the next arrow aims at 6, so both are disabled.
    const disabled = to < 1 || to > pageCount;
    return (
      <Pressable
        key={label}
        role="button"
        accessibilityLabel={label}
        accessibilityState={{ selected, disabled }}
        disabled={disabled}
        onPress={() => onChange(to)}
        style={({ pressed, hovered }) => [
          styles.step,
          (pressed || hovered) && rowHighlight(colors),
          selected && { backgroundColor: colors.primarySoft },
          disabled && styles.disabled,
        ]}
      >
        {face}
      </Pressable>
    );
  };
  // Only the gaps bring a key, as they stand directly in the mapped array. Their key holds their
  // position, so two gaps in one bar stay apart.
  const words = (text: string, key?: string) => (
    <AppText key={key} variant="sm" weight="semiBold" style={{ color: colors.neutralStrong }}>
      {text}
    </AppText>
  );
  // On a phone, 5 pages still get their marks, while 6 pages turn into a text such as "Page 2 of
  // 6".
  return (
    <View style={styles.bar}>
      {step('Previous page', page - 1, <Icon name="chevron-back" size={18} color={colors.neutralStrong} />)}
      {isMobile && pageCount > PHONE_MARKS
        ? words(`Page ${page} of ${pageCount}`)
        : pageMarks(page, pageCount).map((mark, at) =>
            mark === 'gap' ? words('…', `gap ${at}`) : step(`Page ${mark}`, mark, words(`${mark}`), mark === page),
          )}
      {step('Next page', page + 1, <Icon name="chevron-forward" size={18} color={colors.neutralStrong} />)}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'center' },
  step: {
    minWidth: TOUCH_TARGET,
    minHeight: TOUCH_TARGET,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: KIT_RADIUS.control,
  },
  disabled: { opacity: OPACITY.disabled },
});
