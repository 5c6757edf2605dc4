/*
 * Lists the user's outlets and opens the one that is tapped. Opening runs in a fixed order: fetch
 * and set up the store, make it the selected store, then navigate. Progress messages and errors
 * from these steps appear as banners above the list, which stays in place so that another try is
 * possible.
 */
import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Banner, Button, Card, EmptyState, FormScreenLayout } from '@/components/kit';
import { Text } from '@/components/Text';
import { getUserStores, type UserStore } from '@/services/auth/user-stores';
import { navigateAfterStoreEntry } from '@/services/landing';
import { storeService } from '@/services/store';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export function ChooseOutletScreen() {
  const colors = useThemeColor();
  const router = useRouter();
  // Null means not loaded, an empty list means no outlets. A failed load leaves it null, so "No
  // outlets yet" doesn't appear beside the error.
  const [stores, setStores] = useState<UserStore[] | null>(null);
  const [progress, setProgress] = useState<string | null>(null);
  const [problem, setProblem] = useState<string | null>(null);

  useEffect(() => {
    getUserStores().then(setStores, () => setProblem('Your outlets could not be loaded.'));
  }, []);

  const open = async (storeId: string) => {
    setProblem(null);
    try {
      const { store } = await storeService.downloadAndBootstrapStore(storeId, {
        // The message does two jobs: it fills the banner and, while set, takes onPress away from
        // the cards, so no second outlet can be tapped.
        onProgress: ({ message }) => setProgress(message),
      });
      // Set only after the download has succeeded; if that throws, the previous selection stays
      // and no navigation happens.
      useAuthStore.getState().setSelectedStore(store);
      await navigateAfterStoreEntry(storeId, router);
    } catch (error) {
      setProblem(error instanceof Error ? error.message : 'The outlet could not be opened.');
    } finally {
      // Runs after success and failure alike; a leftover message would keep the cards disabled
      // after an error.
      setProgress(null);
    }
  };

  return (
    <FormScreenLayout title="Choose an outlet" contentStyle={{ gap: 12 }}>
      {problem ? <Banner tone="danger">{problem}</Banner> : null}
      {progress ? <Banner>{progress}</Banner> : null}
      {stores?.length === 0 ? <EmptyState title="No outlets yet" icon="storefront-outline" /> : null}
      {stores?.map((store) => (
        <Card
          key={store.id}
          accessibilityLabel={`Open ${store.name}`}
          onPress={progress ? undefined : () => void open(store.id)}
        >
          <Text style={[styles.name, { color: colors.neutralStrong }]}>{store.name}</Text>
          <Text style={{ color: colors.neutral }}>{store.role}</Text>
        </Card>
      ))}
      <Button variant="ghost" title="Sign out" onPress={() => void useAuthStore.getState().logout()} />
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({ name: { fontSize: FONT_SIZE.lg, fontWeight: '600' } });
