/*
 * Shows what happened to an outlet's held money over a chosen period, as stats, a list and an
 * export. The gate supplies the store, and without one nothing is drawn. Period and scope decide
 * what is read, and the answer, events or transfers, is shaped into one row type so that a single
 * list can draw both. The failed scope only filters the events that were read, while the payouts
 * scope makes a different read. Stats, export menu and empty text follow the scope as well.
 */
import { router } from 'expo-router';
import { FlatList, StyleSheet, View } from 'react-native';
import { CrmStatStrip } from '@/components/crm';
import { Loaded } from '@/components/data';
import { Banner, Card, EmptyState, FilterChip } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { HorizontalCarouselScrollView, ReportScreenLayout } from '@/components/report';
import type { TillReportGate } from '@/components/report/use-till-report-gate';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { formatCurrency } from '@/lib/money';
import { PAYOUTS_ROUTES } from '@/lib/navigation/route-tables';
import { escrowActivityDetailText, escrowActivityIsFailed } from '@/lib/payouts/activity-words';
import { escrowActivityExportColumns, escrowHistoryExportColumns } from '@/lib/payouts/export-columns';
import {
  type EscrowActivityEvent,
  escrowActivityLabel,
  escrowBatchAllocationSummary,
  escrowTransferStatusLabel,
} from '@/lib/payouts/history';
import { payoutEventsUnderWay } from '@/lib/payouts/ledger';
import { isPayoutUnderWay } from '@/lib/payouts/payout-rows';
import { aggregateByStatus } from '@/lib/payouts/status-groups';
import { EscrowViewGate } from '../frame/EscrowViewGate';
import { activityStats, missingMoneyText, payoutMoneyStats } from '../frame/stat-items';
import { useAskedList } from '../frame/use-asked-list';
import { useEscrowExportMenu } from '../frame/use-escrow-export';
import { usePayoutPeriod } from '../frame/use-payout-period';
import { EscrowActivityRow } from './EscrowActivityRow';
import { usePayoutActivity } from './use-payout-activity';

const TITLE = 'Payout activity';

const SCOPES = [
  { id: 'all', label: 'All events' },
  { id: 'failed', label: 'Failed only' },
  { id: 'payouts', label: 'Payouts sent' },
] as const;
/**
 * Derived from the chips, so adding a chip also calls for an entry in `EMPTY`, which is indexed by
 * scope.
 */
type Scope = (typeof SCOPES)[number]['id'];

const ONLY_NEWEST = 'Only the newest are listed and counted. Choose a shorter period.';

const EMPTY = {
  all: { emptyTitle: 'Nothing happened in this period', emptyHint: 'Money that comes in and payouts are listed here.' },
  failed: { emptyTitle: 'No failed payouts in this period', emptyHint: 'Choose another period to look further back.' },
  payouts: { emptyTitle: 'No payouts in this period', emptyHint: 'Send one from the Payouts screen.' },
};

/** All that happened to the outlet's held money in a period. */
export const EscrowActivityScreen = () => (
  <EscrowViewGate>{(gate) => (gate.storeId ? <Activity gate={gate} storeId={gate.storeId} /> : null)}</EscrowViewGate>
);

/**
 * What an event and a transfer have in common as a row. The picked fields are taken over as they
 * are; the other three are worked out differently for each kind.
 */
type ListedRow = Pick<EscrowActivityEvent, 'id' | 'actorName' | 'createdAt' | 'amountCents'> & {
  label: string;
  detail: string;
  isUnderWay: boolean;
};

function Activity({ gate, storeId }: { gate: TillReportGate; storeId: string }) {
  const { currencyCode, storeName } = gate;
  const onBack = useSafeBackHandler();
  const paddingBottom = useTabBarSafePadding(16);
  const period = usePayoutPeriod(storeId);
  // Of the values asked for, only 'failed' is honoured here; anything else, 'payouts' included,
  // maps to 'all'.
  const [scope, setScope] = useAskedList<Scope>('status', (asked) => (asked === 'failed' ? 'failed' : 'all'));
  const isSent = scope === 'payouts';
  const read = usePayoutActivity(storeId, period.range, isSent);

  // A currency passed by the caller wins, and null or undefined falls back to the outlet's.
  const money = (cents: number, currency?: string | null) => formatCurrency(cents, currency ?? currencyCode);
  const when = (iso: string | null) => (iso ? formatStoreDateTime(iso, period.timezone) : '');
  // Only `isSent` reaches the hook, so switching between all and failed keeps the same read and
  // just filters again. With payouts sent the events are empty, and `transfers` has the rows.
  const events = (read.data?.events ?? []).filter(
    ({ eventType }) => scope !== 'failed' || escrowActivityIsFailed(eventType),
  );
  const transfers = read.data?.transfers ?? [];

  const labelOf = ({ eventType }: EscrowActivityEvent) => escrowActivityLabel(eventType);
  // Grouped after the filter, so the stats speak of the same events as the list. An event without
  // an amount is handed over as 0.
  const groups = aggregateByStatus(events, labelOf, ({ amountCents }) => amountCents ?? 0);
  const picture = read.data?.picture;
  // The picture comes only with the payouts read, so its presence picks the money totals. Without
  // it the stats are made from the grouped events, also while nothing has been read yet.
  const stats = picture
    ? payoutMoneyStats({
        totals: picture,
        isSentPartial: picture.isSentPartial,
        missing: picture.sourceErrors,
        currency: currencyCode,
        onOpen: () => router.push(PAYOUTS_ROUTES.holds),
      })
    : activityStats(groups, currencyCode, events.length);

  const about = {
    subtitle: `${storeName}. ${period.label}.`,
    missing: read.data?.partial ? ONLY_NEWEST : null,
    // A function, so the time is that of the call and not of the render.
    generatedLabel: () => when(new Date().toISOString()),
  };
  // Both menus are built on every render because they come from hooks; `isSent` only picks the one
  // that the header gets.
  const eventsMenu = useEscrowExportMenu({
    ...about,
    title: TITLE,
    fileBase: 'payout_activity',
    rowCount: events.length,
    columns: escrowActivityExportColumns({ when, money, currency: currencyCode }),
    // Hands out the filtered events, so an export under "Failed only" has just the failed ones, in
    // line with `rowCount`.
    readRows: async () => events,
  });
  const sentMenu = useEscrowExportMenu({
    ...about,
    title: 'Payouts sent',
    fileBase: 'payouts_sent',
    rowCount: transfers.length,
    columns: escrowHistoryExportColumns({ when, money, currency: currencyCode }),
    readRows: async () => transfers,
  });

  // Worked out once for the whole list, since it takes all the listed events together. The lookup
  // further down is given the event object itself and not its id, so pass it the objects from
  // `events`, not the copies made for the rows.
  const underWay = payoutEventsUnderWay(events);
  // The spread comes first, so the worked-out label, flag and detail win over fields of the same
  // name. A transfer without a provider error simply has a shorter detail, because empty parts are
  // dropped before joining.
  const rows: ListedRow[] = isSent
    ? transfers.map((transfer) => ({
        ...transfer,
        label: escrowTransferStatusLabel(transfer.status),
        isUnderWay: isPayoutUnderWay({ id: transfer.id, payoutStatus: transfer.status }),
        detail: [transfer.destination, escrowBatchAllocationSummary(transfer.items, money), transfer.providerError]
          .filter(Boolean)
          .join(' · '),
      }))
    : events.map((event) => ({
        ...event,
        label: labelOf(event),
        isUnderWay: underWay.has(event),
        detail: escrowActivityDetailText(event, money),
      }));
  const empty = EMPTY[scope];
  // Stays undefined without a picture, so the warning banner can appear only for the payouts
  // scope.
  const missing = picture && missingMoneyText(picture.sourceErrors);
  // The layout doesn't scroll, because the list does: inside another vertical scroll view it would
  // lose its windowing. The chips and the period dialog stand outside `Loaded`, so the period can
  // be changed whatever state the read is in.
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={storeName}
      onBack={onBack}
      scrollable={false}
      exportMenu={isSent ? sentMenu : eventsMenu}
      headerExtension={
        <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>
          {period.select}
          {SCOPES.map(({ id, label }) => (
            <FilterChip key={id} label={label} selected={id === scope} onPress={() => setScope(id)} />
          ))}
        </HorizontalCarouselScrollView>
      }
    >
      <Loaded from={read} what="the activity">
        {({ partial }) => (
          <FlatList
            keyboardShouldPersistTaps="handled"
            tabIndex={0}
            data={rows}
            keyExtractor={({ id }) => id}
            refreshing={false}
            onRefresh={read.retry}
            initialNumToRender={14}
            windowSize={5}
            contentContainerStyle={{ paddingBottom }}
            ListHeaderComponent={
              <View style={styles.top}>
                <Card padded={false}>
                  <CrmStatStrip items={stats} />
                </Card>
                {missing ? <Banner tone="warning">{missing}</Banner> : null}
                {partial ? <Banner tone="info">{ONLY_NEWEST}</Banner> : null}
              </View>
            }
            ListEmptyComponent={
              <EmptyState icon="pulse-outline" title={empty.emptyTitle} description={empty.emptyHint} />
            }
            renderItem={({ item }) => (
              <EscrowActivityRow {...item} whenLabel={when(item.createdAt)} currencyCode={currencyCode} />
            )}
          />
        )}
      </Loaded>
      {period.dialog}
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', gap: 8 },
  top: { gap: 12, paddingBottom: 12 },
});
