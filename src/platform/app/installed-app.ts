import { buildConfig } from '@/constants/build-config';

/** What the platform and the running bundle say about this installation. Undefined or null: nothing is reported. */
export interface InstalledApp {
  /** Version and build of the installed package. */
  nativeVersion?: string | null;
  nativeBuild?: string | number | null;
  /** The build configuration as the running bundle sees it; an over-the-air bundle may be newer than the package. */
  runningVersion?: string | null;
  runningBuild?: string | number | null;
  runtimeVersion?: string | null;
  /** The over-the-air update that runs; none where the bundle built into the package runs. */
  updateId?: string | null;
  isEmbeddedLaunch?: boolean;
  /** The channel that the package asks the update server for. */
  otaChannel?: string | null;
  /** The channel that the build configuration names. */
  updateChannel?: string | null;
  applicationId?: string | null;
  /** The package name of whatever installed this one. Missing where the platform can't be asked. */
  askInstaller?: () => Promise<string | null>;
}

/** A page has no installed package: what runs is what was built. */
export function readInstalledApp(): InstalledApp {
  return {
    runningVersion: buildConfig.version,
    runningBuild: buildConfig.buildNumber,
    runtimeVersion: buildConfig.runtimeVersion,
  };
}
