import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { SectionList, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Icon, type IconName } from '@/components/base/Icon';
import { CrmSurfaceRow } from '@/components/crm';
import { Loaded, useLocalData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Banner, Button, EmptyState, FilterChip } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { usePlace } from '@/components/place';
import { TeamOpsScreenLayout } from '@/components/team-ops';
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import {
  FIELD_LEDGER_KIND_FILTERS,
  type FieldLedgerKindFilter,
  type FieldLedgerRowKind,
  fieldLedgerKindFilterLabel,
  fieldLedgerKindLabel,
  fieldLedgerTapTarget,
  filterFieldLedgerRows,
} from '@/lib/field/ledger';
import { canDrillToFieldLedger, fieldLedgerScopeCopy, parseFieldLedgerDrill } from '@/lib/field/ledger-drill';
import {
  type FieldLedgerLine,
  fieldLedgerDateHeading,
  fieldLedgerKindCounts,
  fieldLedgerMeta,
  filterFieldLedgerBySearch,
} from '@/lib/field/ledger-lines';
import { formatCurrency } from '@/lib/money';
import { FIELD_LEDGER_TABLES, readFieldLedger } from '@/services/field/ledger';
import { readOlderSalesNotice } from '@/services/reports/older-sales';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';

const MARKS: Readonly<Record<FieldLedgerRowKind, IconName>> = {
  van_sale: 'car-outline',
  booked_order: 'clipboard-outline',
  collection: 'cash-outline',
  stop: 'flag-outline',
};

/** The day book of the sales reps. Links open it for one visit, or for one rep's day. */
export function FieldLedgerScreen() {
  const drill = parseFieldLedgerDrill(useLocalSearchParams());
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  const userId = useAuthStore((auth) => auth.user?.id);
  const { currencyCode: currency } = usePlace();
  const { can, loading } = usePermission(storeId);
  const timezone = useStoreTimezone(storeId);
  const today = useBusinessToday(timezone);
  const colors = useThemeColor();
  const paddingBottom = useTabBarSafePadding(24);
  const [search, setSearch] = useState('');
  const [kind, setKind] = useState<FieldLedgerKindFilter>(drill.kind ?? 'all');
  const [days, setDays] = useState(1);
  // Without the right to the others' work, a rep reads their own.
  const agentUserId = canDrillToFieldLedger(can) ? drill.agentUserId : userId;
  const { visitId, dateYmd: date } = drill;
  const key =
    storeId && userId && !loading
      ? JSON.stringify(['field-ledger', storeId, timezone, agentUserId, visitId, date])
      : null;
  const ledger = useLocalData(key, FIELD_LEDGER_TABLES, async () => {
    const found = await readFieldLedger({ storeId: storeId ?? '', timezone, agentUserId, visitId, date, days });
    const first = found.days.at(-1)?.date;
    const olderSales =
      first && (await readOlderSalesNotice(storeId ?? '', storeLocalDayBounds(first, timezone).startIso, timezone));
    return { ...found, olderSales };
  });

  // The days that are shown stay in view while one more is read.
  const readMore = useEffectEvent(ledger.retry);
  useEffect(() => {
    if (days > 1) readMore();
  }, [days]);

  const found = (ledger.data?.days ?? []).map((day) => ({
    date: day.date,
    lines: filterFieldLedgerBySearch(day.lines, search),
  }));
  const counts = fieldLedgerKindCounts(found.flatMap((day) => day.lines));
  const sections = found
    .map((day) => ({ title: day.date, data: filterFieldLedgerRows(day.lines, kind) }))
    .filter((section) => section.data.length > 0);
  const copy = fieldLedgerScopeCopy(drill);

  const open = (line: FieldLedgerLine) => {
    const target = fieldLedgerTapTarget(line);
    if (target?.kind === 'sales') router.push('/(tabs)/sales');
    if (target?.kind === 'orders') router.push(`/timeline/${encodeURIComponent(target.saleId)}`);
    if (target?.kind === 'customer') router.push(`/customer/${encodeURIComponent(target.customerId)}`);
  };
  return (
    <TeamOpsScreenLayout
      title={copy.title}
      subtitle={copy.subtitle}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search customer, sales rep or product"
      scrollable={false}
      filterActive={kind !== 'all'}
      filters={
        <View style={styles.chips}>
          {FIELD_LEDGER_KIND_FILTERS.map((filter) => (
            <FilterChip
              key={filter}
              label={`${fieldLedgerKindFilterLabel(filter)} ${counts[filter]}`}
              selected={filter === kind}
              onPress={() => setKind(filter)}
            />
          ))}
        </View>
      }
    >
      <Loaded from={ledger} what="the field ledger">
        {({ hasEarlier, olderSales }) => (
          <SectionList
            sections={sections}
            keyboardShouldPersistTaps="handled"
            keyExtractor={(line) => line.id}
            stickySectionHeadersEnabled={false}
            contentContainerStyle={{ paddingBottom }}
            renderSectionHeader={({ section }) => (
              <View style={styles.heading}>
                <SectionHeading>{fieldLedgerDateHeading(section.title, today)}</SectionHeading>
              </View>
            )}
            renderItem={({ item, index, section }) => (
              <CrmSurfaceRow isFirst={index === 0} isLast={index === section.data.length - 1}>
                <AvatarListRow
                  variant="inset"
                  accessibilityLabel={`${fieldLedgerKindLabel(item.kind)} ${item.customerName}`}
                  leading={
                    <View style={[styles.mark, { backgroundColor: colors.primarySoft }]}>
                      <Icon name={MARKS[item.kind]} size={20} color={colors.primary} />
                    </View>
                  }
                  title={item.customerName}
                  titleBadge={fieldLedgerKindLabel(item.kind)}
                  subtitle={fieldLedgerMeta(item)}
                  subtitleWraps
                  trailingValue={item.amountCents !== 0 ? formatCurrency(item.amountCents, currency) : undefined}
                  onPress={() => open(item)}
                />
              </CrmSurfaceRow>
            )}
            ListEmptyComponent={
              <EmptyState
                icon="book-outline"
                title={search || kind !== 'all' ? 'Nothing matches on these days' : 'No visits yet'}
                description={
                  search || kind !== 'all'
                    ? undefined
                    : 'What your sales reps sell, book and collect on visits stands here.'
                }
              />
            }
            ListHeaderComponent={olderSales ? <Banner tone="warning">{olderSales}</Banner> : null}
            ListFooterComponent={
              hasEarlier ? (
                <Button
                  variant="outline"
                  title="Show the day before"
                  loading={ledger.isRefreshing}
                  onPress={() => setDays(days + 1)}
                  style={styles.more}
                />
              ) : null
            }
          />
        )}
      </Loaded>
    </TeamOpsScreenLayout>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  heading: { paddingTop: 12, paddingBottom: 4 },
  mark: { width: 40, height: 40, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  more: { alignSelf: 'center', marginTop: 16 },
});
