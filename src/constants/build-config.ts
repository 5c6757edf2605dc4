import appConfig from '../../app.config';
import packageManifest from '../../package.json';

/** What this bundle was built from. The bundle carries both files, so `app.config.ts` must stay free of Node imports. */
export const buildConfig = {
  version: appConfig.version,
  manifestVersion: packageManifest.version,
  androidVersionCode: appConfig.android?.versionCode,
  iosBuildNumber: appConfig.ios?.buildNumber,
  runtimeVersion: typeof appConfig.runtimeVersion === 'string' ? appConfig.runtimeVersion : undefined,
  apiUrl: appConfig.extra?.apiUrl as string | undefined,
  buildNumber: appConfig.extra?.buildNumber as string | undefined,
};
