import { buildConfig } from '@/constants/build-config';
import { BUILD_ENVIRONMENT } from '@/constants/deployment';
import { readInstalledApp } from '@/platform/app/installed-app';

export type UpdateChannel = 'production' | 'preview' | 'development';

export interface VersionInfo {
  version: string;
  buildNumber: string;
  channel: UpdateChannel;
  runtimeVersion: string;
  /** "embedded" while the bundle built into the package runs. */
  updateId: string;
  isEmbeddedLaunch: boolean | undefined;
}

const CHANNELS = new Map<string, UpdateChannel>([
  ['production', 'production'],
  // A build for "prod" talks to the shops' server, so it must not follow the trial releases.
  ['prod', 'production'],
  ['preview', 'preview'],
  ['staging', 'preview'],
  ['development', 'development'],
]);

/** Which stream of releases this installation follows. */
export function getUpdateChannel(): UpdateChannel {
  const { otaChannel, updateChannel } = readInstalledApp();
  for (const name of [otaChannel, updateChannel, BUILD_ENVIRONMENT]) {
    const channel = CHANNELS.get(name?.trim().toLowerCase() ?? '');
    if (channel) return channel;
  }
  return 'preview';
}

export function getVersionInfo(): VersionInfo {
  const app = readInstalledApp();
  return {
    version: app.runningVersion || '1.0.0',
    buildNumber: buildConfig.iosBuildNumber ?? String(buildConfig.androidVersionCode ?? 1),
    channel: getUpdateChannel(),
    runtimeVersion: app.runtimeVersion || 'unknown',
    updateId: app.updateId || 'embedded',
    isEmbeddedLaunch: app.isEmbeddedLaunch,
  };
}
