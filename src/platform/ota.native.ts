import * as Updates from 'expo-updates';
import type { OverTheAir } from './ota';

export type { OverTheAir } from './ota';

export const overTheAir: OverTheAir = {
  // A development build may call itself enabled, and refuses every call all the same.
  isEnabled: Updates.isEnabled && !__DEV__,
  isEmergencyLaunch: Updates.isEmergencyLaunch,
  check: Updates.checkForUpdateAsync,
  fetch: Updates.fetchUpdateAsync,
  reload: () => Updates.reloadAsync(),
};
