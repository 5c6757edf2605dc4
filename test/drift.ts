import { expect } from 'vitest';
import { withLocalDb } from '@/db';
import { listAnomalyCountDiffs, listAnomalyKinds } from '@/lib/sync/drift/anomaly';
import { compareWithServer } from '@/services/sync/anomalies/compare';
import { hasServerBalances } from '@/services/sync/anomalies/customer-balances';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { fetchAnomalyServerCounts } from '@/services/sync/server-counts';

/** Syncs, and gives what the till's own check then finds. One look: an alarm would take two, and mend its own cause. */
export async function findDriftAfterSync(storeId: string) {
  await runSyncCycle('manual');
  await runSyncCycle('manual');
  const counts = await fetchAnomalyServerCounts();
  if (!counts) throw new Error('The server sent no counts.');
  const { drift, isWhole } = await withLocalDb((db) => compareWithServer(db, storeId, counts));
  return { kinds: listAnomalyKinds(drift), differences: listAnomalyCountDiffs(drift), isWhole };
}

export async function expectNoDrift(storeId: string): Promise<void> {
  expect(await findDriftAfterSync(storeId)).toEqual({ kinds: [], differences: [], isWhole: true });
  expect(await hasServerBalances(storeId)).toBe(true);
}
