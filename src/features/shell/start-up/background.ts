/*
 * Starts the services that run without a screen and returns one function that ends them. Most
 * starters hand back their own stop function, and these are gathered in a list; the remaining
 * calls are single checks or have a separate stop. Code for printing, photo uploads and visits is
 * imported only when it is wanted. Several helpers here follow the auth store and compare its
 * state before and after a change, so that they act only on the changes that concern them.
 */
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { isUnsetClock } from '@/lib/dates/time';
import { setObservabilityUserContext } from '@/lib/diagnostics/error-reporting';
import { provideShopName } from '@/lib/documents/report-page';
import { buildQuitConfirmReasons } from '@/lib/session/quit-confirm';
import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';
import { installElectronLifecycle, isPendingSaleGuardActive } from '@/platform/app/electron-lifecycle';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { announceDeviceName } from '@/services/access/devices/announce-name';
import { renewRightsWithMembership } from '@/services/access/permissions';
import { warnOfFullDevice } from '@/services/device/device-storage/full-device';
import { ensureStoragePersistence } from '@/services/device/device-storage/persistence';
import {
  ensureDiagnosticFlushListeners,
  stopDiagnosticFlushListeners,
} from '@/services/device/diagnostics-report-service/delivery';
import { letSyncReportToSupport } from '@/services/device/diagnostics-report-service/from-sync';
import { startPushNotifications } from '@/services/device/push';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { wrongClockNotice } from '@/services/messages/wrong-clock';
import { startTill } from '@/services/sales/till/start';
import { followReturnOfServer } from '@/services/session/back-online';
import { followJob } from '@/services/session/landing/follow-job';
import { followOpenOutlet } from '@/services/session/open-outlet';
import { signOutOnAppQuit } from '@/services/session/shutdown-marks';
import { followPasscodes } from '@/services/session/staff/follow-passcodes';
import { followTabInFront } from '@/services/session/tab-in-front';
import { startSyncEngine } from '@/services/sync/background-sync/start';
import { getRealtimeChannel } from '@/services/sync/realtime/channel';
import { startRealtime } from '@/services/sync/realtime/start';
import { useAuthStore } from '@/stores/auth-store';
import { useElectronQuitConfirmStore } from '@/stores/electron-quit-confirm-store';
import { getObservedPathname } from '@/stores/navigation';
import { showNotice } from '@/stores/notices';
import { getTill } from '@/stores/till';
import { syncWhenOnline } from './ask-for-sync';
import { getInstanceAdapter } from './instance-adapter';
import { checkMemberStatusOnce } from './member-status';
import { catchUpWhenBack } from './return-to-foreground';

/**
 * The import runs at the first use; later calls get the same module.
 */
const printing = () => import('@/services/printing/printers');
const reconnectPrinter = async () => (await printing()).forceReconnectPrinter();

/** Starts, once for the run, what works behind the screens. */
export function startBackgroundServices(): () => void {
  letSyncReportToSupport();
  // Pages of the organisation are about all of its outlets.
  provideShopName(() =>
    getObservedPathname()?.startsWith('/merchant') ? null : useAuthStore.getState().selectedStore?.name,
  );
  // The starters run while this list is built, in the order written. An entry must return its stop
  // function, since the cleanup calls every one of them.
  const stops = [
    startTill(),
    startSyncEngine({ reconnectPrinter }),
    startRealtime(),
    syncWhenOnline(),
    followReturnOfServer(),
    followOpenOutlet(),
    followTabInFront(),
    followPasscodes(),
    renewRightsWithMembership(followJob),
    catchUpWhenBack(),
    announceDeviceName(),
    startPushNotifications(),
    checkMemberStatusOnce(),
    followDesktopShell(),
    tagErrorReports(),
    resumePhotoUploads(),
    followVisits(),
  ];
  ensureDiagnosticFlushListeners();
  // The server, which would tell, can't be reached with such a time.
  if (isUnsetClock(Date.now())) showNotice(wrongClockNotice());
  warnOfFullDevice();
  // The election isn't waited for: the services above are already running, and a failure is only
  // logged.
  if (!isQvStaffEmbedRequest()) void elect();
  if (getRuntimeTarget() !== 'native') void keepStorage();
  // The diagnostic listeners aren't in the list, so they need their own stop.
  return () => {
    for (const stop of stops) stop();
    stopDiagnosticFlushListeners();
  };
}

async function elect(): Promise<void> {
  const { name, initialize } = getInstanceAdapter();
  try {
    console.info('[RootLayoutNav] Instance adapter status:', name, await initialize());
  } catch (error) {
    console.error('[RootLayoutNav] Failed to initialize instance adapter:', error);
  }
}

async function keepStorage(): Promise<void> {
  const { state } = await ensureStoragePersistence();
  console.info('[RootLayoutNav] Storage persistence:', state);
}

/** Photos that an earlier run left, or that waited for the passcode, go on once somebody is signed in. */
function resumePhotoUploads(): () => void {
  // The catch covers a failed import as well as a failed resume, so callers can drop the promise.
  const resume = () =>
    import('@/services/catalog/product-images/upload-queue')
      .then(({ imageUploadQueue }) => imageUploadQueue.resume())
      .catch((error) => console.warn('[ImageUploadQueue] Failed to load queue:', error));
  // A subscription tells only of later changes; an outlet that is already open needs this first
  // call.
  if (useAuthStore.getState().currentStoreId) void resume();
  return useAuthStore.subscribe((now, before) => {
    // Only the step to 'online' counts, not each change while online. In the same way an outlet id
    // going from null to 'a' resumes the queue, but from 'a' to 'b' doesn't.
    const isBackOnline = now.authMode === 'online' && before.authMode !== 'online';
    if (isBackOnline || (now.currentStoreId && !before.currentStoreId)) void resume();
  });
}

/** The till sells for the visit that its sales rep is on. */
function followVisits(): () => void {
  let stop: (() => void) | null = null;
  // The import may finish after the cleanup has run. Without this flag the visit would then be
  // followed with nobody left to stop it.
  let isOver = false;
  import('@/services/field/till-visit')
    .then(({ followTillVisit }) => {
      if (!isOver) stop = followTillVisit();
    })
    .catch((error) => console.warn('[Field] Could not follow the running visit:', error));
  return () => {
    isOver = true;
    stop?.();
  };
}

/**
 * Gives the desktop shell the functions it calls for saving, quitting, syncing and printing. They
 * look up the till and the channel at each call, since either may be absent or replaced later.
 */
function followDesktopShell(): () => void {
  return installElectronLifecycle({
    saveTill: async () => getTill()?.flush(),
    confirmQuit,
    signOutOnQuit: signOutOnAppQuit,
    forceSync: () => {
      // The realtime connection is renewed first, without waiting for it; the shell gets the
      // promise of the sync alone.
      getRealtimeChannel()?.reconnect();
      return triggerForegroundSync('manual');
    },
    printTestPage: async () => (await printing()).enhancedPrinterService.printTestPage(),
    reconnectPrinter,
  });
}

/**
 * The reasons are gathered when the question is asked, so they tell of a sale that is pending at
 * that moment.
 */
function confirmQuit(): Promise<boolean> {
  const reasons = buildQuitConfirmReasons({ salePending: isPendingSaleGuardActive() });
  return useElectronQuitConfirmStore.getState().open({ reasons });
}

function tagErrorReports(): () => void {
  // The device's id arrives later, so it is set on its own and the outlet's tag doesn't wait for
  // it.
  getOrCreateDeviceId().then(
    (deviceId) => setObservabilityUserContext({ deviceId }),
    (error) => console.warn('[RootLayoutNav] Error reports go without the device’s id:', error),
  );
  const tag = () => setObservabilityUserContext({ storeId: useAuthStore.getState().currentStoreId });
  // Tags the outlet that is open now; the subscription below covers the later ones.
  tag();
  return useAuthStore.subscribe((now, before) => {
    // The auth store also changes for other reasons, which leave the tag as it is. Closing the
    // outlet is a change too and passes on the empty id.
    if (now.currentStoreId !== before.currentStoreId) tag();
  });
}
