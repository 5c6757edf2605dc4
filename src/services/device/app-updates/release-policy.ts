import { API_BASE_URL } from '@/constants/api';
import { APP_VERSION } from '@/constants/version';
import { isRecord } from '@/lib/values/guards';

/** What the server says about versions: the newest, and whether this one may still be used. */
export interface AppReleasePolicy {
  currentVersion: string;
  latestVersion: string;
  /** "0.0.0" when every version may be used. */
  minSupportedVersion: string;
  updateAvailable: boolean;
  forceUpdate: boolean;
  belowMinimum: boolean;
  releaseNotes?: string;
  buildDate: unknown;
  metadata: unknown;
}

/** One number for comparing versions: 1.35.4 is 1035004. What isn't a number counts as 0. */
export function parseVersionNumeric(version: unknown): number {
  const pieces = String(version ?? '')
    .trim()
    .split('.');
  const [major = 0, minor = 0, patch = 0] = pieces.map((piece) => Number.parseInt(piece, 10) || 0);
  return major * 1_000_000 + minor * 1000 + patch;
}

/** Below 0 when the first is older. */
export function compareVersions(first: string, second: string): number {
  return parseVersionNumeric(first) - parseVersionNumeric(second);
}

const textOf = (...values: unknown[]) => String(values.find(Boolean) ?? '').trim();

export function evaluateAppReleasePolicy(currentVersion: string, body: Record<string, unknown>): AppReleasePolicy {
  const latestVersion = textOf(body.version, body.appVersion, currentVersion);
  const minSupportedVersion = textOf(body.minSupportedVersion, '0.0.0');
  const current = parseVersionNumeric(currentVersion);
  const belowMinimum = current < parseVersionNumeric(minSupportedVersion);
  const isNewer = parseVersionNumeric(latestVersion) > current;
  return {
    currentVersion,
    latestVersion,
    minSupportedVersion,
    updateAvailable: isNewer || belowMinimum,
    forceUpdate: belowMinimum || (isNewer && Boolean(body.forceUpdate)),
    belowMinimum,
    releaseNotes: typeof body.releaseNotes === 'string' ? body.releaseNotes : undefined,
    buildDate: body.buildDate,
    metadata: body.metadata,
  };
}

/** Null when no policy can be had. It needs no session, so it doesn't go through the client that has one. */
export async function fetchAppReleasePolicy(clientVersion = APP_VERSION): Promise<AppReleasePolicy | null> {
  try {
    const answer = await fetch(`${API_BASE_URL}/version?clientVersion=${encodeURIComponent(clientVersion)}`, {
      headers: { Accept: 'application/json', 'Cache-Control': 'no-cache', 'x-app-version': clientVersion },
    });
    // A captive portal answers every address with a page of its own.
    const isJson = answer.headers.get('content-type')?.includes('application/json');
    if (!answer.ok || !isJson) return null;
    const body: unknown = await answer.json();
    return isRecord(body) ? evaluateAppReleasePolicy(clientVersion, body) : null;
  } catch {
    return null;
  }
}
