import { create } from 'zustand';
import {
  type AnomalySnooze,
  clearAnomalySnooze,
  readAnomalySnooze,
  writeAnomalySnooze,
} from '@/db/marks/anomaly-marks';
import {
  type AnomalyDetails,
  type AnomalySeverity,
  computeAnomalySeverity,
  listAnomalyKinds,
} from '@/lib/sync/drift/anomaly';

/** Half a shift: long enough to be left in peace, short enough that the next person hears of it. */
const SNOOZE_MS = 4 * 3_600_000;

export type ResolutionState = 'idle' | 'checking' | 'in_progress' | 'success';

interface SyncAnomalyState {
  isAnomalyActive: boolean;
  anomalyDetails: AnomalyDetails | null;
  anomalySeverity: AnomalySeverity;
  resolutionState: ResolutionState;
  /** The banner is shown. */
  isResolutionSheetVisible: boolean;
  /** Resolves once it is known whether the person has asked not to see it. */
  triggerAnomaly(details: AnomalyDetails): Promise<void>;
  clearAnomaly(): void;
  setResolutionState(state: ResolutionState): void;
  hideResolutionSheet(options?: { snooze?: boolean }): void;
  clearDismissSnooze(): void;
  isBannerSeverity(severity: AnomalySeverity): boolean;
}

const HEALTHY = {
  isAnomalyActive: false,
  anomalyDetails: null,
  anomalySeverity: 'info',
  resolutionState: 'idle',
  isResolutionSheetVisible: false,
} as const;

/** Without the figures, which change with every sale. */
const fingerprintOf = (details: AnomalyDetails): string => listAnomalyKinds(details).join('+');

const isSnoozed = (details: AnomalyDetails, snooze: AnomalySnooze | null): boolean =>
  snooze?.fingerprint === fingerprintOf(details) && Date.now() < snooze.snoozedUntilMs;

const logSnoozeFailure = (error: unknown) => console.warn('[SyncAnomaly] The snooze was not stored', error);

/** What the comparison with the server has found about the open outlet. */
export const useSyncAnomalyStore = create<SyncAnomalyState>()((set, get) => ({
  ...HEALTHY,

  async triggerAnomaly(details) {
    const anomalySeverity = computeAnomalySeverity(details);
    set({ isAnomalyActive: true, anomalyDetails: details, anomalySeverity });
    const snooze = details.storeId ? await readAnomalySnooze(details.storeId) : null;
    if (get().anomalyDetails !== details) return;
    set({ isResolutionSheetVisible: get().isBannerSeverity(anomalySeverity) && !isSnoozed(details, snooze) });
  },

  clearAnomaly: () => set(HEALTHY),

  setResolutionState: (resolutionState) => set({ resolutionState }),

  hideResolutionSheet({ snooze = true } = {}) {
    set({ isResolutionSheetVisible: false });
    const details = get().anomalyDetails;
    if (!snooze || !details?.storeId) return;
    const until = { fingerprint: fingerprintOf(details), snoozedUntilMs: Date.now() + SNOOZE_MS };
    writeAnomalySnooze(details.storeId, { version: 1, ...until }).catch(logSnoozeFailure);
  },

  clearDismissSnooze() {
    const storeId = get().anomalyDetails?.storeId;
    if (storeId) clearAnomalySnooze(storeId).catch(logSnoozeFailure);
  },

  isBannerSeverity: (severity) => severity !== 'info',
}));
