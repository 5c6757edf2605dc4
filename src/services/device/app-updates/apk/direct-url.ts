import { RELEASE_SITE_HOST, RELEASE_STORAGE_DOMAIN } from '@/constants/deployment';
import { runFetchWithAbortTimeout } from '@/lib/async/abort';

/** Some file stores refuse HEAD on a signed link: those are asked for one byte. */
const PROBES: RequestInit[] = [{ method: 'HEAD' }, { headers: { Range: 'bytes=0-0' } }];

/** Where a link to a package leads in the end. The link itself when that can't be told, or isn't a package. */
export async function resolveDirectApkUrl(url: string, timeoutMs = 8000, signal?: AbortSignal): Promise<string> {
  for (const probe of PROBES) {
    const found = await runFetchWithAbortTimeout(timeoutMs, signal, 'No answer', async (limit) => {
      const answer = await fetch(url, { ...probe, redirect: 'follow', signal: limit });
      // A server that knows no ranges would go on to send the whole package.
      answer.body?.cancel().catch(() => {});
      return answer.url || url;
    }).catch(() => null);
    if (found && isPackageAddress(found)) return found;
  }
  return url;
}

function isPackageAddress(url: string): boolean {
  const holds = (text: string) => url.toLowerCase().includes(text.toLowerCase());
  const isListOfReleases = holds(`${RELEASE_SITE_HOST}/`) && holds('/releases') && !holds('/download/');
  if (isListOfReleases || holds('/download.html')) return false;
  return holds('.apk') || holds(RELEASE_STORAGE_DOMAIN) || holds('/releases/');
}
