import { create } from 'zustand';
import { openQuickFixAssistant, type QuickFixKind, useQuickFixStore } from './quick-fix-store';

/** Why the device must sync or be mended. */
export type SyncAttentionReason =
  | 'schema_drift'
  | 'client_upgrade_required'
  | 'offline'
  | 'no_store'
  | 'sync_failed'
  | 'clock_skew'
  | 'push_received'
  | 'server_update'
  | 'unknown';

/** How the cycles go that bring an outlet up to date after a long time offline. */
interface CatchUp {
  storeId: string;
  failedCycles: number;
  lastCycleAt: number;
}

export interface SyncAttentionState {
  hasPendingPull: boolean;
  isSyncing: boolean;
  reason: SyncAttentionReason | null;
  /** What the server or the engine said about the reason. */
  upgradeMessage: string | null;
  updateAvailable: boolean;
  /** The open outlet's last successful sync, in milliseconds. */
  lastSyncAt: number | null;
  catchUp: CatchUp | null;

  markPendingPull(reason?: SyncAttentionReason, upgradeMessage?: string | null): void;
  clearPendingPull(): void;
  setSyncing(isSyncing: boolean): void;
  setUpdateAvailable(updateAvailable: boolean): void;
  setLastSyncAt(lastSyncAt: number | null): void;
  /** "completed" starts the count of failures anew, "failed" adds one, any other outcome leaves it. */
  recordCatchUpCycle(storeId: string, outcome: string, lastCycleAt?: number): void;
}

/** Only a new version or a repair ends these; a clean cycle doesn't. */
const DEVICE_FIXES: Partial<Record<SyncAttentionReason, QuickFixKind>> = {
  client_upgrade_required: 'update_app',
  schema_drift: 'repair_device',
};

const AUTO_CLEARABLE: readonly SyncAttentionReason[] = [
  'offline',
  'no_store',
  'sync_failed',
  'clock_skew',
  'push_received',
  'server_update',
  'unknown',
];

export const useSyncAttentionStore = create<SyncAttentionState>()((set, get) => ({
  hasPendingPull: false,
  isSyncing: false,
  reason: null,
  upgradeMessage: null,
  updateAvailable: false,
  lastSyncAt: null,
  catchUp: null,

  markPendingPull(reason = 'unknown', upgradeMessage = null) {
    set({ hasPendingPull: true, reason, upgradeMessage });
    const fix = DEVICE_FIXES[reason];
    if (fix) openQuickFixAssistant(fix, { auto: true });
  },

  clearPendingPull() {
    useQuickFixStore.getState().resetAutoEpisode({ keepUserOpened: true });
    set({ hasPendingPull: false, reason: null, upgradeMessage: null });
  },

  setSyncing: (isSyncing) => set({ isSyncing }),
  setUpdateAvailable: (updateAvailable) => set({ updateAvailable }),
  setLastSyncAt: (lastSyncAt) => set({ lastSyncAt }),

  recordCatchUpCycle(storeId, outcome, lastCycleAt = Date.now()) {
    const { catchUp } = get();
    const before = catchUp?.storeId === storeId ? catchUp.failedCycles : 0;
    const failedCycles = outcome === 'completed' ? 0 : before + Number(outcome === 'failed');
    set({ catchUp: { storeId, failedCycles, lastCycleAt } });
  },
}));

export function isDeviceUpdateAttention(reason: string | null | undefined): boolean {
  return reason === 'schema_drift' || reason === 'client_upgrade_required';
}

export function isAutoClearableSyncAttention(reason: string | null | undefined): boolean {
  return AUTO_CLEARABLE.some((clearable) => clearable === reason);
}

/** A cycle that really pulled and left nothing to send has answered whatever attention was raised. */
export function shouldClearResolvedSyncAttention(
  cycle: { status: string; pullSuccess?: boolean; pullRan?: boolean },
  queue: { pending: number; processing: number; failed: number; needsReview: number },
): boolean {
  const isQueueEmpty = [queue.pending, queue.processing, queue.failed, queue.needsReview].every((rows) => rows === 0);
  return cycle.status === 'success' && cycle.pullSuccess === true && cycle.pullRan === true && isQueueEmpty;
}

/** Null when the reason has no words of its own. */
export function getPendingPullUserMessage(
  reason: string | null | undefined,
  upgradeMessage?: string | null,
): string | null {
  const message = upgradeMessage?.trim();
  switch (reason) {
    case 'client_upgrade_required':
      return message || 'Tap here to update the app.';
    case 'schema_drift':
      return message || 'Tap here to repair this device.';
    case 'server_update':
      return message || 'The server is finishing an update. Sync will retry automatically.';
    case 'sync_failed':
      return 'Could not finish syncing. Check your connection, then try Sync again.';
    case 'clock_skew':
      return 'Check the date and time on this device, then try syncing again.';
    case 'offline':
      return "You're offline. Cash sales still work and will sync when you're back online.";
    case 'push_received':
      return 'New updates are ready. Syncing shortly…';
    case 'no_store':
      return 'Select a store to sync.';
    default:
      return null;
  }
}

/** What may want the person's attention at the same time, the most urgent first. */
const PRIORITY = [
  ['updateAvailable', 'update'],
  ['deviceUpdate', 'device_update'],
  ['storageFailed', 'storage'],
  ['authRequired', 'auth'],
  ['offlineSafety', 'offline_safety'],
  ['failedUploads', 'failed_uploads'],
  ['anomalyVisible', 'anomaly'],
  ['otherAttention', 'other'],
] as const;

export type SyncAttentionFlags = Partial<Record<(typeof PRIORITY)[number][0], boolean>>;
export type SyncAttentionKind = (typeof PRIORITY)[number][1];

export function resolveSyncAttentionPriority(flags: SyncAttentionFlags): SyncAttentionKind | null {
  return PRIORITY.find(([flag]) => flags[flag])?.[1] ?? null;
}

/** The server finds nothing wrong with this device's schema any more. True when that ended a raised attention. */
export function clearSchemaDriftAfterPassingHandshake(
  handshake: { ok: boolean; effectiveRecommendedAction?: string | null },
  baseline: { baselineBreached: boolean },
): boolean {
  if (!handshake.ok || baseline.baselineBreached) return false;
  if (handshake.effectiveRecommendedAction === 'none') useQuickFixStore.getState().clearPendingAutoKind();
  const { hasPendingPull, reason, clearPendingPull } = useSyncAttentionStore.getState();
  if (!hasPendingPull || reason !== 'schema_drift') return false;
  clearPendingPull();
  return true;
}

/** Opens the fix for what the device needs; false when it needs none. */
export function openDeviceSyncRecoveryWizard(): boolean {
  const { reason } = useSyncAttentionStore.getState();
  const fix = reason && DEVICE_FIXES[reason];
  if (fix) openQuickFixAssistant(fix);
  return Boolean(fix);
}

/** Up to when this device knows what others did at the open outlet. */
export function heardUpTo(): string | undefined {
  const { lastSyncAt } = useSyncAttentionStore.getState();
  return lastSyncAt === null ? undefined : new Date(lastSyncAt).toISOString();
}
