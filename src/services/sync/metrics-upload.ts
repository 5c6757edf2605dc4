// No caller yet.

import { API_BASE_URL } from '@/constants/api';
import { secureStorage } from '@/lib/access/secure-storage';
import { loggingService } from '@/lib/diagnostics/logger';
import { invalidateSessionAndPrompt } from '@/services/api/session-expiry';

/** Sends the record of one sync cycle. Sent once and past the REST client: its retries and waits are for real work. */
export async function logSyncMetrics(payload: Record<string, unknown>): Promise<void> {
  try {
    const token = await secureStorage.getAuthToken();
    if (token) await sendMetrics(payload, token);
  } catch (error) {
    console.warn('[loggingService] Failed to send sync metrics');
    void loggingService.logError(error, 'SyncMetrics');
  }
}

async function sendMetrics(payload: Record<string, unknown>, token: string): Promise<void> {
  const answer = await fetch(`${API_BASE_URL}/logs/mobile-sync`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify({ event: 'mobile_sync_cycle', payload }),
  });
  if (answer.ok) return;
  if (answer.status === 401) {
    await invalidateSessionAndPrompt({
      reason: 'Your session expired. Please sign in again to continue syncing changes.',
      showAlert: false,
      source: 'sync-metrics',
    });
  }
  throw new Error(`HTTP error! status: ${answer.status}`);
}
