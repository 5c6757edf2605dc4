import { ApiError } from '@/lib/api/api-error';
import { describeSyncResult, type SyncAnswer, UP_TO_DATE } from '@/lib/sync/cycle/cycle-words';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { listWorkWaitingElsewhere } from '@/services/sync/outbox/counts';
import { useAuthStore } from '@/stores/auth-store';
import { useOnlineReconnectStore } from '@/stores/online-reconnect-store';

/**
 * "Sync now", pressed by a person. Never fails: gives the words for what came of it, or null when the passcode is asked
 * for first.
 */
export async function syncNow(): Promise<SyncAnswer | null> {
  const answer = await triggerForegroundSync('manual').then(describeSyncResult, describeFailure);
  if (answer === UP_TO_DATE) return (await whatWaitsElsewhere()) ?? answer;
  const needsPasscode = answer.tone === 'error' && useAuthStore.getState().authMode === 'reauth_required';
  if (!needsPasscode) return answer;
  useOnlineReconnectStore.getState().open();
  return null;
}

/** Home counts it, too. */
async function whatWaitsElsewhere(): Promise<SyncAnswer | null> {
  const [outlet] = await listWorkWaitingElsewhere().catch(() => []);
  if (!outlet) return null;
  const { name, changes } = outlet;
  const text =
    changes === 1
      ? `1 change of ${name} waits here. Open ${name} to send it, or ask somebody who works there.`
      : `${changes} changes of ${name} wait here. Open ${name} to send them, or ask somebody who works there.`;
  return { tone: 'info', text };
}

/** Only a call's failure has words that were written for people. */
const describeFailure = (error: unknown): SyncAnswer =>
  describeSyncResult({
    status: 'failed',
    succeeded: 0,
    errorMessage: error instanceof ApiError ? error.message : null,
  });
