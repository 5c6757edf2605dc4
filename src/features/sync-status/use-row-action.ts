import { useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { showSyncAnswer } from '@/components/status/show-sync-answer';
import { messageOr } from '@/lib/values/error-message';
import { syncNow } from '@/services/sync/background-sync/sync-now';
import { syncService } from '@/services/sync/outbox';

/** Settles one outbox row at a time. The counts follow, and with them every list of the outbox. */
export function useRowAction() {
  const [busyId, setBusyId] = useState<string | null>(null);
  async function act(id: string, work: () => Promise<unknown>, { thenSync = false } = {}): Promise<void> {
    if (busyId) return;
    setBusyId(id);
    try {
      await work();
      await syncService.publishQueueSummaryToEvents();
      if (thenSync) showSyncAnswer(await syncNow());
    } catch (error) {
      showErrorToast(messageOr(error, 'That did not work. Try again in a moment.'));
    }
    setBusyId(null);
  }
  return { busyId, act };
}
