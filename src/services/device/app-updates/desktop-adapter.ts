import { readyForUpdate } from './before-update';
import { ACTIVE_SALE_BLOCKS_UPDATE, electronUpdateService } from './electron-update-service';
import { OPEN_SALE_TEXT } from './open-sale';
import type { UpdateAdapter } from './types';

export const desktopAdapter: Omit<UpdateAdapter, 'name'> = {
  startBackgroundChecks: () => electronUpdateService.initialize(),
  checkForUpdate: () => electronUpdateService.checkForUpdate(true),
  onUpdateAvailable: (listener) => electronUpdateService.onUpdateAvailable(listener),
  async applyUpdate(options) {
    try {
      // Signing out empties the cart: after it, nothing would be left for the service to guard.
      await readyForUpdate({ isRequired: electronUpdateService.getCachedResult()?.forceUpdate });
      await electronUpdateService.applyUpdate(options);
    } catch (error) {
      const isBlocked = error instanceof Error && error.message === ACTIVE_SALE_BLOCKS_UPDATE;
      throw isBlocked ? new Error(OPEN_SALE_TEXT) : error;
    }
  },
};
