import * as Application from 'expo-application';
import Constants from 'expo-constants';
import type { InstalledApp } from './installed-app';

export type { InstalledApp } from './installed-app';

export function readInstalledApp(): InstalledApp {
  const running = Constants.expoConfig;
  return {
    nativeVersion: Application.nativeApplicationVersion,
    nativeBuild: Application.nativeBuildVersion,
    runningVersion: running?.version,
    runningBuild: running?.extra?.buildNumber,
    runtimeVersion: typeof running?.runtimeVersion === 'string' ? running.runtimeVersion : null,
    // Bundles don't arrive over the air yet, so the one in the package is what runs.
    isEmbeddedLaunch: true,
    updateChannel: running?.extra?.updateChannel,
  };
}
