import { StyleSheet, View } from 'react-native';
import { FormScreenLayout } from '@/components/kit';
import { useAuthStore } from '@/stores/auth-store';
import { DeviceDataCard } from './DeviceDataCard';
import { SessionCard } from './SessionCard';
import { ShelfLabelsCard } from './ShelfLabelsCard';
import { UploadsCard } from './UploadsCard';

/** Where a signed-in person stands once an outlet is open: what this device holds, and how its sync is doing. */
export function WorkspaceScreen() {
  const store = useAuthStore((state) => state.selectedStore);
  return (
    <FormScreenLayout title={store?.name ?? 'Vesk POS'} maxWidth={880}>
      <View style={styles.cards}>
        <SessionCard />
        {store ? (
          <>
            <UploadsCard />
            <DeviceDataCard storeId={store.id} />
            <ShelfLabelsCard storeId={store.id} />
          </>
        ) : null}
      </View>
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({ cards: { gap: 16 } });
