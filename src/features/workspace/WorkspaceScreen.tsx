import { StyleSheet } from 'react-native';
import { FormScreenLayout } from '@/components/kit';
import { TAB_SCREEN_SCROLL_END_PADDING, useTabBarSafePadding } from '@/components/tab-bar-clearance';
import { ScreenHeader } from '@/components/workspace/ScreenHeader';
import { useAuthStore } from '@/stores/auth-store';
import { DeviceDataCard } from './DeviceDataCard';
import { SessionCard } from './SessionCard';
import { ShelfLabelsCard } from './ShelfLabelsCard';
import { UploadsCard } from './UploadsCard';

/** A first home inside an outlet: what this device holds, and how its sync is doing. */
export function WorkspaceScreen({ title }: { title: string }) {
  const store = useAuthStore((state) => state.selectedStore);
  const paddingBottom = useTabBarSafePadding(TAB_SCREEN_SCROLL_END_PADDING);
  return (
    <FormScreenLayout
      header={<ScreenHeader title={title} subtitle={store?.name ?? undefined} />}
      safeAreaEdges={['left', 'right']}
      maxWidth={880}
      contentStyle={styles.cards}
      contentContainerStyle={{ paddingBottom }}
    >
      <SessionCard />
      {store ? (
        <>
          <UploadsCard storeId={store.id} />
          <DeviceDataCard storeId={store.id} />
          <ShelfLabelsCard storeId={store.id} />
        </>
      ) : null}
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({ cards: { gap: 16 } });
