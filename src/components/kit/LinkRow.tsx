/*
 * Lays out icon, words and figure in one row, and makes it a button only when there is an
 * `onPress`. The content is built once and put into either a plain `View` or a `Pressable`, so
 * both forms share their layout and differ in chevron, highlight and spoken state.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { Hint } from './Words';

interface LinkRowProps {
  icon?: IconName;
  label: string;
  hint?: string;
  figure?: string;
  /** Without it the row only tells. */
  onPress?: () => void;
  accessibilityLabel?: string;
  disabled?: boolean;
}

/** A line in a card that leads to what stands behind its figure. */
export function LinkRow({ icon, label, hint, figure, onPress, accessibilityLabel, disabled }: LinkRowProps) {
  const colors = useThemeColor();
  const isStacked = useUiDensity().stackTitleAndPrice;
  // An empty string counts as no figure, while "0" is a filled string and still shows. The element
  // is built once and placed in one of two spots: under the label when stacked, else at the row's
  // end.
  const amount = figure ? (
    <AppText variant="sm" weight="semiBold" style={[styles.figure, { color: colors.neutralStrong }]}>
      {figure}
    </AppText>
  ) : null;
  const content = (
    <>
      {icon ? <Icon name={icon} size={20} color={colors.neutral} /> : null}
      <View style={styles.words}>
        <AppText variant="sm" weight="medium" style={{ color: colors.neutralStrong }}>
          {label}
        </AppText>
        {hint ? <Hint>{hint}</Hint> : null}
        {isStacked ? amount : null}
      </View>
      {isStacked ? null : amount}
      {onPress ? <Icon name="chevron-forward" size={16} color={colors.neutral} /> : null}
    </>
  );
  // `disabled` and `accessibilityLabel` matter only past this point, as the plain row makes no use
  // of them.
  if (!onPress) return <View style={styles.row}>{content}</View>;
  return (
    <Pressable
      role="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed, hovered }) => [styles.row, (pressed || hovered) && rowHighlight(colors)]}
    >
      {content}
    </Pressable>
  );
}

/**
 * The negative margin and the padding of 8 cancel out: the words stay in line with what stands
 * around the row, while the highlight reaches 8 further on both sides.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    marginHorizontal: -8,
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: 8,
  },
  words: { flex: 1 },
  figure: { fontVariant: ['tabular-nums'] },
});
