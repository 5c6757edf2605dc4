import { StyleSheet, View } from 'react-native';
import { Banner } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { showSuccessToast } from '@/components/overlays/toast';
import { ReportScreenLayout, type ReportScreenLayoutProps } from '@/components/report/ReportScreenLayout';
import { useStockloom } from './StockloomProvider';

/** The frame of every stock screen. A body that scrolls by itself keeps clear of the tab bar by itself. With `loading` false it has something to show before the stock is loaded. */
export function StockloomScreen({ bodyStyle, banner, loading, children, ...layout }: ReportScreenLayoutProps) {
  const { hydrate } = useStockloom();
  const onBack = useSafeBackHandler();
  const clearance = useTabBarSafePadding();
  return (
    <ReportScreenLayout
      onBack={onBack}
      loadingLabel="Loading store stock..."
      {...layout}
      loading={loading ?? hydrate === 'loading'}
      banner={
        hydrate === 'failed' ? (
          <StockloomBanner message="Could not load store stock. Open Stock again after a sync." />
        ) : (
          banner
        )
      }
      bodyStyle={[styles.body, bodyStyle]}
    >
      {children}
      {layout.scrollable === false ? null : <View style={{ paddingBottom: clearance }} />}
    </ReportScreenLayout>
  );
}

export function StockloomBanner({
  message = 'Quantities are this outlet’s Floor and warehouses.',
}: {
  message?: string;
}) {
  return <Banner tone="warning">{message}</Banner>;
}

export const toastStockSaved = (ref?: string | null): void => showSuccessToast(ref ? `Saved ${ref}.` : 'Saved.');

const styles = StyleSheet.create({ body: { gap: 12 } });
