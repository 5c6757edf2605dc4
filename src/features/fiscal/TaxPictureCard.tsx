/*
 * Shows the unstamped sum large, a two-part bar of stamped against unstamped money, and the
 * figures behind them. The sums arrive ready made in cents; nothing is added up here, only
 * formatted in the outlet's currency.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card, KIT_RADIUS } from '@/components/kit';
import { FISCAL_INBOX_BOOKS_DISCLAIMER, type FiscalTaxPicture } from '@/lib/fiscal/inbox';
import { formatCurrency } from '@/lib/money';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** How much of the money collected has its stamp. */
export function TaxPictureCard({ picture, currencyCode }: { picture: FiscalTaxPicture; currencyCode?: string | null }) {
  const colors = useThemeColor();
  // The label serves as the React key, so it must differ from row to row. The const assertion
  // keeps each entry a pair of label and cents, which the map below takes apart.
  const rows = [
    ['Sales collected', picture.collected_cents],
    ['Refunds', picture.refunds_cents],
    ['Credit notes', picture.credit_notes_cents],
    ['Net collected', picture.net_collected_cents],
    ['Stamped', picture.stamped_cents],
  ] as const;
  // Shared by the heading, the row labels and the disclaimer, so that they stay equally muted.
  const quiet = [styles.small, { color: colors.neutral }];
  // The two parts of the bar grow in proportion to their cents: 7500 stamped and 2500 unstamped
  // fill three quarters and one quarter. When both are 0 neither part grows and only the track's
  // border colour is seen. The bar is hidden from screen readers, as the same amounts stand in
  // words around it.
  return (
    <Card style={styles.card}>
      <View>
        <Text role="heading" aria-level={2} style={quiet}>
          Unstamped remainder
        </Text>
        <Text style={[styles.figure, { color: colors.neutralStrong }]}>
          {formatCurrency(picture.unstamped_cents, currencyCode)}
        </Text>
      </View>
      <View aria-hidden style={[styles.bar, { backgroundColor: colors.surfaceBorder }]}>
        <View style={{ flexGrow: Math.max(0, picture.stamped_cents), backgroundColor: colors.success }} />
        <View style={{ flexGrow: picture.unstamped_cents, backgroundColor: colors.warning }} />
      </View>
      <View style={styles.rows}>
        {rows.map(([label, cents]) => (
          <View key={label} style={styles.row}>
            <Text style={quiet}>{label}</Text>
            <Text style={[styles.amount, { color: colors.neutralStrong }]}>{formatCurrency(cents, currencyCode)}</Text>
          </View>
        ))}
      </View>
      <Text style={quiet}>{FISCAL_INBOX_BOOKS_DISCLAIMER}</Text>
    </Card>
  );
}

/**
 * Tabular digits have equal widths, which lines the amounts up from row to row.
 */
const styles = StyleSheet.create({
  card: { gap: 16 },
  small: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  figure: { fontSize: FONT_SIZE.xl, fontWeight: '700' },
  bar: { flexDirection: 'row', height: 8, overflow: 'hidden', borderRadius: KIT_RADIUS.pill },
  rows: { gap: 8 },
  row: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 12 },
  amount: { fontSize: FONT_SIZE.sm, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
