/*
 * Puts the native coordinator behind the common adapter interface, with a forced check and a
 * backup before applying.
 */
import { backupBeforeApplyUpdate } from './before-update';
import { nativeUpdateCoordinator } from './native-update-coordinator';
import type { UpdateAdapter } from './types';

export const nativeAdapter: UpdateAdapter = {
  name: 'native-update-adapter',
  startBackgroundChecks: () => nativeUpdateCoordinator.startBackgroundChecks(),
  checkForUpdate: () => nativeUpdateCoordinator.checkForUpdate(true),
  onUpdateAvailable: (listener) => nativeUpdateCoordinator.onUpdateAvailable(listener),
  async applyUpdate(options) {
    // The open-sale check is left to the coordinator, which first asks whether the update is
    // required.
    await backupBeforeApplyUpdate();
    await nativeUpdateCoordinator.applyUpdate(options);
  },
};
