/*
 * Turns the route's parameters into the props of CustomerDetailBody and decides where leaving and
 * paying lead.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import {
  CUSTOMER_DETAIL_HUB_BACK_FALLBACK,
  customerDetailBackFallback,
  customerDetailTabOf,
} from '@/lib/customers/detail-route';
import { useThemeColor } from '@/theme/theme-store';
import { layout } from '../parts';
import { CustomerDetailBody } from './CustomerDetailBody';

export function CustomerDetailRoute() {
  const colors = useThemeColor();
  const params = useLocalSearchParams();
  const exists = useScreenExists();
  // A parameter may be missing, a string or a list of strings. The first value counts, trimmed:
  // ['42 ', '7'] gives '42', and a missing one gives ''.
  const param = (name: string) => [params[name]].flat()[0]?.trim() ?? '';
  // Going back to the hub needs the request and an existing screen. Otherwise onPaid stays
  // undefined and the user remains on the customer after a payment.
  const returnToHub = param('returnToHub') === '1' && exists(CUSTOMER_DETAIL_HUB_BACK_FALLBACK);
  const leave = useSafeBackHandler(customerDetailBackFallback(returnToHub));
  // Placed after the hooks, which must run on every render. The id is also the body's key below,
  // so another id starts with fresh state, including its tab and open sheet.
  if (!param('id')) return null;
  return (
    <AppSafeAreaView edges={['top', 'left', 'right']} style={[layout.fill, { backgroundColor: colors.background }]}>
      <View style={styles.page}>
        <CustomerDetailBody
          key={param('id')}
          customerId={param('id')}
          initialTab={customerDetailTabOf(param('tab'))}
          openPayment={param('recordPayment') === '1'}
          hideNewOrder={param('purpose') === 'lookup'}
          onPaid={returnToHub ? () => router.replace(CUSTOMER_DETAIL_HUB_BACK_FALLBACK) : undefined}
          onLeave={leave}
        />
      </View>
    </AppSafeAreaView>
  );
}

const styles = StyleSheet.create({ page: { flex: 1, width: '100%', maxWidth: 960, alignSelf: 'center' } });
