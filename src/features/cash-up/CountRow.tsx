/*
 * Lays out one cash count: its title with the variance beside it, and smaller lines beneath for
 * the time, the counted and expected cash and, where it differs, the server's own expected figure.
 * The test behind that last line is exported, so the staff table can mark the same rows.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { CashUpRow } from '@/lib/cash-up/summary';
import { useThemeColor } from '@/theme/theme-store';
import { Variance } from './Variance';

/** The server knew of other cash than the device did: sales that hadn't reached one of them yet. */
export const serverDisagrees = (row: CashUpRow): boolean =>
  row.server_expected_cents !== null && row.server_expected_cents !== row.cash_expected_cents;

export function CountRow({ row, title, when }: { row: CashUpRow; title: string; when?: string }) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  // An absent `when` and a false third entry are filtered out before the join, so neither leaves a
  // blank line. The `?? 0` is only for the type, as serverDisagrees is false for null.
  const lines = [
    when,
    `Counted ${money(row.cash_counted_cents)} of ${money(row.cash_expected_cents)}`,
    serverDisagrees(row) && `The server expected ${money(row.server_expected_cents ?? 0)}`,
  ];
  return (
    <View style={styles.all}>
      <View style={styles.top}>
        <AppText variant="sm" weight="semiBold" style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        <Variance cents={row.cash_variance_cents} />
      </View>
      <Hint>{lines.filter(Boolean).join('\n')}</Hint>
    </View>
  );
}

const styles = StyleSheet.create({
  all: { flexGrow: 1, gap: 2 },
  top: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 12 },
});
