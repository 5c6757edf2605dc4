import { useEffect, useEffectEvent, useState } from 'react';
import { Platform, RefreshControl, ScrollView, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useAlertsDashboardModel } from '@/components/alerts/use-alerts-dashboard-model';
import { useFulfilmentPipelineCounts } from '@/components/badges';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Loaded, useIsInFront, useLocalData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { visitCustomer } from '@/components/field';
import { RenderAccountCard } from '@/components/field/RenderAccountCard';
import { Banner, Button, Card, EmptyState } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { HomeSyncButton } from '@/components/status/HomeSyncButton';
import { useSyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { TeamOpsTabs } from '@/components/team-ops/TeamOpsTabs';
import { ScreenHeader } from '@/components/workspace/ScreenHeader';
import { canRunOwnVisits } from '@/lib/access/field-ops-grants';
import { isSalesRepJob } from '@/lib/access/job-roles';
import { shopDirectionsUrl } from '@/lib/field/directions';
import type { FieldHomeModel, NextStopShop } from '@/lib/field/home-model';
import { rankNextStop, shopHasMapPin } from '@/lib/field/next-stop';
import { links } from '@/platform/links';
import type { Coords } from '@/services/field';
import { buildFieldHome, captureFieldHomeFix, FIELD_HOME_TABLES, loadNearestShops } from '@/services/field/home';
import { FIELD_STANDING_TABLES, readFieldStanding, refreshFieldStanding } from '@/services/field/today';
import { refreshOwnVan } from '@/services/stock/vans/van-stock';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { AlertsCard } from '../AttentionCard';
import { SessionNotice } from '../SessionNotice';
import { DutyDayBar } from './DutyDayBar';
import { FocusProductsPanel, TargetsPanel } from './GoalPanels';
import { MyCustomersCard } from './MyCustomersCard';
import { NextStops } from './NextStops';
import { OutstandingPanel } from './OutstandingPanel';
import { useOwnVan } from './own-van';
import { RoutePanel } from './RoutePanel';
import { SalesMixPanel } from './SalesMixPanel';
import { TodayCard } from './TodayCard';
import { TopAccountsPanel } from './TopAccountsPanel';
import { useStartSale } from './use-start-sale';
import { VisitCard } from './VisitCard';
import { visitOwnCustomer } from './visit-own-customer';

const EDGES = ['left', 'right'] as const;
const LEAST_CARD_WIDTH = 328;

/** A sales rep's day: where they go next, what they took, and what is still to be done. */
export function AgentsHomeScreen() {
  const colors = useThemeColor();
  const paddingBottom = useTabBarSafePadding(24);
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? '');
  const outletName = useAuthStore((auth) => auth.selectedStore?.name);
  const userId = useAuthStore((auth) => auth.user?.id ?? '');
  const timezone = useStoreTimezone(storeId);
  const { can, loading } = usePermission(storeId);
  const mayVisit = canRunOwnVisits(can);
  const sync = useSyncQueueIndicator();
  const newOrders = useFulfilmentPipelineCounts()?.newCount ?? 0;
  const alerts = useAlertsDashboardModel({ storeId, repId: userId, sync, newOrders });
  const [view, setView] = useState<'home' | 'alerts'>('home');
  const rep = storeId && userId ? `${storeId}:${userId}` : null;
  const standing = useLocalData(rep && `standing:${rep}`, FIELD_STANDING_TABLES, () =>
    readFieldStanding(storeId, userId),
  );
  const { round, isRefreshing, refresh } = useFieldRefresh({ storeId, agentUserId: userId, timezone });
  useStartSale(standing.data, mayVisit);

  return (
    <AppSafeAreaView edges={EDGES} style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}>
      <View style={styles.page}>
        <ScreenHeader
          title="Home"
          subtitle={outletName ?? undefined}
          rightButton={<HomeSyncButton indicator={sync} />}
        />
      </View>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={styles.fill}
        contentContainerStyle={[styles.page, styles.cards, { paddingBottom }]}
        refreshControl={<RefreshControl refreshing={isRefreshing} onRefresh={refresh} />}
      >
        <TeamOpsTabs<'home' | 'alerts'>
          label="View"
          value={view}
          onChange={setView}
          options={[
            { key: 'home', label: 'Home' },
            { key: 'alerts', label: 'Alerts', count: alerts.cardCount ?? undefined },
          ]}
        />
        <SessionNotice />
        {view === 'alerts' ? <AlertsCard model={alerts} /> : null}
        {view === 'home' && mayVisit && standing.data ? (
          <>
            <DutyDayBar storeId={storeId} standing={standing.data} timezone={timezone} />
            {standing.data.visit ? <VisitCard visit={standing.data.visit} /> : null}
          </>
        ) : null}
        {view === 'home' && standing.status === 'failed' ? <ReadAgain retry={standing.retry} /> : null}
        {view === 'home' && rep && !loading ? (
          <FieldPanels
            key={rep}
            storeId={storeId}
            userId={userId}
            timezone={timezone}
            mayVisit={mayVisit}
            round={round}
            visitedId={standing.data?.visit?.customer_id}
          />
        ) : null}
      </ScrollView>
    </AppSafeAreaView>
  );
}

interface Refreshed {
  storeId: string;
  agentUserId: string;
  timezone: string;
}

/**
 * A round begins each time the home comes to the front or is pulled down, and with a new day: it stays mounted while the
 * rep drives on. What changes on the road goes by it.
 */
function useFieldRefresh(rep: Refreshed) {
  const { storeId, agentUserId, timezone } = rep;
  const isInFront = useIsInFront();
  const today = useBusinessToday(timezone);
  const [round, setRound] = useState(0);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const bringUpToDate = useEffectEvent(async () => {
    setRound((last) => last + 1);
    await askAnew(rep);
  });
  useEffect(() => {
    if (isInFront && storeId && agentUserId && today) void bringUpToDate();
  }, [isInFront, storeId, agentUserId, today]);
  const refresh = async () => {
    setIsRefreshing(true);
    setRound((last) => last + 1);
    await askAnew(rep);
    setIsRefreshing(false);
  };
  return { round, isRefreshing, refresh };
}

async function askAnew(rep: Refreshed): Promise<void> {
  const standing = refreshFieldStanding(rep).catch((error) => console.warn('[AgentsHome] load failed', error));
  await Promise.all([standing, refreshOwnVan(rep.storeId)]);
}

interface FieldPanelsProps {
  storeId: string;
  userId: string;
  timezone: string;
  mayVisit: boolean;
  /** Changes when the rep may have moved on. */
  round: number;
  /** The customer at whom the rep is now. */
  visitedId?: string;
}

function FieldPanels({ storeId, userId, timezone, mayVisit, round, visitedId }: FieldPanelsProps) {
  const flexBasis = LEAST_CARD_WIDTH * useTextEnlargement();
  const { role } = usePermission(storeId);
  const today = useBusinessToday(timezone);
  const reading = useLocalData(`field-home:${storeId}:${userId}:${today}`, FIELD_HOME_TABLES, () =>
    buildFieldHome({ storeId, agentUserId: userId }),
  );
  const van = useOwnVan(storeId, userId);
  const fix = useHomeFix(round);
  const near = fix && reading.data?.nextStop.source === 'book' ? fix : null;
  const nearest = useLocalData(
    near && `near:${storeId}:${userId}:${near.latitude}:${near.longitude}`,
    ['customers', 'customer_service_covers', 'agent_visits'],
    async () => (near ? loadNearestShops({ storeId, agentUserId: userId }, near) : []),
  );
  const reorder = (customerId: string) => {
    visitOwnCustomer(customerId, 'take_order').catch((error) => console.warn('[AgentsHome] re-order failed', error));
  };
  const column = [styles.column, { flexBasis }];

  const drawn = (home: FieldHomeModel) => (
    <>
      {mayVisit ? (
        <NextStopSection
          home={home}
          shops={nearest.data ?? home.nextStop.shops}
          visitedId={visitedId}
          // Of the first ones by name, none is known to be the nearest.
          fix={near && !nearest.data ? null : fix}
          onBegin={({ customerId, name }) => void visitCustomer({ customerId, customerName: name })}
        />
      ) : null}
      <View style={styles.row}>
        <View style={column}>
          <TodayCard home={home} van={van.data} />
          <RoutePanel route={home.route} />
        </View>
        <View style={column}>
          <RenderAccountCard />
          <OutstandingPanel storeId={storeId} agentUserId={userId} timezone={timezone} />
          {isSalesRepJob(role) ? <MyCustomersCard storeId={storeId} userId={userId} /> : null}
          <TopAccountsPanel
            storeId={storeId}
            agentUserId={userId}
            thisWeek={home.topAccounts}
            onReorder={mayVisit ? ({ customerId }) => reorder(customerId) : undefined}
          />
        </View>
        <View style={column}>
          <TargetsPanel targets={home.targets} />
          <FocusProductsPanel focusProducts={home.focusProducts} />
          <SalesMixPanel salesMix={home.salesMix} />
        </View>
      </View>
    </>
  );
  if (!reading.data) {
    return (
      <Loaded from={reading} what="your figures">
        {drawn}
      </Loaded>
    );
  }
  // What was read before stays while it can't be read anew.
  return (
    <>
      {reading.status === 'failed' ? <ReadAgain retry={reading.retry} /> : null}
      {drawn(reading.data)}
    </>
  );
}

const ReadAgain = ({ retry }: { retry(): void }) => (
  <Banner tone="warning" title="Your day couldn't be read again">
    <Button size="sm" variant="secondary" title="Try again" onPress={retry} />
  </Banner>
);

/** The old one stays until there is a new one. */
function useHomeFix(round: number): Coords | null {
  const [fix, setFix] = useState<Coords | null>(null);
  useEffect(() => {
    if (round === 0) return;
    let isStale = false;
    void captureFieldHomeFix().then((found) => {
      if (found && !isStale) setFix(found);
    });
    return () => {
      isStale = true;
    };
  }, [round]);
  return fix;
}

function NextStopSection({
  home,
  shops: all,
  visitedId,
  fix,
  onBegin,
}: {
  home: FieldHomeModel;
  shops: readonly NextStopShop[];
  visitedId?: string;
  fix: Coords | null;
  onBegin(shop: NextStopShop): void;
}) {
  // Nobody goes next to where they are or have been today.
  const candidates = all.filter((shop) => !shop.isVisitedToday && shop.customerId !== visitedId);
  const { shops } = rankNextStop({ candidates, fix, source: home.nextStop.source });
  if (all.length === 0) {
    return (
      <Card>
        <EmptyState
          icon="storefront-outline"
          title="No shops in your book yet"
          description="Claim a customer, or ask your manager for a route."
        />
      </Card>
    );
  }
  if (shops.length === 0) return null;
  const navigate = (shop: NextStopShop) =>
    shopHasMapPin(shop) && void links.open(shopDirectionsUrl({ ...shop, platform: Platform.OS }));
  return (
    <View style={styles.section}>
      <SectionHeading>{home.nextStop.source === 'today' ? 'Still on your route' : 'Next stop'}</SectionHeading>
      <NextStops
        shops={shops}
        onBegin={onBegin}
        onCall={(shop) => void links.open(`tel:${shop.phone}`)}
        onNavigate={navigate}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { width: '100%', maxWidth: 1440, alignSelf: 'center' },
  cards: { gap: 12, paddingHorizontal: 16, paddingTop: 4 },
  section: { gap: 8 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: 12 },
  column: { flexGrow: 1, flexShrink: 1, minWidth: 0, gap: 12 },
});
