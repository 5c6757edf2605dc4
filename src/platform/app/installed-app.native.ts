/*
 * Gathers the versions of the installed package and of the bundle that runs in it. The two are
 * kept apart because an over-the-air update replaces the bundle and leaves the package as it was.
 */
import * as Application from 'expo-application';
import Constants from 'expo-constants';
import * as Updates from 'expo-updates';
import type { InstalledApp } from './installed-app';

export type { InstalledApp } from './installed-app';

export function readInstalledApp(): InstalledApp {
  // Can be null, hence the optional reads. Its `runtimeVersion` may be a policy object, so only a
  // string is taken.
  const running = Constants.expoConfig;
  return {
    nativeVersion: Application.nativeApplicationVersion,
    nativeBuild: Application.nativeBuildVersion,
    runningVersion: running?.version,
    runningBuild: running?.extra?.buildNumber,
    // Without an update server the updater reports nothing, and the bundle in the package is what runs.
    runtimeVersion:
      Updates.runtimeVersion || (typeof running?.runtimeVersion === 'string' ? running.runtimeVersion : null),
    updateId: Updates.updateId,
    isEmbeddedLaunch: !Updates.isEnabled || Updates.isEmbeddedLaunch,
    otaChannel: Updates.channel,
    updateChannel: running?.extra?.updateChannel || running?.extra?.releaseChannel,
    applicationId: Application.applicationId,
  };
}
