import { getSyncRecoveryBackoffMs } from '@/db/marks/sync-recovery-state';
import { runHeadlessAutoBootstrap } from '@/services/sync/anomalies/headless-bootstrap';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

/** Somebody has just opened the outlet and wants to sell. */
const FIRST_TRY_MS = 60_000;
const NEXT_TRY_MS = 5 * 60_000;

let timer: ReturnType<typeof setTimeout> | undefined;

/** The new snapshot of an outlet that was opened with older data, as soon as nobody sells. */
export function followWithSnapshot(storeId: string, waitMs = FIRST_TRY_MS, failures = 0): void {
  clearTimeout(timer);
  timer = setTimeout(async () => {
    const isOpen = () => openStoreIdOf(useAuthStore.getState()) === storeId;
    // Where cashiers take turns, the one that the last of them was owed may have come meanwhile.
    if (!isOpen() || !(await storeService.owesSnapshot(storeId))) return;
    const result = await runHeadlessAutoBootstrap(storeId).catch(() => null);
    if (result?.ok || !isOpen()) return;
    if (result?.skipped !== 'import_failed') return followWithSnapshot(storeId, NEXT_TRY_MS, failures);
    // Nothing is sent during a download. On a line that is too weak for it, sales would wait again and again.
    followWithSnapshot(storeId, getSyncRecoveryBackoffMs(failures + 1), failures + 1);
  }, waitMs);
}
