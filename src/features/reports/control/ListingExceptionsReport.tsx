import { useEffect, useEffectEvent } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useIsInFront, useServerData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Banner, Card, EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { useTillReportGate } from '@/components/report/use-till-report-gate';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { REPORT_HUB_HREF } from '@/lib/reports/hub';
import { type ListingException, listListingExceptions } from '@/services/reports/sale-controls';
import { FORM_SCREEN_WIDE_MAX_WIDTH } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

function causeText({ timing, reason }: { timing?: string; reason?: string }): string {
  if (timing === 'sold_before_delist') return 'Sold before the product was turned off here.';
  if (timing === 'never_listed') return 'This product was not listed at this outlet.';
  if (reason === 'off_catalog') return 'This product is not on this outlet’s catalog.';
  return reason === 'product_inactive'
    ? 'This product is paused for every outlet.'
    : 'This line was outside the listing.';
}

export function ListingExceptionsReport() {
  const { storeId, canView, loading } = useTillReportGate('reports:view_staff');
  const colors = useThemeColor();
  const goBack = useSafeBackHandler(REPORT_HUB_HREF);
  const timezone = useStoreTimezone(storeId);
  const { data, error, retry, isRefreshing } = useServerData(storeId && canView ? storeId : null, () =>
    listListingExceptions(storeId ?? ''),
  );
  const isInFront = useIsInFront();
  const readAgain = useEffectEvent(() => (data || error) && retry());
  useEffect(() => {
    if (isInFront) readAgain();
  }, [isInFront]);

  const head = (
    <View style={styles.head}>
      <AppText variant="sm" style={{ color: colors.neutral }}>
        These sales and booked orders were kept. The product was not on this outlet’s list at the time, or it was turned
        off after the sale was rung.
      </AppText>
      {error ? <Banner tone="warning">{error.message || 'Could not load this report.'}</Banner> : null}
    </View>
  );
  return (
    <ReportScreenLayout
      title="Sold outside listing"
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
          tabIndex={0}
          keyExtractor={(entry) => entry.id}
          contentContainerStyle={styles.list}
          ListHeaderComponent={head}
          ListEmptyComponent={
            error ? null : <EmptyState icon="checkmark-circle-outline" title="None in the recent list." />
          }
          renderItem={({ item }) => <Entry entry={item} timezone={timezone} />}
        />
      ) : (
        <EmptyState icon="lock-closed-outline" title="You need staff reports to see sales outside the listing." />
      )}
    </ReportScreenLayout>
  );
}

function Entry({ entry, timezone }: { entry: ListingException; timezone: string }) {
  const colors = useThemeColor();
  const causes = (entry.exceptions ?? []).map((cause) =>
    [cause.product_name, causeText(cause)].filter(Boolean).join(': '),
  );
  return (
    <Card style={styles.entry}>
      <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
        {`${entry.kind === 'order' ? 'Booked order' : 'Sale'} · ${formatStoreDateTime(entry.created_at, timezone)}`}
      </AppText>
      {causes.length > 0 ? (
        <AppText variant="sm" style={{ color: colors.neutral }}>
          {causes.join('\n')}
        </AppText>
      ) : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  list: { gap: 12, maxWidth: FORM_SCREEN_WIDE_MAX_WIDTH, paddingBottom: 40 },
  head: { gap: 12 },
  entry: { gap: 4 },
});
