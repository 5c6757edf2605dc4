import { getLocalSchemaBaselineBreach } from '@/db/migrations';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { serverClockOffsetMs } from '@/lib/api/server-clock';
import {
  openRecommendedQuickFix,
  runSchemaHandshake,
  type SchemaHandshakeResult,
} from '@/services/sync/schema-handshake';
import {
  clearSchemaDriftAfterPassingHandshake,
  getPendingPullUserMessage,
  type SyncAttentionReason,
  useSyncAttentionStore,
} from '@/stores/sync-attention-store';
import type { SyncCycleContext } from './cycle-context';
import type { CycleVerdict } from './cycle-summary';

/**
 * The contract rarely changes. It is asked for again after this time, and when somebody else or another outlet syncs. So it
 * is after a sleep, whose answer tells how wrong this device's clock is: what is sent next is dated by that.
 */
const VALID_FOR_MS = 3_600_000;

let accepted = { by: '', atMs: 0, tellsTime: false };

/**
 * Makes sure that this device and the server still agree on the shape of the outlet's data, and learns what the server
 * offers for it, the change feed above all. Gives the reason when sync must wait.
 */
export async function findContractObstacle({
  session,
  signal,
}: Pick<SyncCycleContext, 'session' | 'signal'>): Promise<Pick<CycleVerdict, 'status' | 'errorMessage'> | null> {
  const { storeId, userId } = session;
  if (!storeId) return null;
  const by = `${userId}:${storeId}`;
  const ageMs = Date.now() - accepted.atMs;
  const hasSlept = accepted.tellsTime && serverClockOffsetMs() === null;
  if (accepted.by === by && ageMs >= 0 && ageMs < VALID_FOR_MS && !hasSlept) return null;

  const result = await runSchemaHandshake({
    token: await secureStorage.getAuthToken(),
    deviceId: await getOrCreateDeviceId(),
    storeId,
    signal,
  });
  if (signal.aborted) return null;
  // Without an answer the device goes on as before, and asks again with the next cycle.
  // A browser may keep from us when another host has answered.
  if (result.response && !result.blockSync)
    accepted = { by, atMs: Date.now(), tellsTime: serverClockOffsetMs() !== null };
  clearSchemaDriftAfterPassingHandshake(result, { baselineBreached: getLocalSchemaBaselineBreach() !== null });
  if (!result.blockSync) {
    openRecommendedQuickFix({ recommended_action: result.effectiveRecommendedAction });
    return null;
  }
  return { status: 'skipped', errorMessage: raiseAttention(result) };
}

/** Tells the person at the till what sync waits for. */
function raiseAttention({ response, effectiveRecommendedAction }: SchemaHandshakeResult): string | null {
  const reason: SyncAttentionReason =
    effectiveRecommendedAction === 'update_app' ? 'client_upgrade_required' : 'server_update';
  const message = response?.client?.drift?.upgrade_message ?? null;
  useSyncAttentionStore.getState().markPendingPull(reason, message);
  return getPendingPullUserMessage(reason, message);
}
