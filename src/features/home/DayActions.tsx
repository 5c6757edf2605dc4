import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Icon, type IconName } from '@/components/base/Icon';
import { useEndShiftVisible } from '@/components/cash-up/use-end-shift';
import { Button } from '@/components/kit';
import { showCashierDayBar } from '@/lib/cash-up/cashier-day';
import { CASH_UP_HREF } from '@/lib/navigation/route-tables';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';

/** The ways to end the day that are this person's. */
export function DayActions({ storeId, fill }: { storeId: string; fill: boolean }) {
  const colors = useThemeColor();
  const userId = useAuthStore((state) => state.user?.id);
  const { can, role } = usePermission(storeId);
  const showEndShift = useEndShiftVisible({ storeId, userId, role });
  const offers: [isOffered: boolean, title: string, icon: IconName, href: string][] = [
    // A cashier's day bar has it.
    [
      showEndShift && !showCashierDayBar({ role, showEndShift }),
      'End shift',
      'calculator-outline',
      `${CASH_UP_HREF}?storeId=${storeId}`,
    ],
    [can('reports', 'view_staff'), 'Cash-ups', 'calculator-outline', '/staff-cash-ups-report'],
    [can('reports', 'view_sales'), 'Day close', 'receipt-outline', '/day-close-report'],
  ];
  const offered = offers.filter(([isOffered]) => isOffered);
  if (offered.length === 0) return null;
  return (
    <View style={styles.row}>
      {offered.map(([, title, icon, href]) => (
        <Button
          key={title}
          title={title}
          variant="secondary"
          icon={<Icon name={icon} size={18} color={colors.primary} />}
          onPress={() => router.push(href)}
          style={[{ backgroundColor: colors.surface }, fill && styles.fill]}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({ row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 }, fill: { flexGrow: 1 } });
