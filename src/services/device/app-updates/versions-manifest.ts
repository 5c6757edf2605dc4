import { isRecord } from '@/lib/values/guards';
import { type ChannelSide, getVersionsJsonUrl } from './release-addresses';

/** The newest build of one channel. */
export interface VersionsManifestEntry {
  version?: string;
  /** A newer one than the installed needs a new package: no bundle over the air can bring it. */
  runtimeVersion?: string;
  releaseNotes?: string;
  minSupportedVersion?: string;
  requiresReinstall?: boolean;
  /** A whole address, or a path below the web app. */
  apkUrl?: string;
}

export type VersionsManifest = Partial<Record<ChannelSide | 'staging', VersionsManifestEntry>>;

/** A side never reads the other one's entry: a trial build must not be replaced by the shops', nor the reverse. */
export function manifestEntryOf(
  manifest: VersionsManifest | null,
  side: ChannelSide,
): VersionsManifestEntry | undefined {
  return side === 'production' ? manifest?.production : (manifest?.preview ?? manifest?.staging);
}

/** Null when it can't be had. */
export async function fetchVersionsManifest(): Promise<VersionsManifest | null> {
  try {
    const answer = await fetch(`${getVersionsJsonUrl()}?t=${Date.now()}`, { headers: { 'Cache-Control': 'no-cache' } });
    if (answer.ok) return parseManifest(await answer.json());
    console.warn('[UpdateService] Failed to fetch versions.json:', answer.status);
  } catch (error) {
    console.warn('[UpdateService] Error fetching versions.json:', error);
  }
  return null;
}

function parseManifest(body: unknown): VersionsManifest | null {
  if (!isRecord(body)) return null;
  return {
    production: parseEntry(body.production),
    preview: parseEntry(body.preview),
    staging: parseEntry(body.staging),
  };
}

function parseEntry(entry: unknown): VersionsManifestEntry | undefined {
  if (!isRecord(entry)) return undefined;
  const text = (value: unknown) => (typeof value === 'string' && value ? value : undefined);
  return {
    version: text(entry.version),
    runtimeVersion: text(entry.runtimeVersion),
    releaseNotes: text(entry.releaseNotes),
    minSupportedVersion: text(entry.minSupportedVersion),
    requiresReinstall: entry.requiresReinstall === true,
    apkUrl: text(entry.apkUrl),
  };
}
