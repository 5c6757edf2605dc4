import { getApiApkDownloadUrl, getChannelSide, resolveApkDownloadUrl } from '../release-addresses';
import { fetchVersionsManifest, manifestEntryOf } from '../versions-manifest';
import { withTimeout } from '../with-timeout';

/** The release's own address, else the manifest's for this channel, else the server's. Empty without any. */
export async function findPackageUrl(releaseUrl = ''): Promise<string> {
  if (/^(https?:\/\/|\/)/i.test(releaseUrl.trim())) return resolveApkDownloadUrl(releaseUrl);
  const side = getChannelSide();
  const manifest = await withTimeout(fetchVersionsManifest(), 'Versions manifest');
  const listed = manifestEntryOf(manifest, side)?.apkUrl;
  if (listed?.trim()) return resolveApkDownloadUrl(listed);
  console.warn(`[ApkUpdateService] No exact-channel APK URL for ${side}; refusing production fallback`);
  return getApiApkDownloadUrl();
}
