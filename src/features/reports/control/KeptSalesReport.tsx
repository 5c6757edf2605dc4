/*
 * Draws a refreshable list of kept sales for one outlet, while the caller supplies the loader, the
 * texts and the wording of causes. The till gate yields the outlet, the right to view and the
 * money format, and the read is keyed on the first two. Each entry then passes through `kindOf`
 * and `causesOf` into a card. Without the right, a locked notice takes the place of the list.
 */
import { useEffect, useEffectEvent } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useIsInFront, useServerData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Banner, Card, EmptyState } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { useTillReportGate } from '@/components/report/use-till-report-gate';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { REPORT_HUB_HREF } from '@/lib/reports/hub';
import { FORM_SCREEN_WIDE_MAX_WIDTH } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

interface KeptSalesReportProps<Entry> {
  title: string;
  explanation: string;
  lockedTitle: string;
  load(storeId: string): Promise<Entry[]>;
  kindOf?(entry: Entry): string;
  /**
   * Each string becomes a line of its own on the card; an empty array leaves the heading alone.
   */
  causesOf(entry: Entry, money: (cents: number) => string): readonly string[];
}

/** Sales that the server kept although a rule spoke against them, for somebody to look at. */
export function KeptSalesReport<Entry extends { id: string; created_at: string }>({
  title,
  explanation,
  lockedTitle,
  load,
  kindOf = () => 'Sale',
  causesOf,
}: KeptSalesReportProps<Entry>) {
  const { storeId, canView, loading, money } = useTillReportGate('reports:view_staff');
  const goBack = useSafeBackHandler(REPORT_HUB_HREF);
  const timezone = useStoreTimezone(storeId);
  // The key is null unless there is both an outlet and the right to view, and it changes with the
  // outlet.
  const { data, error, retry, isRefreshing } = useServerData(storeId && canView ? storeId : null, () =>
    load(storeId ?? ''),
  );
  const isInFront = useIsInFront();
  // An effect event sees the newest `data`, `error` and `retry` without being a dependency; as
  // dependencies they would run the effect after each answer and read again without end. The check
  // skips the first showing, when the first read has neither answered nor failed.
  const readAgain = useEffectEvent(() => (data || error) && retry());
  useEffect(() => {
    if (isInFront) readAgain();
  }, [isInFront]);

  // The banner sits in the list's header, so an error from a refresh can stand above entries that
  // were read earlier.
  const head = (
    <View style={styles.head}>
      <Hint>{explanation}</Hint>
      {error ? <Banner tone="warning">{error.message || 'Could not load this report.'}</Banner> : null}
    </View>
  );
  // Without `canView` in the loading test, a locked screen would wait for data that doesn't come,
  // and its notice would stay hidden. An error also ends the waiting, so that the banner can be
  // seen.
  return (
    <ReportScreenLayout
      title={title}
      onBack={goBack}
      scrollable={false}
      loading={loading || (canView && !data && !error)}
      actions={
        canView ? [{ key: 'refresh', label: 'Refresh', icon: 'refresh', loading: isRefreshing, onPress: retry }] : []
      }
    >
      {canView ? (
        <FlatList
          data={data}
          keyboardShouldPersistTaps="handled"
          tabIndex={0}
          keyExtractor={(entry) => entry.id}
          contentContainerStyle={styles.list}
          ListHeaderComponent={head}
          ListEmptyComponent={
            error ? null : <EmptyState icon="checkmark-circle-outline" title="None in the recent list." />
          }
          renderItem={({ item }) => (
            <KeptSale
              head={`${kindOf(item)} · ${formatStoreDateTime(item.created_at, timezone)}`}
              causes={causesOf(item, money)}
            />
          )}
        />
      ) : (
        <EmptyState icon="lock-closed-outline" title={lockedTitle} />
      )}
    </ReportScreenLayout>
  );
}

function KeptSale({ head, causes }: { head: string; causes: readonly string[] }) {
  const colors = useThemeColor();
  return (
    <Card style={styles.entry}>
      <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
        {head}
      </AppText>
      {causes.length > 0 ? <Hint>{causes.join('\n')}</Hint> : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  list: { gap: 12, maxWidth: FORM_SCREEN_WIDE_MAX_WIDTH, paddingBottom: 40 },
  head: { gap: 12 },
  entry: { gap: 4 },
});
