/*
 * Holds the sentences that a person reads during a fix, and picks those that depend on the runtime
 * or the kind of trouble. The constants serve mostly as error messages and progress lines. The
 * functions look up WORDS when called, so a text fits the target the app runs on, and
 * getQuickFixBody turns a kind into title, explanation and button.
 */
import { getRuntimeTarget, type RuntimeTarget } from '@/platform/app/runtime';
import type { QuickFixKind } from '@/stores/quick-fix-store';

/**
 * Promises an unchanged device, which holds because saveUnsent throws it before the wipe. An error
 * that can follow the wipe must not use such words.
 */
export const BACKUP_FAILED =
  'We could not back up pending uploads yet, so this device was left unchanged. Free up space or try again — then tap Repair this device.';
export const SALES_TO_UPLOAD =
  'This device still has sales that have not uploaded yet. Wait for Sync to finish, then try again.';
/** No wait mends a broken database, and only the restore gets past one. */
export const OUTBOX_UNREADABLE = `${SALES_TO_UPLOAD} If this message stays, an owner or manager can use Restore from server in Settings.`;
/**
 * Handed to replaceDeviceData as notInstalled and so read after the old data has gone; that is why
 * it makes no promise of an unchanged device.
 */
export const NOT_DOWNLOADED =
  'This device did not finish downloading outlet data. Try again when you have a connection.';
export const SERVER_OUT_OF_REACH =
  'The server could not be reached, so this device was left unchanged. Try again when you have a connection.';
export const PASSCODE_NEEDED = 'Go online with your passcode first, then try again. This device was left unchanged.';
/**
 * For a handshake that blocks sync with an action other than update_app, where waiting may help
 * and a wipe would not.
 */
export const SERVER_UPDATING = 'The server is still updating. Wait a minute, then tap Repair this device again.';
export const NO_OUTLET = 'Select an outlet first.';
export const BACKING_UP = 'Backing up pending uploads…';
export const DONE = 'Done. You can keep working.';

/**
 * Keyed by RuntimeTarget, so a new target does not compile until it has its words. The place
 * completes "saved on …", and a null hint means no footer.
 */
const WORDS: Record<RuntimeTarget, { label: string; place: string; update: string; hint: string | null }> = {
  native: {
    label: 'phone app',
    place: 'this phone',
    update: 'Update the app from the store, then try again.',
    hint: 'If this doesn’t finish, close the app completely and open it again.',
  },
  'web-electron': {
    label: 'desktop app',
    place: 'this desktop app',
    update: 'Quit the desktop app, reopen it, then try again.',
    hint: 'If this doesn’t finish, quit the desktop app and open it again.',
  },
  'web-browser': {
    label: 'browser app',
    place: 'this browser',
    update: 'Close the tab, reopen the app, then try again.',
    hint: null,
  },
};

/**
 * A function and not a constant, since the runtime is asked at each call. In a browser it ends
 * with "Close the tab, reopen the app, then try again."
 */
export const appUpdateText = () => `This device still needs an app update. ${WORDS[getRuntimeTarget()].update}`;
export const getQuickFixFooterHint = (runtime = getRuntimeTarget()) => WORDS[runtime].hint;
export const getRecoveryRuntimeLabel = (runtime = getRuntimeTarget()) => WORDS[runtime].label;

export function formatClearOfflineDataWarning({ totalUnsyncedChanges }: { totalUnsyncedChanges: number }): string {
  const warning = `This removes offline outlet data saved on ${WORDS[getRuntimeTarget()].place} and refreshes the app. Sign in again if asked, then open each outlet from Control Centre (or Select outlet) to download fresh data.`;
  // The count only decides on the second paragraph and is not shown: 0 gives the warning alone, 3
  // and 300 give the same longer text.
  if (totalUnsyncedChanges === 0) return warning;
  return `${warning}\n\nAny uploads that have not reached the cloud yet are backed up automatically before this refresh.`;
}

export interface QuickFixBody {
  title: string;
  body: string;
  /** Null where there is nothing to do but wait. */
  action: string | null;
}

/**
 * There is no default case: under strict null checks, a kind added without a text here fails to
 * compile.
 */
export function getQuickFixBody(kind: QuickFixKind): QuickFixBody {
  // Shared by four kinds, which differ only in the opening sentence. Where trouble is empty, trim
  // removes the space left in front of "The repair".
  const repair = (trouble: string) => ({
    title: 'Repair this device',
    body: `${trouble} The repair backs up pending uploads, replaces the data saved here with a fresh copy of this outlet, and puts the uploads back. It needs a connection. Other outlets download again when you open them.`.trim(),
    action: 'Repair this device',
  });
  switch (kind) {
    case 'manual':
      return {
        title: 'Quick Fix',
        body: 'Checks this device with the server and does what it needs: fresh outlet data, a repair or an update. Pending uploads are backed up first.',
        action: 'Check and fix',
      };
    case 'update_app':
      // The label follows the runtime: 'web-electron' reads "This desktop app needs a newer
      // version".
      return {
        title: 'Update the app',
        body: `This ${getRecoveryRuntimeLabel()} needs a newer version to keep syncing. Pending uploads stay, and go out after the update.`,
        action: 'Update now',
      };
    case 'upgrade_outlet':
      return {
        title: 'Upgrade this outlet',
        body: 'This outlet must be upgraded once, from one device. Pending sales upload first; the other devices are then asked to refresh.',
        action: 'Upgrade outlet',
      };
    case 'wait_for_owner':
      return {
        title: 'Waiting for the owner',
        body: 'The owner has to upgrade this outlet. There is nothing to do on this device, and what you record stays saved here.',
        action: null,
      };
    case 'refresh_device':
      return {
        title: 'Refresh outlet data',
        body: 'The outlet data on this device is behind the server. A refresh downloads it again and keeps pending uploads.',
        action: 'Refresh now',
      };
    case 'storage_failed':
      return repair('This device could not read its saved data.');
    case 'download_failed':
      return repair('This device did not finish downloading outlet data.');
    // Neither kind names a trouble, so the text starts with what the repair does.
    case 'repair_device':
    case 'device_update':
      return repair('');
  }
}
