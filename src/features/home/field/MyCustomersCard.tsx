/*
 * Shows two customer counts for one rep in one store, read through the local data hook. Only the
 * first row can be tapped, and it opens the customers tab.
 */
import { router } from 'expo-router';
import { useLocalData } from '@/components/data';
import { LinkRow } from '@/components/kit/LinkRow';
import { countLocalRecruiting } from '@/services/customers/recruiting';
import { HomeCard } from '../HomeCard';

/** How many customers are in the rep's book, and how many they brought in. */
export function MyCustomersCard({ storeId, userId }: { storeId: string; userId: string }) {
  // Store and user are both in the key, so counts of different reps or stores stay apart.
  const counts = useLocalData(`recruited:${storeId}:${userId}`, ['customers'], () =>
    countLocalRecruiting({ storeId, userId }),
  );
  // Without data there is no card at all, neither a spinner nor zeros.
  if (!counts.data) return null;
  const { owned, created } = counts.data;
  return (
    <HomeCard title="My customers">
      <LinkRow
        icon="people-outline"
        label="In my book"
        figure={String(owned)}
        onPress={() => router.navigate('/(tabs)/customers')}
      />
      <LinkRow icon="person-add-outline" label="Recruited by me" figure={String(created)} />
    </HomeCard>
  );
}
