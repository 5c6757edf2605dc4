import { getUpdateChannel, getVersionInfo } from '@/lib/diagnostics/version-info';
import * as appStores from './app-stores';
import * as otaUpdates from './ota-updates';
import { checkForReinstall, checkReleasePolicy } from './reinstall-check';
import * as addresses from './release-addresses';
import { compareVersions } from './release-policy';
import { fetchVersionsManifest } from './versions-manifest';

export type { InstallSource, StoreUpdateLink } from './app-stores';
export type { CheckAndDownloadResult, OtaCheckResult, OtaDownloadResult } from './ota-updates';
export type { ReinstallInfo } from './reinstall-check';
export type { VersionsManifest, VersionsManifestEntry } from './versions-manifest';

/** Updates of the installed app: bundles over the air, whether a new package is due, and where to get it. */
export const updateService = {
  getVersionInfo,
  getUpdateChannel,
  ...otaUpdates,
  fetchVersionsManifest,
  checkReleasePolicy,
  checkForReinstall,
  compareVersions,
  ...addresses,
  ...appStores,
};
