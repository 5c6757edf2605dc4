import { showError } from '@/components/overlays/alerts';
import { getLocalDb, isFirstDatabaseUnderWay } from '@/db';
import {
  cancelStartupIntegrityScan,
  scheduleStartupIntegrityScan,
  setStartupIntegrityPass,
} from '@/db/faults/startup-integrity';
import { initObservability } from '@/lib/diagnostics/error-reporting';
import { OTHER_WINDOW_SILENT_TEXT } from '@/lib/diagnostics/sqlite-error';
import { firstScreen } from '@/platform/app/first-screen';
import { getUpdateAdapter } from '@/services/device/app-updates';
import { finishInterruptedInstall } from '@/services/device/replace-data/interrupted';
import { startIdleLogoutChecks } from '@/services/session/idle-logout';
import { installQuitSignOutGuard } from '@/services/session/shutdown-marks';
import { primeUnauthenticatedLanding } from '@/services/session/unauthenticated-landing';
import { useAuthStore } from '@/stores/auth-store';
import { useMessageStore } from '@/stores/message-store';
import { useNotificationStore } from '@/stores/notification-store';
import { captureInitialDeepLink } from '../navigation/deep-link-intent';
import { followStaffSession } from './staff-session';

/**
 * What the first screen waits for, in the order in which it may start. Everything else of the run starts beside it, in
 * `background.ts`. The returned function ends what goes on for the whole run.
 */
export function startApplication(): () => void {
  initObservability();
  captureInitialDeepLink();
  const stops = [
    followStaffSession(),
    startIdleLogoutChecks(),
    installQuitSignOutGuard(),
    getUpdateAdapter().startBackgroundChecks(),
    cancelStartupIntegrityScan,
  ];

  primeUnauthenticatedLanding();
  void useMessageStore.getState().loadFromStorage();
  void useNotificationStore.getState().loadFromStorage();
  openDatabase().catch((error) => {
    // Whoever needs the database next opens it again, and says what is wrong. For this the first screen would wait in silence.
    const isSilent = error instanceof Error && error.message === OTHER_WINDOW_SILENT_TEXT;
    if (isSilent) showError('Open in another window', OTHER_WINDOW_SILENT_TEXT);
  });
  takeUpLastSession();

  stops.push(startBackground());
  return () => {
    for (const stop of stops) stop();
  };
}

let isSessionTakenUp = false;

/**
 * Once for a page. The router builds the whole application anew when Back leads to an entry from before a reload, and a
 * second look would end every session that has no live token: that of whoever works offline.
 */
function takeUpLastSession(): void {
  if (isSessionTakenUp) return;
  isSessionTakenUp = true;
  finishInterruptedInstall()
    .then(() => useAuthStore.getState().checkAuth())
    .catch((error) => console.error('[RootLayout] Auth check failed:', error));
}

async function openDatabase(): Promise<void> {
  // A new device has nothing to read yet, and making its database is work.
  if (await isFirstDatabaseUnderWay()) await firstScreen;
  await getLocalDb();
}

let isScanScheduled = false;

/** Once, when the first screen stands: the pass must not compete with it for the database. */
export function scheduleIntegrityScan(): void {
  if (isScanScheduled) return;
  isScanScheduled = true;
  setStartupIntegrityPass(async () => {
    const { runLocalDataIntegrity } = await import('@/services/sync/local-data-integrity');
    return () => runLocalDataIntegrity({ trigger: 'startup' });
  });
  scheduleStartupIntegrityScan();
}

/** Sync and the realtime channel load in a chunk of their own, after the first screen. */
function startBackground(): () => void {
  let isWanted = true;
  let stop = () => {};
  firstScreen
    .then(() => import('./background'))
    .then(
      ({ startBackgroundServices }) => {
        if (isWanted) stop = startBackgroundServices();
      },
      (error) => console.error('[RootLayout] Background services could not be loaded:', error),
    );
  return () => {
    isWanted = false;
    stop();
  };
}
