/*
 * Decides whether the installed package should be replaced, and where the new one is to be had.
 * `checkForReinstall` fetches the release policy and the versions manifest side by side, passes
 * them to `decideReinstall`, which fetches nothing itself, and adds the download address. The
 * policy has the first say and may borrow the manifest's reason; where it has no verdict, the
 * manifest's reason decides alone. A reason being set is what makes a reinstall required.
 */
import { getVersionInfo, type VersionInfo } from '@/lib/diagnostics/version-info';
import {
  getApiApkDownloadUrl,
  getChannelSide,
  getDownloadPageUrl,
  getPolicyApkUrl,
  resolveApkDownloadUrl,
} from './release-addresses';
import { type AppReleasePolicy, compareVersions, fetchAppReleasePolicy } from './release-policy';
import { fetchVersionsManifest, manifestEntryOf, type VersionsManifestEntry } from './versions-manifest';

export interface ReinstallInfo {
  /** A newer package is to be installed. Nobody has to, unless `forceUpdate` is set too. */
  reinstallRequired: boolean;
  currentVersion: string;
  currentRuntimeVersion: string;
  latestVersion: string;
  latestRuntimeVersion: string;
  releaseNotes: string;
  /** The package; the download page when the check failed. May be empty. */
  downloadUrl: string;
  reason?: string;
  forceUpdate?: boolean;
  /** The release policy decided, not the manifest. */
  policyDriven?: boolean;
}

type RunningVersion = Pick<VersionInfo, 'version' | 'runtimeVersion'>;
type Verdict = Pick<ReinstallInfo, 'reason' | 'forceUpdate' | 'policyDriven'>;

export function checkReleasePolicy(): Promise<AppReleasePolicy | null> {
  // Asks with the same version that `decideReinstall` compares against later, not with the default
  // of `fetchAppReleasePolicy`.
  return fetchAppReleasePolicy(getVersionInfo().version);
}

/** Whether the installed package must give way to a newer one. Never fails. */
export async function checkForReinstall(): Promise<ReinstallInfo> {
  const running = getVersionInfo();
  try {
    const [policy, manifest] = await Promise.all([checkReleasePolicy(), fetchVersionsManifest()]);
    const side = getChannelSide();
    const entry = manifestEntryOf(manifest, side) ?? {};
    if (!entry.version && !policy?.latestVersion) {
      console.info(`[UpdateService] No exact-channel manifest entry for ${side}; skipping cross-tier fallback`);
    }
    const decision = decideReinstall(running, entry, policy);
    if (decision.reinstallRequired) console.info('[UpdateService] Native update required:', decision.reason);
    return { ...decision, downloadUrl: packageUrlOf(policy) };
  } catch (error) {
    console.warn('[UpdateService] Error checking for reinstall:', error);
    // An empty entry and no policy yield no reason, so a failed check doesn't ask for a reinstall
    // and reports the running version as the latest.
    return { ...decideReinstall(running, {}, null), downloadUrl: getDownloadPageUrl() };
  }
}

function packageUrlOf(policy: AppReleasePolicy | null): string {
  const named = policy && getPolicyApkUrl(policy);
  return named ? resolveApkDownloadUrl(named) : getApiApkDownloadUrl();
}

export function decideReinstall(
  running: RunningVersion,
  entry: VersionsManifestEntry,
  policy: AppReleasePolicy | null,
): Omit<ReinstallInfo, 'downloadUrl'> {
  const reason = manifestReason(running, entry);
  // Falls back to the manifest both when there is no policy and when the policy returns null.
  const verdict = (policy && policyVerdict(running, policy, reason)) ?? { reason };
  // The `||` chains skip empty texts as well as missing ones. Running 1.35.4 with an empty entry
  // and a policy naming 1.36.0 gives a required reinstall to 1.36.0 without `forceUpdate`.
  return {
    reinstallRequired: verdict.reason !== undefined,
    currentVersion: running.version,
    currentRuntimeVersion: running.runtimeVersion,
    latestVersion: policy?.latestVersion || entry.version || running.version,
    latestRuntimeVersion: entry.runtimeVersion || running.runtimeVersion,
    releaseNotes: policy?.releaseNotes || entry.releaseNotes || '',
    ...verdict,
  };
}

const belowMinimum = (version: string, minimum: string) => `Version ${version} is below minimum supported ${minimum}`;

/** The weightiest of the manifest's reasons for a new package. */
function manifestReason({ version, runtimeVersion }: RunningVersion, entry: VersionsManifestEntry): string | undefined {
  const { minSupportedVersion: minimum } = entry;
  // A missing runtime version counts as 0 and so is never newer.
  const hasNewRuntime = compareVersions(entry.runtimeVersion ?? '', runtimeVersion) > 0;
  // The flag counts only together with a newer runtime; otherwise a package already on that
  // runtime would be asked to reinstall again.
  if (hasNewRuntime && entry.requiresReinstall) return 'Published build requires reinstall';
  if (minimum && compareVersions(version, minimum) < 0) return belowMinimum(version, minimum);
  return hasNewRuntime ? 'Runtime version changed - native update required' : undefined;
}

function policyVerdict(
  { version }: RunningVersion,
  policy: AppReleasePolicy,
  manifestsReason?: string,
): Verdict | null {
  if (policy.belowMinimum) {
    return { policyDriven: true, forceUpdate: true, reason: belowMinimum(version, policy.minSupportedVersion) };
  }
  if (policy.forceUpdate) {
    const reason = policy.updateAvailable
      ? 'A required update is available'
      : 'A required reinstall was requested by Quarvel';
    return { policyDriven: true, forceUpdate: true, reason: manifestsReason ?? reason };
  }
  // With 1.35.4 on both sides the difference is 0, and null leaves the decision to the manifest.
  if (compareVersions(policy.latestVersion, version) <= 0) return null;
  return { policyDriven: true, reason: manifestsReason ?? `Version ${policy.latestVersion} is available` };
}
