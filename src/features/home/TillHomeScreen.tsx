import { useState } from 'react';
import { RefreshControl, ScrollView, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useFulfilmentPipelineCounts } from '@/components/badges';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { TillDayBar } from '@/components/cash-up/CashierDayBar';
import { PeriodChips } from '@/components/dates/PeriodChips';
import { Banner } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { HomeSyncButton } from '@/components/status/HomeSyncButton';
import { useSyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { ScreenHeader } from '@/components/workspace/ScreenHeader';
import { dateRangeLabel, periodOf } from '@/lib/reports/date-range-id';
import { useAuthStore } from '@/stores/auth-store';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { AttentionCard } from './AttentionCard';
import { BestSellersCard } from './BestSellersCard';
import { DayActions } from './DayActions';
import { MoneyInCard } from './money-in/MoneyInCard';
import { MoneyInCharts } from './money-in/MoneyInCharts';
import { OwedCard } from './OwedCard';
import { SalesCard } from './SalesCard';
import { SessionNotice } from './SessionNotice';
import { useDashboardStats, useMoneyIn, useMoneyView } from './use-home-figures';
import { WorkCard } from './WorkCard';
import { dayInWords } from './words';

const PRESETS = ['today', 'yesterday', 'thisWeek', 'thisMonth', 'lastMonth', 'last30Days', 'thisYear'];
const EDGES = ['left', 'right'] as const;
/** Cards stand side by side as long as each has this much, at the standard text size. */
const LEAST_CARD_WIDTH = 328;

/** How the day is going: what was sold, what money came in, and what needs somebody. */
export function TillHomeScreen() {
  const colors = useThemeColor();
  const { isDesktop } = useResponsive();
  const paddingBottom = useTabBarSafePadding(24);
  const flexBasis = LEAST_CARD_WIDTH * useTextEnlargement();
  const outletName = useAuthStore((state) => state.selectedStore?.name);
  const [rangeId, setRangeId] = useState('today');
  const period = periodOf(rangeId);
  const view = useMoneyView(period);
  const {
    wholeShop,
    hasMoney,
    query: { storeId },
  } = view;
  const { can } = usePermission(storeId);
  const [stats, moneyIn, orders, sync] = [
    useDashboardStats(view),
    useMoneyIn(view),
    useFulfilmentPipelineCounts(),
    useSyncQueueIndicator(),
  ];

  const [column, wideColumn] = [1, 3].map((flexGrow) => [styles.column, { flexBasis, flexGrow }]);
  const result = moneyIn.status === 'ready' ? moneyIn.data : undefined;
  const figures = stats.status === 'ready' ? stats.data : undefined;
  const periodLabel = dateRangeLabel(rangeId);
  const refresh = () => {
    stats.retry();
    moneyIn.retry();
  };
  const attention = <AttentionCard storeId={storeId} sync={sync} newOrders={orders?.newCount ?? 0} />;

  return (
    <AppSafeAreaView edges={EDGES} style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}>
      <View style={styles.page}>
        <ScreenHeader
          title="Home"
          subtitle={isDesktop ? `${outletName ?? ''} · ${dayInWords(view.today)}` : (outletName ?? undefined)}
          rightButton={
            <View style={styles.actions}>
              {isDesktop ? <DayActions storeId={storeId} fill={false} /> : null}
              <HomeSyncButton indicator={sync} />
            </View>
          }
        />
      </View>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={styles.fill}
        contentContainerStyle={[styles.page, { paddingBottom }]}
        refreshControl={<RefreshControl refreshing={stats.isRefreshing && hasMoney} onRefresh={refresh} />}
      >
        <TillDayBar storeId={storeId} />
        {hasMoney ? (
          <PeriodChips presets={PRESETS} rangeId={rangeId} onSelect={setRangeId} timezone={view.timezone} />
        ) : null}
        <View style={styles.cards}>
          <SessionNotice />
          {hasMoney && figures?.olderSales ? <Banner tone="warning">{figures.olderSales}</Banner> : null}
          {hasMoney ? (
            <>
              <View style={styles.row}>
                <View style={wideColumn}>
                  <SalesCard reading={stats} preset={period.preset} wholeShop={wholeShop} />
                </View>
                <View style={column}>
                  <MoneyInCard reading={moneyIn} {...{ wholeShop, period, periodLabel, orders }} />
                </View>
              </View>
              {isDesktop ? null : <DayActions storeId={storeId} fill />}
              <View style={styles.row}>
                <View style={column}>
                  {attention}
                  {can('customers', 'read') ? (
                    <OwedCard stats={figures} cheques={result?.chequePipeline} wholeShop={wholeShop} />
                  ) : null}
                </View>
                <View style={column}>
                  <BestSellersCard products={figures?.topProducts} />
                </View>
                <View style={column}>
                  <MoneyInCharts result={result} period={period} periodLabel={periodLabel} />
                </View>
              </View>
            </>
          ) : view.isDeciding ? null : (
            <>
              <WorkCard storeId={storeId} />
              {attention}
            </>
          )}
        </View>
      </ScrollView>
    </AppSafeAreaView>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { width: '100%', maxWidth: 1440, alignSelf: 'center' },
  actions: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  cards: { gap: 12, paddingHorizontal: 16, paddingTop: 8 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  column: { flexShrink: 1, minWidth: 0, gap: 12 },
});
