import { readyForUpdate } from './before-update';
import { electronUpdateService } from './electron-update-service';
import type { UpdateAdapter } from './types';

export const desktopAdapter: Omit<UpdateAdapter, 'name'> = {
  startBackgroundChecks: () => electronUpdateService.initialize(),
  checkForUpdate: () => electronUpdateService.checkForUpdate(true),
  onUpdateAvailable: (listener) => electronUpdateService.onUpdateAvailable(listener),
  async applyUpdate(options) {
    // Signing out empties the cart: after it, nothing would be left for the service to guard.
    await readyForUpdate({ isRequired: electronUpdateService.getCachedResult()?.forceUpdate });
    await electronUpdateService.applyUpdate(options);
  },
};
