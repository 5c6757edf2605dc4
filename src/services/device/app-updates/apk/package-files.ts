import type { AndroidPackages } from '@/platform/app/android-package';
import { APK_HEAD_BYTES, assessDownloadedApk, ZIP_EOCD_SEARCH_MAX } from './integrity';
import { type ActiveDownload, shouldReusePartialApk } from './resume-rules';
import { clearResumeSnapshot, loadResumeSnapshot } from './resume-snapshots';

/** Stands in the channel's place in the name of the copy that the installer reads. */
export const STAGING_NAME = 'update';

const fileName = (channel: string) => `vesk-pos-${channel}.apk`;

/** Not in the cache, which the system may empty while half a package waits there. */
export const getApkPath = (device: AndroidPackages, channel: string) => device.pathOf('documents', fileName(channel));

export const getCacheApkPath = (device: AndroidPackages, channel: string) => device.pathOf('cache', fileName(channel));

const filesOf = (device: AndroidPackages, channel: string) =>
  [getApkPath(device, channel), getCacheApkPath(device, channel)].filter((path) => path !== null);

/** The bytes of an earlier try that this download can keep. Where that is none, the earlier files are gone. */
export async function prepareDownloadFile(device: AndroidPackages, active: ActiveDownload): Promise<number> {
  const snapshot = await loadResumeSnapshot(active.channel);
  for (const filePath of filesOf(device, active.channel)) {
    const size = await device.size(filePath);
    const partial = { snapshot, fileExists: size !== null, fileSize: size ?? 0, active: { ...active, filePath } };
    const decision = shouldReusePartialApk(partial);
    if (decision.reuse && (await movePartial(device, filePath, active.filePath))) return Number(decision.resumeData);
  }
  await discardDownloadedApk(device, active.channel);
  return 0;
}

async function movePartial(device: AndroidPackages, from: string, to: string): Promise<boolean> {
  if (from === to) return true;
  try {
    await device.copy(from, to);
    await device.remove(from);
    return true;
  } catch (error) {
    console.warn('[ApkUpdateService] Failed to move cached APK partial', error);
    return false;
  }
}

/** Reads the two ends only: a package is larger than a cheap phone likes to hold in memory. */
export async function isUsableApk(device: AndroidPackages, path: string, expectedSize?: number): Promise<boolean> {
  try {
    const size = (await device.size(path)) ?? 0;
    const read = async (position: number, length: number) =>
      length > 0 ? device.read(path, position, length) : new Uint8Array();
    const tailBytes = Math.min(ZIP_EOCD_SEARCH_MAX, size);
    const head = await read(0, Math.min(APK_HEAD_BYTES, size));
    const tail = await read(size - tailBytes, tailBytes);
    const verdict = assessDownloadedApk({ size, expectedSize, head, tail });
    if (!verdict.ok) {
      console.warn('[ApkUpdateService] APK failed integrity check', { reason: verdict.reason, size, expectedSize });
    }
    return verdict.ok;
  } catch (error) {
    console.warn('[ApkUpdateService] Could not read downloaded APK for integrity check', error);
    return false;
  }
}

/** Removes a channel's snapshot and files. A file that won't go is logged with the complaint, and the next still goes. */
export async function discardDownloadedApk(
  device: AndroidPackages,
  channel: string,
  complaint?: string,
): Promise<void> {
  await clearResumeSnapshot(channel);
  for (const path of filesOf(device, channel)) {
    await device.remove(path).catch((error) => {
      if (complaint) console.warn(`[ApkUpdateService] ${complaint}`, error);
    });
  }
}
