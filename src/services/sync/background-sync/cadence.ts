/*
 * Keeps the background sync settings in the key-value store and works out from them, the circuit
 * breaker, the network and the realtime socket how often to sync. The decision itself is left to a
 * function that is given all of this as plain values.
 */
import {
  type BackgroundSyncConfig,
  decideCadence,
  getDefaultConfig,
  type SyncCadence,
  sanitizeConfig,
  withoutExpiredOverride,
} from '@/lib/sync/cycle/cadence';
import { netInfo } from '@/platform/net-info';
import { keyValueStore } from '@/platform/storage/key-value';
import { getRealtimeChannel } from '@/services/sync/realtime/channel';
import { checkCircuitBreaker } from './circuit';

const BACKGROUND_SYNC_CONFIG_KEY = 'sync:background_config';

export async function loadConfig(): Promise<BackgroundSyncConfig> {
  try {
    // A missing entry is parsed as `null` and sanitized like any other value; unreadable JSON and
    // a failed read end in the defaults below.
    return sanitizeConfig(JSON.parse((await keyValueStore.getItem(BACKGROUND_SYNC_CONFIG_KEY)) ?? 'null'));
  } catch (error) {
    console.warn('[backgroundSync] Failed to parse background config; resetting to defaults', error);
    return getDefaultConfig();
  }
}

export async function saveConfig(config: BackgroundSyncConfig): Promise<void> {
  await keyValueStore.setItem(BACKGROUND_SYNC_CONFIG_KEY, JSON.stringify(config));
}

/** How often the device should sync by itself as things stand. An override that has ended is gone from the config. */
export async function determineCadence(): Promise<{ cadence: SyncCadence; config: BackgroundSyncConfig }> {
  // One moment serves both the override's end and the decision, so they cannot disagree.
  const now = new Date();
  const config = withoutExpiredOverride(await loadConfig(), now.getTime());
  const cadence = decideCadence(config, {
    now,
    circuitWaitMs: checkCircuitBreaker().waitMs,
    network: await netInfo.fetch().catch(() => ({ isConnected: null, isInternetReachable: null })),
    isSocketConnected: getRealtimeChannel()?.isConnected() ?? false,
  });
  return { cadence, config };
}
