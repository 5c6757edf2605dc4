import { create } from 'zustand';

export type ApkDownloadPhase = 'idle' | 'downloading' | 'paused' | 'error';

export interface ApkDownloadProgress {
  /** 0 when the server announces no size. */
  totalBytes: number;
  downloadedBytes: number;
  /** A fraction. */
  progress: number;
}

export interface ApkDownloadStatus {
  phase: ApkDownloadPhase;
  progress: ApkDownloadProgress | null;
}

/** How far the download of a new Android package is. Screens of every target can follow it without loading its code. */
export const useApkDownloadStore = create<ApkDownloadStatus>()(() => ({ phase: 'idle', progress: null }));

export function isDownloadUnderWay(phase: ApkDownloadPhase): phase is 'downloading' | 'paused' {
  return phase === 'downloading' || phase === 'paused';
}
