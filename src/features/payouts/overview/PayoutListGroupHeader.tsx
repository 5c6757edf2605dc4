/*
 * Draws the heading bar of one payment group: title and item count on the left, labelled sum on
 * the right. The count phrase and the formatted amount are each built once and used in both the
 * visible text and the spoken label, so the two can't drift apart.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import { formatCurrency } from '@/lib/money';
import { useThemeColor } from '@/theme/theme-store';

interface PayoutListGroupHeaderProps {
  title: string;
  count: number;
  sumCents: number;
  currencyCode: string;
  itemNoun?: string;
  sumLabel?: string;
  /**
   * Colours the sum alone. The title keeps the neutral colour under either tone.
   */
  sumTone?: 'warning' | 'neutral';
}

/** Payments of one state, with their sum. */
export function PayoutListGroupHeader({
  title,
  count,
  sumCents,
  currencyCode,
  itemNoun = 'item',
  sumLabel = 'Due',
  sumTone = 'warning',
}: PayoutListGroupHeaderProps) {
  const colors = useThemeColor();
  // The plural is itemNoun plus "s", so pass a noun with a regular plural. With the default noun,
  // 1 gives "1 item" and 0 gives "0 items".
  const counted = `${count} ${itemNoun}${count === 1 ? '' : 's'}`;
  const amount = formatCurrency(sumCents, currencyCode);
  return (
    <View
      role="heading"
      aria-level={2}
      aria-label={`${title}, ${counted}, ${sumLabel.toLowerCase()} ${amount}`}
      style={[styles.header, { backgroundColor: colors.surfaceAccent, borderColor: colors.surfaceBorder }]}
    >
      <View style={styles.fill}>
        <AppText variant="sm" weight="bold" style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        <Hint>{counted}</Hint>
      </View>
      <AppText
        variant="sm"
        weight="bold"
        style={[styles.sum, { color: sumTone === 'warning' ? colors.warningStrong : colors.neutralStrong }]}
      >
        {`${sumLabel} ${amount}`}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  fill: { flex: 1, minWidth: 0 },
  sum: { maxWidth: '50%', textAlign: 'right', fontVariant: ['tabular-nums'] },
});
