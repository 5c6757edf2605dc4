import type { FileFolder } from '../files/files';

export interface PackageTransfer {
  url: string;
  path: string;
  /** Bytes of the file that are kept; the server is asked for the rest. One that sends all of it starts the file anew. */
  offset: number;
  signal: AbortSignal;
  /** Both count from the start of the file; `totalBytes` is 0 when the server announces no size. */
  onProgress(totalBytes: number, writtenBytes: number): void;
}

export interface Intent {
  data: string;
  type?: string;
  flags?: number;
  extra?: Record<string, boolean>;
}

/** What it takes to fetch an application package and hand it to the system's installer. */
export interface AndroidPackages {
  /** Null when the device has no such folder. */
  pathOf(folder: FileFolder, name: string): string | null;
  /** Null when there is no such file. */
  size(path: string): Promise<number | null>;
  read(path: string, position: number, length: number): Promise<Uint8Array>;
  copy(from: string, to: string): Promise<void>;
  /** A file that doesn't exist is no error. */
  remove(path: string): Promise<void>;
  /**
   * True when the file is whole, false when the signal stopped it; either way nothing more is written afterwards.
   * A refusal rejects with "HTTP" and the status in its message.
   */
  transfer(request: PackageTransfer): Promise<boolean>;
  /** An address under which other applications may read the file. */
  contentUri(path: string): string;
  /** Rejects at once when nothing can be started. Otherwise it resolves with the activity's answer, if one comes. */
  startActivity(action: string, intent: Intent): Promise<void>;
}

/** Only Android lets an application replace itself. */
export const androidPackages: AndroidPackages | null = null;
