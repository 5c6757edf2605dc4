import { localServerUrl } from '@/platform/local-server';
import { buildConfig } from './build-config';
import {
  BUILD_API_URL,
  BUILD_ENVIRONMENT,
  DEVELOPMENT_API_URL,
  PRODUCTION_API_URL,
  STAGING_API_URL,
} from './deployment';

export interface ApiUrlSettings {
  /** The build-time API URL. */
  apiUrl: string;
  /** The build configuration's `extra.apiUrl`. */
  configApiUrl: unknown;
  environment: string;
  localServerUrl: () => string | null;
}

/** Without a slash at the end: every path begins with one. */
export const chooseApiBaseUrl = (settings: ApiUrlSettings): string => chooseAddress(settings).replace(/\/+$/, '');

function chooseAddress(settings: ApiUrlSettings): string {
  if (settings.apiUrl.trim()) return settings.apiUrl;
  if (typeof settings.configApiUrl === 'string' && settings.configApiUrl.trim()) return settings.configApiUrl;

  switch (settings.environment.trim().toLowerCase()) {
    case 'production':
    case 'prod':
      return PRODUCTION_API_URL;
    case 'development':
    case 'dev':
      return DEVELOPMENT_API_URL;
    case '': {
      const local = settings.localServerUrl();
      if (local) return local;
      throw new Error(
        '[API Config] Missing EXPO_PUBLIC_API_URL and EXPO_PUBLIC_APP_ENV for native/Electron release. ' +
          'Refusing to default to production.',
      );
    }
    default:
      return STAGING_API_URL;
  }
}

/** The REST server's base address. Read it at each call: tests point it at a server of their own. */
export let API_BASE_URL = chooseApiBaseUrl({
  apiUrl: BUILD_API_URL,
  configApiUrl: buildConfig.apiUrl,
  environment: BUILD_ENVIRONMENT,
  localServerUrl,
});

export function setApiBaseUrlForTests(url: string): void {
  API_BASE_URL = url;
}

console.info('[API Config] Base URL:', API_BASE_URL);
console.info('[API Config] EXPO_PUBLIC_API_URL:', BUILD_API_URL);
console.info('[API Config] extra.apiUrl:', buildConfig.apiUrl);
