/*
 * Asks where the selected store's member should land, and moves on once the answer is a route
 * other than this waiting screen. The question is handed to `useRepeatedCheck`, whose result the
 * panel takes as `wait`.
 */
import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import { Button } from '@/components/kit';
import { MIGRATION_WAITING_HREF, STORE_SELECTION_HREF } from '@/lib/landing/routes';
import { resolvePostStoreEntryRoute } from '@/services/session/landing';
import { useAuthStore } from '@/stores/auth-store';
import { succeedOutletLaunch } from '@/stores/outlet-launch-store';
import { HoldingPanel } from './HoldingPanel';
import { useRepeatedCheck } from './use-repeated-check';

/** Holds the team of an outlet until its owner has set it up. */
export function StoreMigrationWaitingScreen() {
  const router = useRouter();
  const store = useAuthStore((state) => state.selectedStore);
  const wait = useRepeatedCheck(async (signal) => {
    // Without a selected store there is nothing to wait for, so the person chooses one again.
    if (!store) return router.replace(STORE_SELECTION_HREF);
    const route = await resolvePostStoreEntryRoute(store.id, { signal });
    // An answer that comes after the abort must not navigate any more. While the answer is this
    // very screen, nothing moves.
    if (!signal.aborted && route !== MIGRATION_WAITING_HREF) router.replace(route);
  });
  // The launch that led here has arrived.
  useEffect(() => succeedOutletLaunch(), []);
  return (
    <HoldingPanel
      icon="hourglass-outline"
      title="Almost ready"
      text={`The owner of ${store?.name ?? 'this store'} still has to finish its setup. You can start as soon as that is done.`}
      wait={wait}
    >
      <Button variant="ghost" title="Choose another store" onPress={() => router.replace(STORE_SELECTION_HREF)} />
    </HoldingPanel>
  );
}
