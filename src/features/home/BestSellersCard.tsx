import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatCount } from '@/lib/text/count';
import type { DashboardStats } from '@/services/reports/dashboard';
import { useThemeColor } from '@/theme/theme-store';
import { HomeCard, Note } from './HomeCard';

export function BestSellersCard({ products }: { products: DashboardStats['topProducts'] | undefined }) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const ink = { color: colors.neutralStrong };
  return (
    <HomeCard title="Best sellers" aside="By quantity">
      {products?.length === 0 ? <Note>What sells most will show here.</Note> : null}
      {products?.map(({ id, name, imageUrl, quantity, quantityLabel, unit, revenue }) => (
        <View key={id} style={styles.row}>
          <ProductListThumb name={name} seed={id} imageUrl={imageUrl} size={44} />
          <View style={styles.words}>
            <AppText variant="sm" weight="medium" numberOfLines={2} style={ink}>
              {name}
            </AppText>
            <Note>{quantityLabel ?? [formatCount(quantity), unit ?? 'sold'].join(' ')}</Note>
          </View>
          <AppText variant="sm" weight="semiBold" style={[styles.figure, ink]}>
            {money(revenue)}
          </AppText>
        </View>
      ))}
    </HomeCard>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1 },
  figure: { fontVariant: ['tabular-nums'] },
});
