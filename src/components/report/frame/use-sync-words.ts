/*
 * Puts together two texts for a report: a stamp of how old its figures are, and at most one notice
 * about syncing. What the page passes in comes before what the sync store knows, and the clock at
 * opening is the last resort for the stamp.
 */
import { useState } from 'react';
import { resolveStoreTimezone } from '@/lib/dates/store-timezone';
import { formatFreshnessStamp } from '@/lib/reports/metric-snapshot';
import { getPendingPullUserMessage, useSyncAttentionStore } from '@/stores/sync-attention-store';
import type { ReportFrameProps } from './props';

const STALE = 'Sync needed — data may be stale until the next successful sync.';

type SyncProps = Pick<
  ReportFrameProps<never>,
  'asOf' | 'timezone' | 'freshnessLabel' | 'pendingSyncCount' | 'syncMessage'
>;

/** How fresh the figures are, and why they may differ from the server's. */
export function useSyncWords({ asOf, timezone, freshnessLabel, pendingSyncCount = 0, syncMessage }: SyncProps) {
  // `Date.now` is passed uncalled, so React runs it for the first render alone and the stamp
  // doesn't creep forward with later ones.
  const [openedAt] = useState(Date.now);
  const lastSyncAt = useSyncAttentionStore((state) => state.lastSyncAt);
  const behind = useSyncAttentionStore(({ hasPendingPull, reason, upgradeMessage }) =>
    hasPendingPull ? getPendingPullUserMessage(reason, upgradeMessage) || STALE : null,
  );
  const unsent =
    pendingSyncCount > 0 && `${pendingSyncCount} change(s) still waiting to sync. Reports reflect local data.`;
  // An empty `freshnessLabel` still stands because of `??`, whereas an empty `syncMessage` gives
  // way to unsent changes, and those to a pending pull.
  return {
    freshness:
      freshnessLabel ??
      formatFreshnessStamp({ asOf: asOf ?? lastSyncAt ?? openedAt, timezone: resolveStoreTimezone(timezone) }),
    notice: syncMessage || unsent || behind,
  };
}
