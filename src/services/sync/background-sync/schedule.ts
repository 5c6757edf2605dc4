import { BACKGROUND_SYNC_TASK_NAME } from '@/constants/background-tasks';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { nowIso } from '@/lib/dates/time';
import { type BackgroundSyncConfig, type SyncCadence, withOverride } from '@/lib/sync/cycle/cadence';
import { backgroundTasks } from '@/platform/app/background-task';
import { syncService } from '@/services/sync/outbox';
import { determineCadence, loadConfig, saveConfig } from './cadence';

const FIRST_INTERVAL_SECONDS = 900;
const SHORTEST_INTERVAL_SECONDS = 60;

/** The start of the application and a change of the rhythm may come together; each reads the config, then writes it. */
const inTurn = createKeyedQueue();

/** Has the platform start a sync from time to time, as often as things stand now. False when it can't. Never fails. */
export function registerBackgroundSync(): Promise<boolean> {
  return inTurn('schedule', register);
}

async function register(): Promise<boolean> {
  try {
    if (!(await backgroundTasks.areAllowed())) {
      console.warn('[backgroundSync] Background tasks are disabled on this device');
      return false;
    }
    const { cadence, config } = await determineCadence();
    if (!(await backgroundTasks.isRegistered(BACKGROUND_SYNC_TASK_NAME))) {
      await backgroundTasks.register(BACKGROUND_SYNC_TASK_NAME, FIRST_INTERVAL_SECONDS);
      config.registered = true;
    }
    await saveConfig(await applyCadence(cadence, config));
    const { intervalMinutes, reason, overrideIntervalMinutes, overrideReason } = cadence;
    await syncService.updateScheduleState({ intervalMinutes, reason, overrideIntervalMinutes, overrideReason });
    return true;
  } catch (error) {
    console.error('[backgroundSync] Failed to register background sync task', error);
    return false;
  }
}

/** The system changes an interval only by a new registration. One that fails leaves the old rhythm. */
async function applyCadence(
  { intervalMinutes }: SyncCadence,
  config: BackgroundSyncConfig,
): Promise<BackgroundSyncConfig> {
  const seconds = Math.max(SHORTEST_INTERVAL_SECONDS, Math.round(intervalMinutes * 60));
  try {
    await backgroundTasks.unregister(BACKGROUND_SYNC_TASK_NAME).catch(() => {});
    await backgroundTasks.register(BACKGROUND_SYNC_TASK_NAME, seconds);
  } catch (error) {
    console.warn('[backgroundSync] The cadence could not be applied through the OS scheduler', error);
  }
  return { ...config, lastIntervalMinutes: intervalMinutes, lastUpdatedAt: nowIso() };
}

/** Forces another rhythm, for good or for so many minutes. */
export async function setBackgroundSyncOverride(
  minutes: number,
  options: { reason?: string; ttlMinutes?: number } = {},
): Promise<void> {
  await inTurn('schedule', async () => saveConfig(withOverride(await loadConfig(), minutes, options, Date.now())));
  await registerBackgroundSync();
}
