/*
 * Finds out which store installed the app and sends the person there, or to the download page
 * where no known store did. The installer's name is matched against a table of stores, and the
 * matching row supplies a link for the store's app and one for the browser. The source is detected
 * once and shared by later callers. Both functions that open a page sign the person out first and
 * log a failure instead of throwing it.
 */
import { readInstalledApp } from '@/platform/app/installed-app';
import { links } from '@/platform/links';
import { signOutBeforeAppUpdate } from './before-update';
import { getApplicationId, getDownloadPageUrl } from './release-addresses';

/** "sideload": from a file, or by an installer that isn't known here. "unknown": the platform failed to say. */
export type InstallSource = 'play-store' | 'amazon' | 'huawei' | 'samsung' | 'sideload' | 'unknown';

export interface StoreUpdateLink {
  /** Opens the store's own app. */
  deepLink?: string;
  webUrl: string;
}

/** Both links end where the application's id is appended. */
const APP_STORES: readonly ({ source: InstallSource; installers: string[] } & Required<StoreUpdateLink>)[] = [
  {
    source: 'play-store',
    installers: ['com.android.vending', 'com.google.android.feedback'],
    deepLink: 'market://details?id=',
    webUrl: 'https://play.google.com/store/apps/details?id=',
  },
  {
    source: 'amazon',
    installers: ['com.amazon.venezia'],
    deepLink: 'amzn://apps/android?p=',
    webUrl: 'https://www.amazon.com/gp/mas/dl/android?p=',
  },
  {
    source: 'huawei',
    installers: ['com.huawei.appmarket'],
    deepLink: 'appmarket://details?id=',
    webUrl: 'https://appgallery.cloud.huawei.com/appDetail?pkgName=',
  },
  {
    source: 'samsung',
    installers: ['com.sec.android.app.samsungapps'],
    deepLink: 'samsungapps://ProductDetail/',
    webUrl: 'https://galaxystore.samsung.com/detail/',
  },
];

/**
 * The promise is kept, not its result, so callers that come while the platform is still being
 * asked share one question. Detection catches its errors, so an "unknown" stays for as long as the
 * process runs.
 */
let cachedInstallSource: Promise<InstallSource> | undefined;

export function getInstallSource(): Promise<InstallSource> {
  cachedInstallSource ??= detectInstallSource();
  return cachedInstallSource;
}

async function detectInstallSource(): Promise<InstallSource> {
  try {
    // A platform that can't be asked, or names no installer, ends as "sideload"; "unknown" is left
    // for an error.
    const installer = (await readInstalledApp().askInstaller?.()) ?? '';
    return APP_STORES.find(({ installers }) => installers.includes(installer))?.source ?? 'sideload';
  } catch (error) {
    console.warn('[UpdateService] Failed to detect install source:', error);
    return 'unknown';
  }
}

export async function getStoreUpdateUrl(): Promise<StoreUpdateLink> {
  const installSource = await getInstallSource();
  const store = APP_STORES.find(({ source }) => source === installSource);
  // "sideload" and "unknown" have no row in the table. The missing deepLink tells a caller that no
  // store is in charge.
  if (!store) return { webUrl: getDownloadPageUrl() };
  const id = getApplicationId();
  return { deepLink: store.deepLink + id, webUrl: store.webUrl + id };
}

/** True when a page was opened. */
export async function openStoreUpdatePage(): Promise<boolean> {
  try {
    // The sign-out isn't undone when opening fails, so after a false the person may already be
    // signed out.
    await signOutBeforeAppUpdate();
    const { deepLink, webUrl } = await getStoreUpdateUrl();
    // The store's own app may be absent or disabled, so its link is used only if the platform can
    // open it.
    await links.open(deepLink && (await links.canOpen(deepLink)) ? deepLink : webUrl);
    return true;
  } catch (error) {
    console.warn('[UpdateService] Error opening store page:', error);
    return false;
  }
}

export async function openDownloadPage(reinstall = false): Promise<void> {
  try {
    await signOutBeforeAppUpdate();
    const url = getDownloadPageUrl(reinstall);
    // An address that can't be opened ends in a warning only: the promise resolves either way.
    if (await links.canOpen(url)) await links.open(url);
    else console.warn('[UpdateService] Cannot open URL:', url);
  } catch (error) {
    console.warn('[UpdateService] Error opening download page:', error);
  }
}
