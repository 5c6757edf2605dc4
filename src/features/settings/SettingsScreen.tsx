/*
 * Lays out the settings as a header over a scrolling page of two columns, which become one where
 * space is short. The selected store gives the header its subtitle and the outlet and sample data
 * sections their store id. Those two are left out while no store is selected; the other sections
 * do not depend on it here.
 */
import { StyleSheet, View } from 'react-native';
import { ScreenWrapper } from '@/components/base/ScreenWrapper';
import { useLocalData } from '@/components/data';
import { ScreenHeader } from '@/components/workspace/ScreenHeader';
import { resolveActiveOutletDisplay } from '@/services/settings/active-outlet';
import { useAuthStore } from '@/stores/auth-store';
import { AccountSection } from './AccountSection';
import { ThisTillSection } from './display/ThisTillSection';
import { OutletSection } from './outlet/OutletSection';
import { SampleDataSection } from './outlet/SampleDataSection';
import { ElectronDataFoldersCard } from './support/ElectronDataFoldersCard';
import { SyncAndHelpSection } from './support/SyncAndHelpSection';

export function SettingsScreen() {
  const store = useAuthStore((state) => state.selectedStore);
  // The key holds both id and name, so switching to another store or renaming this one asks for
  // the outlet again.
  const outlet = useLocalData(`outlet:${store?.id}:${store?.name}`, [], () => resolveActiveOutletDisplay(store));
  // The store's own name serves as subtitle until the outlet has been read.
  return (
    <View style={styles.screen}>
      <ScreenHeader title="Settings" subtitle={outlet.data?.name ?? store?.name ?? undefined} />
      <ScreenWrapper scrollable includeTopSafeArea={false} contentContainerStyle={styles.page}>
        <View style={styles.columns}>
          <View style={styles.column}>
            <ThisTillSection />
            <SyncAndHelpSection />
          </View>
          <View style={styles.column}>
            {store ? <OutletSection storeId={store.id} /> : null}
            {store ? <SampleDataSection storeId={store.id} /> : null}
            <ElectronDataFoldersCard />
            <AccountSection />
          </View>
        </View>
      </ScreenWrapper>
    </View>
  );
}

/**
 * A column asks for 420, so two fit side by side from 420 + 24 + 420 = 864 within the padding.
 * Below that the second wraps under the first, and each grows to the full width.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  page: { paddingHorizontal: 16 },
  columns: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: 24, maxWidth: 1200 },
  column: { flexGrow: 1, flexShrink: 1, flexBasis: 420, gap: 24 },
});
