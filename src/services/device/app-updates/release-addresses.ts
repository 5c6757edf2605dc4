/*
 * Works out the addresses that packages, the download page and the manifest come from, and the
 * application's ID. The update channel chooses between the production and the staging values.
 * Addresses set in the deployment constants win over those built here, as the installed
 * application's own ID wins over the configured one.
 */
import { API_BASE_URL } from '@/constants/api';
import {
  API_APK_DOWNLOAD_URL,
  DOWNLOAD_PAGE_URL,
  PRODUCTION_APPLICATION_ID,
  PRODUCTION_WEB_ORIGIN,
  STAGING_APPLICATION_ID,
  STAGING_WEB_ORIGIN,
  VERSIONS_JSON_URL,
} from '@/constants/deployment';
import { getUpdateChannel } from '@/lib/diagnostics/version-info';
import { isRecord } from '@/lib/values/guards';
import { readInstalledApp } from '@/platform/app/installed-app';
import type { AppReleasePolicy } from './release-policy';

/** Releases are published twice only: for shops, and for everybody who tries them first. */
export type ChannelSide = 'production' | 'preview';

export function getChannelSide(): ChannelSide {
  // Any channel with another name counts as preview, so an unknown one doesn't get production
  // addresses.
  return getUpdateChannel() === 'production' ? 'production' : 'preview';
}

function getWebOrigin(): string {
  return getChannelSide() === 'production' ? PRODUCTION_WEB_ORIGIN : STAGING_WEB_ORIGIN;
}

export function getApplicationId(): string {
  const configured = getChannelSide() === 'production' ? PRODUCTION_APPLICATION_ID : STAGING_APPLICATION_ID;
  return readInstalledApp().applicationId || configured;
}

export function getDownloadPageUrl(reinstall = false): string {
  const page = DOWNLOAD_PAGE_URL || `${getWebOrigin()}/download`;
  return reinstall ? `${page}?reinstall=true` : page;
}

export function getVersionsJsonUrl(): string {
  return VERSIONS_JSON_URL || `${API_BASE_URL}/versions.json`;
}

/** Empty where the server offers no package of its own. */
export function getApiApkDownloadUrl(): string {
  return API_APK_DOWNLOAD_URL;
}

/** What isn't a whole address is a path below the web app. */
export function resolveApkDownloadUrl(apkUrl: string): string {
  const url = apkUrl.trim();
  // One leading slash is dropped to avoid a double one: "/files/app.apk" and "files/app.apk" give
  // the same address.
  return /^https?:\/\//i.test(url) ? url : `${getWebOrigin()}/${url.replace(/^\//, '')}`;
}

export function getPolicyApkUrl({ metadata }: AppReleasePolicy): string | undefined {
  // The metadata is whatever the server sent, so its shape is tested first. A blank address counts
  // as none.
  const apkUrl = isRecord(metadata) ? metadata.apkUrl : undefined;
  return (typeof apkUrl === 'string' && apkUrl.trim()) || undefined;
}
