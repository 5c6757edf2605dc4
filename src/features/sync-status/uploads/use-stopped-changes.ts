import { useEffect, useState } from 'react';
import { getApiRateLimitWaitMs } from '@/services/api';
import { listStoppedChanges, listWaitingReasons, type StoppedChangeList } from '@/services/device/stopped-changes';
import { syncService } from '@/services/sync/outbox';
import { listWorkWaitingElsewhere } from '@/services/sync/outbox/counts';
import { syncEvents } from '@/stores/sync-events';
import { useSyncAccess } from '../use-sync-access';

/** Each change that the server lacks is counted under one of them. */
export interface UnsentCounts {
  pending: number;
  failed: number;
  needsReview: number;
}

export interface StoppedChanges extends StoppedChangeList {
  counts: UnsentCounts;
  /** What the server wants before it takes some of the others. */
  waitingFor: string[];
  /** Why the last sync failed, until one succeeds. */
  lastFailure: string | null;
  /** The server has asked for a pause. That is no failure, but nothing is sent meanwhile. */
  isServerBusy: boolean;
  /** What waits for other outlets, and goes out once they are open. */
  elsewhere: { name: string; changes: number }[];
}

async function countUnsent(): Promise<UnsentCounts> {
  const { pending, processing, failed, needsReview } = await syncService.getSummary({ syncOutletOnly: true });
  return { pending: pending + processing, failed: failed - needsReview, needsReview };
}

/** The changes that wait for a person, read anew whenever the outbox moved. Undefined until the first answer. */
export function useStoppedChanges(storeId: string | null): StoppedChanges | undefined {
  const { userId, role, canManageQueue } = useSyncAccess();
  const [answer, setAnswer] = useState<StoppedChanges>();

  useEffect(() => {
    let isShown = true;
    let isReading = false;
    let isOutdated = false;
    const read = async () => {
      isOutdated = true;
      if (isReading) return;
      isReading = true;
      while (isOutdated && isShown) {
        isOutdated = false;
        try {
          const list = await listStoppedChanges({ userId, role, canManageQueue }, storeId);
          const waitingFor = await listWaitingReasons(storeId);
          const counts = await countUnsent();
          const { lastFailureMessage } = await syncService.getPullStatusSnapshot();
          const elsewhere = await listWorkWaitingElsewhere();
          const isServerBusy = getApiRateLimitWaitMs('sync') > 0;
          if (!isShown) break;
          setAnswer({ ...list, waitingFor, counts, lastFailure: lastFailureMessage, isServerBusy, elsewhere });
        } catch (error) {
          console.warn('[useStoppedChanges] The outbox could not be read', error);
        }
      }
      isReading = false;
    };
    const stop = syncEvents.subscribeHealth(() => void read());
    return () => {
      isShown = false;
      stop();
    };
  }, [storeId, userId, role, canManageQueue]);

  return answer;
}
