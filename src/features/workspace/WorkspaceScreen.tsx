/*
 * Lays out the workspace cards under a header that names the selected store. The auth store
 * supplies the outlet, and its id is handed down to the cards that need one. Desktop widths put
 * two columns side by side, and narrower ones stack the same views.
 */
import { StyleSheet, View } from 'react-native';
import { FormScreenLayout } from '@/components/kit';
import { TAB_SCREEN_SCROLL_END_PADDING, useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { ScreenHeader } from '@/components/workspace/ScreenHeader';
import { useAuthStore } from '@/stores/auth-store';
import { useResponsive } from '@/theme/responsive';
import { DeviceDataCard } from './DeviceDataCard';
import { SessionCard } from './SessionCard';
import { ShelfLabelsCard } from './ShelfLabelsCard';
import { UploadsCard } from './UploadsCard';

/** A first home inside an outlet: what this device holds, and how its sync is doing. */
export function WorkspaceScreen({ title }: { title: string }) {
  // Without a selected store only the session card remains, and the header has no subtitle.
  const store = useAuthStore((state) => state.selectedStore);
  const { isDesktop, width } = useResponsive();
  // The padding goes to the scroll content, so the last card can scroll clear of the tab bar.
  const paddingBottom = useTabBarSafePadding(TAB_SCREEN_SCROLL_END_PADDING);
  return (
    <FormScreenLayout
      header={<ScreenHeader title={title} subtitle={store?.name ?? undefined} />}
      safeAreaEdges={['left', 'right']}
      maxWidth={width}
      contentStyle={[styles.cards, isDesktop && styles.sideBySide]}
      contentContainerStyle={{ paddingBottom }}
    >
      <View style={[styles.cards, isDesktop && styles.column]}>
        {store ? (
          <>
            <UploadsCard storeId={store.id} />
            <DeviceDataCard storeId={store.id} />
          </>
        ) : null}
        <SessionCard />
      </View>
      <View style={isDesktop && styles.column}>{store ? <ShelfLabelsCard storeId={store.id} /> : null}</View>
    </FormScreenLayout>
  );
}

/**
 * On desktop both columns share the width equally up to 720 each, and flex-start keeps the shorter
 * one from stretching to the height of the other.
 */
const styles = StyleSheet.create({
  cards: { gap: 16 },
  sideBySide: { flexDirection: 'row', alignItems: 'flex-start' },
  column: { flex: 1, maxWidth: 720 },
});
