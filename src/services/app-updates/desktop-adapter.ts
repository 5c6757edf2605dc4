import { backupBeforeApplyUpdate, signOutBeforeAppUpdate } from './before-update';
import { electronUpdateService } from './electron-update-service';
import { OPEN_SALE_TEXT } from './open-sale-text';
import type { UpdateAdapter } from './types';

export const desktopAdapter: Omit<UpdateAdapter, 'name'> = {
  startBackgroundChecks: () => electronUpdateService.initialize(),
  checkForUpdate: () => electronUpdateService.checkForUpdate(true),
  onUpdateAvailable: (listener) => electronUpdateService.onUpdateAvailable(listener),
  async applyUpdate(options) {
    await backupBeforeApplyUpdate();
    // Signing out empties the cart: after it, nothing would be left for the service to guard.
    if (electronUpdateService.isBlockedBySale()) throw new Error(OPEN_SALE_TEXT);
    await signOutBeforeAppUpdate();
    await electronUpdateService.applyUpdate(options);
  },
};
