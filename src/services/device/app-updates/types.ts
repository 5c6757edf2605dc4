export type UpdatePhase = 'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'error';

/** What is known of newer versions, and how far this device is with the newest. */
export interface UpdateCheckResult {
  currentVersion: string;
  /** The running version while nothing newer is known. */
  latestVersion: string;
  updateAvailable: boolean;
  /** Nobody may go on selling without it. */
  forceUpdate: boolean;
  releaseNotes?: string;
  /** None counts as "idle". */
  phase?: UpdatePhase;
  /** 0 to 100, only while downloading. */
  downloadPercent?: number;
}

export interface ApplyUpdateOptions {
  requiredUpdate?: boolean;
  /** `progress` is a fraction. */
  onProgress?: (report: { progress: number }) => void;
  /** In the desktop shell: the installer is about to end the application. */
  onRestart?: () => void;
}

/** How the application becomes a newer one on this target. */
export interface UpdateAdapter {
  name: string;
  startBackgroundChecks(): () => void;
  checkForUpdate(): Promise<UpdateCheckResult>;
  onUpdateAvailable(listener: (info: UpdateCheckResult) => void): () => void;
  /** Rejects with words for the person. */
  applyUpdate(options?: ApplyUpdateOptions): Promise<void>;
}
