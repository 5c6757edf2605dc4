import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { LinkRow } from '@/components/kit/LinkRow';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { MoneyInChequePipeline } from '@/lib/reports/money-in/types';
import type { DashboardStats } from '@/services/reports/dashboard';
import { HomeCard } from './HomeCard';
import { countOf } from './words';

interface OwedCardProps {
  stats: DashboardStats | undefined;
  cheques: MoneyInChequePipeline | undefined;
  wholeShop: boolean;
}

/** Money that is still to come, whatever the period. */
export function OwedCard({ stats, cheques, wholeShop }: OwedCardProps) {
  const { money } = useOutletMoney();
  return (
    <HomeCard title="Still to come" aside="As of now">
      <View style={styles.rows}>
        <LinkRow
          icon="people-outline"
          label="Customers owe"
          hint={stats ? countOf(stats.totalDebtors, 'customer') : '—'}
          figure={stats && money(stats.totalOutstandingDebt)}
          onPress={() => router.push('/(tabs)/debtors-report')}
        />
        <LinkRow
          icon="document-text-outline"
          label="Open cheques"
          hint={cheques ? `${cheques.issuedCount} issued · ${cheques.depositedCount} deposited` : '—'}
          figure={cheques && money(cheques.totalCents)}
          onPress={() => router.push(`/(tabs)/cheques-report?filter=open${wholeShop ? '' : '&scope=own'}`)}
        />
      </View>
    </HomeCard>
  );
}

const styles = StyleSheet.create({ rows: { gap: 4 } });
