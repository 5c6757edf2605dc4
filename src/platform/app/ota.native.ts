import * as Updates from 'expo-updates';
import type { OverTheAir } from './ota';

export type { OverTheAir } from './ota';

export const overTheAir: OverTheAir = {
  // A development build may call itself enabled, and refuses every call all the same.
  isEnabled: Updates.isEnabled && !__DEV__,
  isEmergencyLaunch: Updates.isEmergencyLaunch,
  // A server that takes a bad bundle back offers the one in the package, and the updater reports that apart.
  async check() {
    const { isAvailable, isRollBackToEmbedded } = await Updates.checkForUpdateAsync();
    return { isAvailable: isAvailable || isRollBackToEmbedded };
  },
  async fetch() {
    const { isNew, isRollBackToEmbedded } = await Updates.fetchUpdateAsync();
    return { isNew: isNew || isRollBackToEmbedded };
  },
  async reload() {
    await Updates.reloadAsync();
    // It answers a moment before the application ends, and whoever waits would begin something that is cut off.
    await new Promise((resolve) => setTimeout(resolve, 3000));
  },
};
