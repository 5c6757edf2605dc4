import { router } from 'expo-router';
import { useDeferredValue, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { AppText } from '@/components/base/Text';
import { CrmStatStrip } from '@/components/crm';
import { Loaded } from '@/components/data';
import { Banner, Button, Card, EmptyState, FilterChip, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { HorizontalCarouselScrollView, ReportScreenLayout } from '@/components/report';
import type { TillReportGate } from '@/components/report/use-till-report-gate';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { formatStoreDate, formatStoreDateTime } from '@/lib/dates/store-instant';
import { formatCurrency } from '@/lib/money';
import { PAYOUTS_ROUTES } from '@/lib/navigation/route-tables';
import { canEditPayoutNumber } from '@/lib/organisation/payout-number';
import { escrowLoadEmptyCopy } from '@/lib/payouts/activity-words';
import { canPayOutAll, type PayoutSummary } from '@/lib/payouts/batch-words';
import { escrowPayoutExportColumns } from '@/lib/payouts/export-columns';
import {
  buildPayoutCards,
  filterLedgerRows,
  latestFailureByItem,
  type PayoutLedgerFilter,
  type PayoutLedgerRow,
  payOutLabel,
  payoutHeaderFigures,
  payoutLedgerCaption,
  payoutOverviewFilterFromView,
  payoutPeriodSummaryText,
  payoutReadiness,
  payoutRowMatchesSearch,
  rowFailureText,
  selectAllLabel,
  selectedNetCents,
} from '@/lib/payouts/ledger';
import {
  canPayOutPosEscrowRow,
  PAYOUT_ACCOUNT_BALANCE_LABEL,
  PAYOUT_PAID_OUT_LABEL,
  PAYOUT_PROCESSING_LABEL,
  payoutRowSelectionKey,
  togglePayoutRowSelection,
} from '@/lib/payouts/payout-rows';
import { groupItemsByStatus, newestFirstKey } from '@/lib/payouts/status-groups';
import { readEscrowLines } from '@/services/payouts/escrow-sales';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { PayoutBatchConfirmModal } from '../batch/PayoutBatchConfirmModal';
import { type PayoutBatchFlow, usePayoutBatchFlow } from '../batch/use-payout-batch-flow';
import { EscrowViewGate } from '../frame/EscrowViewGate';
import { payoutOverviewStats } from '../frame/stat-items';
import { useAskedList } from '../frame/use-asked-list';
import { useEscrowExportMenu } from '../frame/use-escrow-export';
import { usePayoutPeriod } from '../frame/use-payout-period';
import { PayoutListGroupHeader } from './PayoutListGroupHeader';
import { PAYOUT_COLUMNS, PayoutRow } from './PayoutRow';
import { usePayoutOverview } from './use-payout-overview';

const TITLE = 'Payouts';

const LISTS: readonly { id: PayoutLedgerFilter; label: string }[] = [
  { id: 'all', label: 'All' },
  { id: 'came_in', label: 'Came in' },
  { id: 'paid_out', label: PAYOUT_PAID_OUT_LABEL },
  { id: 'held', label: PAYOUT_ACCOUNT_BALANCE_LABEL },
  { id: 'in_progress', label: PAYOUT_PROCESSING_LABEL },
  { id: 'review', label: 'Needs review' },
];

const EMPTY = {
  emptyTitle: 'Nothing here for this period',
  emptyHint: 'Money that customers pay from a wallet waits here until you pay it out.',
};

/** What customers paid through the server: what is held for the outlet, on its way, and paid out. */
export const EscrowPayoutOverviewScreen = () => (
  <EscrowViewGate>{(gate) => (gate.storeId ? <Overview gate={gate} storeId={gate.storeId} /> : null)}</EscrowViewGate>
);

function Overview({ gate, storeId }: { gate: TillReportGate; storeId: string }) {
  const { money, currencyCode, storeName } = gate;
  const onBack = useSafeBackHandler();
  const tabBarRoom = useTabBarSafePadding(16);
  const isTable = useMinWidth(KIT_WIDE_BREAKPOINT);
  const colors = useThemeColor();
  const period = usePayoutPeriod(storeId);
  const [filter, setFilter] = useAskedList('view', payoutOverviewFilterFromView);
  const [search, setSearch] = useState('');
  const wanted = useDeferredValue(search);
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set());
  const [openId, setOpenId] = useState<string | null>(null);

  const { sales, server, rows, refresh } = usePayoutOverview(storeId, period.range);
  const { activity, summary } = server;
  const canPayout = gate.can('payments', 'payout');
  const isPayable = ({ record }: PayoutLedgerRow) => canPayout && canPayOutPosEscrowRow(record);
  const keyOf = ({ record }: PayoutLedgerRow) => payoutRowSelectionKey(record);

  const shown = filterLedgerRows(rows, filter, period.range).filter((row) => payoutRowMatchesSearch(row, wanted));
  const payable = shown.filter(isPayable);
  const allPayable = rows.filter(isPayable);
  // What was paid out meanwhile is no longer ticked.
  const selected = allPayable.filter((row) => ticked.has(keyOf(row)));
  const flow = usePayoutBatchFlow({
    storeId,
    currencyCode,
    canPayout,
    selectedItems: selected.map(({ kind, id }) => ({ type: kind, id })),
    refresh,
    onPayoutComplete: () => setTicked(new Set()),
  });

  const hasPayOutBar = canPayout && (payable.length > 0 || selected.length > 0 || (summary?.available.cents ?? 0) > 0);

  const given = { rows, range: period.range, activityRows: activity?.rows };
  const figures = payoutHeaderFigures({ ...given, search: wanted });
  const paidOut = figures.paidOutCents === null ? '—' : money(figures.paidOutCents);
  const failures = latestFailureByItem(activity?.rows ?? []);
  const dateOf = (iso: string | null) => (iso ? formatStoreDateTime(iso, period.timezone) : '');
  const exportMenu = useEscrowExportMenu({
    title: TITLE,
    subtitle: `${storeName}. ${payoutLedgerCaption(filter, period.label)}.`,
    missing: [sales.data?.olderSales, server.missing].filter(Boolean).join(' '),
    fileBase: 'payouts',
    rowCount: shown.length,
    columns: escrowPayoutExportColumns({
      when: dateOf,
      money: (cents, currency) => formatCurrency(cents, currency ?? currencyCode),
      currency: currencyCode,
    }),
    generatedLabel: () => formatStoreDateTime(new Date(), period.timezone),
    readRows: async () => {
      const lines = await readEscrowLines(shown.filter(({ kind }) => kind === 'goods').map(({ id }) => id));
      return shown.map((row) => ({ ...row, items: lines.get(row.id) ?? [] }));
    },
  });
  const entries = groupItemsByStatus(
    shown,
    ({ stateLabel }) => stateLabel,
    (row) => newestFirstKey(row.dateIso, keyOf(row)),
    ({ netCents }) => netCents,
  );
  const stats = payoutOverviewStats({
    cards: buildPayoutCards(given),
    currency: currencyCode,
    filter,
    toggleFilter: setFilter,
    summary,
  });

  const header = (
    <View style={styles.top}>
      <Card padded={false}>
        <CrmStatStrip items={stats} />
      </Card>
      <Hint>
        {payoutPeriodSummaryText({
          periodLabel: period.label,
          cameInText: money(figures.cameInCents),
          paidOutText: activity?.partial ? `at least ${paidOut}` : paidOut,
        })}
      </Hint>
      <Readiness storeId={storeId} summary={summary} />
      {sales.data?.olderSales ? <Banner tone="warning">{sales.data.olderSales}</Banner> : null}
      {server.state === 'offline' ? <Banner tone="info">{`You are offline. ${server.missing}`}</Banner> : null}
      {server.state === 'error' ? (
        <Banner tone="warning">{[server.missing, server.message].filter(Boolean).join(' ')}</Banner>
      ) : null}
      <AppText variant="sm" weight="semiBold" style={{ color: colors.neutralStrong }}>
        {payoutLedgerCaption(filter, period.label)}
      </AppText>
    </View>
  );
  const empty = escrowLoadEmptyCopy(rows.length === 0 ? server.state : '', {
    ...EMPTY,
    errorMessage: server.message,
  });
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={storeName}
      onBack={onBack}
      scrollable={false}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Customer, reference or status"
      searchAccessory={period.select}
      exportMenu={exportMenu}
      headerExtension={
        <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>
          {LISTS.map(({ id, label }) => (
            <FilterChip key={id} label={label} selected={id === filter} onPress={() => setFilter(id)} />
          ))}
        </HorizontalCarouselScrollView>
      }
    >
      <Loaded from={sales} what="the payments">
        {() => (
          <FlatList
            tabIndex={0}
            data={entries}
            keyExtractor={({ key }) => key}
            refreshing={false}
            onRefresh={() => void refresh()}
            initialNumToRender={14}
            windowSize={5}
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={{ paddingBottom: hasPayOutBar ? 16 : tabBarRoom }}
            ListHeaderComponent={
              <>
                {header}
                {isTable && entries.length > 0 ? <TableHead hasTicks={canPayout} /> : null}
              </>
            }
            ListEmptyComponent={<EmptyState icon="wallet-outline" title={empty.title} description={empty.hint} />}
            renderItem={({ item: entry }) =>
              entry.type === 'header' ? (
                <PayoutListGroupHeader
                  {...entry}
                  currencyCode={currencyCode}
                  itemNoun="payment"
                  {...(entry.title === PAYOUT_PAID_OUT_LABEL && { sumLabel: 'Sent', sumTone: 'neutral' })}
                />
              ) : (
                <View style={{ backgroundColor: colors.surface }}>
                  <PayoutRow
                    row={entry.item}
                    money={money}
                    isTable={isTable}
                    dateText={dateOf(entry.item.dateIso)}
                    dayText={formatStoreDate(entry.item.dateIso, period.timezone)}
                    failureText={rowFailureText(failures.get(entry.item.id))}
                    isOpen={entry.item.id === openId}
                    onPress={() => setOpenId(entry.item.id === openId ? null : entry.item.id)}
                    tick={
                      canPayout
                        ? {
                            checked: isPayable(entry.item) && ticked.has(keyOf(entry.item)),
                            disabled: !isPayable(entry.item),
                            onPress: () => setTicked(togglePayoutRowSelection(ticked, keyOf(entry.item))),
                          }
                        : undefined
                    }
                  />
                </View>
              )
            }
          />
        )}
      </Loaded>
      {hasPayOutBar ? (
        <PayOutBar
          flow={flow}
          summary={summary}
          money={money}
          payableCount={payable.length}
          selected={selected}
          onSelectAll={() => setTicked(new Set(payable.map(keyOf)))}
          onClear={() => setTicked(new Set())}
        />
      ) : null}
      <PayoutBatchConfirmModal
        flow={flow}
        currencyCode={currencyCode}
        onViewActivity={() => router.push(PAYOUTS_ROUTES.activity)}
      />
      {period.dialog}
    </ReportScreenLayout>
  );
}

function TableHead({ hasTicks }: { hasTicks: boolean }) {
  const colors = useThemeColor();
  return (
    <View style={[styles.head, hasTicks && styles.besideTicks, { backgroundColor: colors.surfaceMuted }]}>
      {PAYOUT_COLUMNS.map(({ key, label, flex }) => (
        <View key={key} style={[styles.cell, { flex }, key === 'amount' && styles.right]}>
          <RowText weight="semiBold" tone="neutral">
            {label}
          </RowText>
        </View>
      ))}
    </View>
  );
}

/** What keeps the outlet from being paid, and the way to mend it. */
function Readiness({ storeId, summary }: { storeId: string; summary: PayoutSummary | null }) {
  const { role, orgRole } = usePermission(storeId);
  const notice = payoutReadiness(summary);
  if (!notice) return null;
  const { tone, title, message, action, actionLabel } = notice;
  const go = () =>
    action === 'open_verification'
      ? router.push('/merchant/profile')
      : router.push({ pathname: '/merchant/outlets/[storeId]', params: { storeId, tab: 'payments' } });
  return (
    <Banner tone={tone} title={title}>
      <View style={styles.notice}>
        <Hint>{message}</Hint>
        {action && actionLabel && canEditPayoutNumber({ role, orgRole }) ? (
          <Button title={actionLabel} size="sm" variant="outline" onPress={go} style={styles.action} />
        ) : null}
      </View>
    </Banner>
  );
}

interface PayOutBarProps {
  flow: PayoutBatchFlow;
  summary: PayoutSummary | null;
  money(cents: number): string;
  payableCount: number;
  selected: readonly PayoutLedgerRow[];
  onSelectAll(): void;
  onClear(): void;
}

/** The next step: everything that can be sent, or what is ticked. */
function PayOutBar({ flow, summary, money, payableCount, selected, onSelectAll, onClear }: PayOutBarProps) {
  const colors = useThemeColor();
  const paddingBottom = useTabBarSafePadding(12);
  const { isOnline } = useNetworkStatus();
  const all = canPayOutAll({ canPayout: true, online: isOnline, summary, formatAmount: money });
  const hasTicks = selected.length > 0;
  const isStacked = useUiDensity().stackTitleAndPrice;
  return (
    <View style={[styles.bar, isStacked && styles.stacked, { borderColor: colors.surfaceBorder, paddingBottom }]}>
      <Button
        variant="ghost"
        size="sm"
        // Some of them may not be on the list that shows now.
        title={hasTicks ? `Clear ${selected.length} selected` : selectAllLabel(payableCount)}
        disabled={!hasTicks && payableCount === 0}
        onPress={hasTicks ? onClear : onSelectAll}
      />
      {hasTicks || !all.show ? (
        <Button
          title={payOutLabel(selected.length, selectedNetCents(selected), money)}
          loading={flow.isReviewing}
          onPress={() => void flow.reviewPayout()}
          style={styles.main}
        />
      ) : (
        <Button
          title={all.label}
          disabled={!all.enabled}
          loading={flow.isReviewing}
          onPress={() => void flow.reviewPayout({ selectAll: true })}
          style={styles.main}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', gap: 8 },
  top: { gap: 12, paddingBottom: 12 },
  head: { flexDirection: 'row', gap: 12, paddingHorizontal: 12, paddingVertical: 8 },
  besideTicks: { paddingLeft: 60 },
  cell: { flexBasis: 0, minWidth: 0 },
  right: { alignItems: 'flex-end' },
  notice: { gap: 8 },
  action: { alignSelf: 'flex-start' },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 8,
    paddingTop: 12,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  stacked: { flexDirection: 'column', alignItems: 'stretch' },
  main: { flexGrow: 1, flexShrink: 1, maxWidth: 420 },
});
