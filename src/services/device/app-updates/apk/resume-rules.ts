import { isRecord } from '@/lib/values/guards';

export interface ActiveDownload {
  url: string;
  channel: string;
  targetVersion: string | null;
  filePath: string;
}

/** What is stored of a download, so that a later one goes on with its file. */
export interface ApkResumeSnapshot {
  url: string;
  fileUri: string;
  channel: string;
  /** The count of bytes in the file, as text. Like the version it is read with care: the store may hold anything. */
  resumeData?: unknown;
  targetVersion?: unknown;
}

export function bytesToResumeData(bytes: number): string | undefined {
  return Number.isFinite(bytes) && bytes >= 1 ? String(Math.trunc(bytes)) : undefined;
}

export function readResumeData(stored: unknown, fallbackBytes = 0): string | undefined {
  const bytes = typeof stored === 'string' && /^\d+$/.test(stored.trim()) ? Number(stored) : stored;
  return (typeof bytes === 'number' ? bytesToResumeData(bytes) : undefined) ?? bytesToResumeData(fallbackBytes);
}

export function isStoredApkResumeSnapshot(value: unknown): value is ApkResumeSnapshot {
  return isRecord(value) && [value.url, value.fileUri, value.channel].every((field) => typeof field === 'string');
}

export function normalizeTargetVersion(version: unknown): string | null {
  return (typeof version === 'string' && version.trim()) || null;
}

/** The address is no part of it: a signed link to the same package is another one each time. */
function sameApkResumeIdentity(snapshot: ApkResumeSnapshot, active: ActiveDownload): boolean {
  if (snapshot.channel !== active.channel || snapshot.fileUri !== active.filePath) return false;
  const [stored, wanted] = [snapshot.targetVersion, active.targetVersion].map(normalizeTargetVersion);
  return !stored || !wanted || stored === wanted;
}

export interface PartialApk {
  snapshot: ApkResumeSnapshot | null;
  fileExists: boolean;
  fileSize: number;
  active: ActiveDownload;
}

export type ReuseDecision = { reuse: false } | { reuse: true; resumeData: string };

export function shouldReusePartialApk({ snapshot, fileExists, fileSize, active }: PartialApk): ReuseDecision {
  if (!fileExists || !(fileSize > 0) || !snapshot || !sameApkResumeIdentity(snapshot, active)) return { reuse: false };
  // After a power cut the file can be shorter than was noted. The transfer would fill the gap with zeros, and a check
  // of the two ends doesn't see those.
  const resumeData = bytesToResumeData(Math.min(fileSize, Number(readResumeData(snapshot.resumeData, fileSize))));
  return resumeData ? { reuse: true, resumeData } : { reuse: false };
}
