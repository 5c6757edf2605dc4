import { API_BASE_URL } from '@/constants/api';
import { STAGING_DOMAIN } from '@/constants/deployment';
import { APP_VERSION, BUILD_NUMBER } from '@/constants/version';
import { type InstalledApp, readInstalledApp } from '@/platform/app/installed-app';
import { getElectronApi, isNative } from '@/platform/app/runtime';

export { APP_VERSION, BUILD_NUMBER } from '@/constants/version';

/** The first source that reports anything decides, also when what it reports is blank. */
export function versionParts(app: InstalledApp): { version: string | null; buildNumber: string | null } {
  const build = app.nativeBuild ?? app.runningBuild ?? BUILD_NUMBER;
  return {
    version: (app.nativeVersion ?? app.runningVersion ?? APP_VERSION) || null,
    buildNumber: String(build).trim() ? String(build) : null,
  };
}

export function versionLabel({ version, buildNumber }: ReturnType<typeof versionParts>): string {
  if (version) return buildNumber ? `v${version} (build ${buildNumber})` : `v${version}`;
  return buildNumber ? `build ${buildNumber}` : 'development build';
}

export function getVersionLabel(): string {
  return versionLabel(versionParts(readInstalledApp()));
}

export function getVersionComponents() {
  const parts = versionParts(readInstalledApp());
  return { isDev: isDevEnvironment(), ...parts, fullLabel: versionLabel(parts) };
}

/** A developer or staging environment: by the server it talks to, or by the host that served the page. */
export function isDevEnvironment(): boolean {
  if (API_BASE_URL.includes(STAGING_DOMAIN)) return true;
  return !isNative() && window.location.hostname.endsWith(STAGING_DOMAIN);
}

let shellVersion: string | null = null;

/** The desktop shell is installed apart from the page it shows, so its own version is asked of it. */
export async function getClientAppVersion(): Promise<string> {
  try {
    const environment = await getElectronApi()?.getEnv?.();
    if (environment?.appVersion) shellVersion = environment.appVersion;
  } catch {
    // The version known so far still holds.
  }
  return getClientAppVersionSync();
}

export function getClientAppVersionSync(): string {
  return shellVersion ?? APP_VERSION;
}

export async function primeClientAppVersion(): Promise<void> {
  await getClientAppVersion();
}
