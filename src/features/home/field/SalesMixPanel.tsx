/*
 * Draws the week's sales as rows of a label, an amount and a meter, keeping at most six slices by
 * name and folding what is left into one closing row. The incoming order decides which slices keep
 * their own row, because nothing is sorted here. Meters measure against salesMix.totalCents, so
 * 5000 of 20000 fills 25 percent, and a total of zero or less gives 0 instead of a division by
 * zero.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { FieldHomeModel } from '@/lib/field/home-model';
import { useThemeColor } from '@/theme/theme-store';
import { HomeCard } from '../HomeCard';
import { Meter } from './Meter';

const MOST_SHELVES = 6;

export function SalesMixPanel({ salesMix }: Pick<FieldHomeModel, 'salesMix'>) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  if (salesMix.slices.length === 0) return null;
  const shown = salesMix.slices.slice(0, MOST_SHELVES);
  // With eight slices whose last two hold 300 and 200 this is 500; with six or fewer there is
  // nothing to add and it stays 0, which leaves the extra row out.
  const rest = salesMix.slices.slice(MOST_SHELVES).reduce((sum, slice) => sum + slice.amountCents, 0);
  const rows = rest === 0 ? shown : [...shown, { id: 'rest', label: 'The rest', amountCents: rest }];
  return (
    <HomeCard title="What sold" aside="This week">
      {rows.map(({ id, label, amountCents }) => (
        <View key={id} style={styles.row}>
          <View style={styles.line}>
            <AppText variant="sm" numberOfLines={1} style={[styles.label, { color: colors.neutralStrong }]}>
              {label}
            </AppText>
            <AppText variant="sm" weight="semiBold" style={[styles.digits, { color: colors.neutralStrong }]}>
              {money(amountCents)}
            </AppText>
          </View>
          <Meter percent={salesMix.totalCents > 0 ? (amountCents / salesMix.totalCents) * 100 : 0} />
        </View>
      ))}
    </HomeCard>
  );
}

const styles = StyleSheet.create({
  row: { gap: 6 },
  line: { flexDirection: 'row', justifyContent: 'space-between', gap: 12 },
  label: { flex: 1 },
  digits: { fontVariant: ['tabular-nums'] },
});
