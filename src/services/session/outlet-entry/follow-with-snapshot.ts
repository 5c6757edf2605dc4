import { getSyncRecoveryBackoffMs } from '@/db/marks/sync-recovery-state';
import { hasServerBalances } from '@/services/sync/anomalies/customer-balances';
import { runHeadlessAutoBootstrap } from '@/services/sync/anomalies/headless-bootstrap';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

/** Somebody has just opened the outlet and wants to sell. */
const FIRST_TRY_MS = 60_000;
const NEXT_TRY_MS = 5 * 60_000;

/** Of so many, a snapshot is long in coming, and whoever pays while it is written waits for 8 seconds and more. */
const MANY_SALES = 5000;

/** Whether the outlet gets one today. Null while that can't be told. */
async function isDue(storeId: string): Promise<boolean | null> {
  const { counts } = (await storeService.getBootstrapMetadata(storeId)) ?? {};
  if ((counts?.transactions ?? 0) < MANY_SALES || (await storeService.owesSnapshot(storeId, 7))) return true;
  const isSame = await hasServerBalances(storeId).catch(() => null);
  if (isSame !== null) return !isSame;
  // Once the pull has failed for a day, only a snapshot brings what the others sold and were paid.
  return (await storeService.wasSyncedLately(storeId)) ? null : true;
}

let timer: ReturnType<typeof setTimeout> | undefined;

/** The new snapshot of an outlet that was opened with older data, as soon as nobody sells. */
export function followWithSnapshot(storeId: string, waitMs = FIRST_TRY_MS, failures = 0): void {
  clearTimeout(timer);
  timer = setTimeout(async () => {
    const isOpen = () => openStoreIdOf(useAuthStore.getState()) === storeId;
    // Where cashiers take turns, the one that the last of them was owed may have come meanwhile.
    if (!isOpen() || !(await storeService.owesSnapshot(storeId))) return;
    const due = await isDue(storeId);
    if (due === false || !isOpen()) return;
    if (due === null) return followWithSnapshot(storeId, NEXT_TRY_MS, failures);
    const result = await runHeadlessAutoBootstrap(storeId).catch(() => null);
    if (result?.ok || !isOpen()) return;
    if (result?.skipped !== 'import_failed') return followWithSnapshot(storeId, NEXT_TRY_MS, failures);
    // Nothing is sent during a download. On a line that is too weak for it, sales would wait again and again.
    followWithSnapshot(storeId, getSyncRecoveryBackoffMs(failures + 1), failures + 1);
  }, waitMs);
}
