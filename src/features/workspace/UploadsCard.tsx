/*
 * Shows the sync counters from useSyncHealth and offers a manual foreground sync. The button's
 * spinner follows health.isSyncing and not the promise it starts, so a sync begun elsewhere shows
 * here as well when the hook reports it. Without a last successful sync the card reads "Never".
 */
import { Banner, Button } from '@/components/kit';
import { triggerForegroundSync } from '@/services/background-sync';
import { FactList } from './FactList';
import { SectionCard } from './SectionCard';
import { useSyncHealth } from './use-sync-health';

/** What still waits to reach the server, and why it waits. */
export function UploadsCard() {
  const health = useSyncHealth();
  return (
    <SectionCard title="Sync">
      <FactList
        facts={[
          ['Waiting to upload', health.pendingCount],
          ['Failed', health.failedCount],
          ['Needs review', health.needsReviewCount],
          ['Last sync', health.lastSuccessfulSync ? new Date(health.lastSuccessfulSync).toLocaleString() : 'Never'],
        ]}
      />
      {health.lastError ? <Banner tone="warning">{health.lastError}</Banner> : null}
      <Button title="Sync now" loading={health.isSyncing} onPress={() => void triggerForegroundSync('manual')} />
    </SectionCard>
  );
}
