/*
 * Turns the state of sync and app update into the list of things the drawer can do at once. The
 * builder makes the fixed entries, puts an update entry before them if one is visible, and leaves
 * the wording to small text functions. Nothing here reads a clock or a store: the caller passes
 * all of it in, so equal input gives equal output.
 */
import type { UpdateCheckResult } from '@/services/device/app-updates';
import type { UtilityOption } from './drawer-option';

interface UtilityInput {
  /** Somebody asked for a sync in the drawer, and it runs. */
  isManualSyncRunning: boolean;
  isSyncing: boolean;
  hasPendingPull: boolean;
  /**
   * Null if no sync time is known; the text then says 'Up to date' without an age. Zero is a real
   * time and does get one.
   */
  lastSyncAt: number | null;
  update: { info: UpdateCheckResult | null; isVisible: boolean; isReady: boolean; isDownloading: boolean };
  now: number;
}

/** What the drawer offers to do at once. */
export function buildWorkspaceUtilityOptions(input: UtilityInput): UtilityOption[] {
  const { update, isManualSyncRunning, isSyncing } = input;
  const options: UtilityOption[] = [
    {
      key: 'manual-sync',
      label: 'Sync',
      icon: 'sync-outline',
      description: syncText(input),
      isLoading: isManualSyncRunning || isSyncing,
    },
    { key: 'dark-mode', label: 'Theme', icon: 'moon-outline' },
    { key: 'lock', label: 'Lock', icon: 'lock-closed-outline' },
    { key: 'help', label: 'Help', icon: 'help-buoy-outline' },
  ];
  // A hidden update leaves the list at its four fixed entries, whatever the other update flags
  // say.
  if (!update.isVisible) return options;
  const install: UtilityOption = {
    key: 'install-update',
    label: update.isReady ? 'Restart' : 'Update',
    icon: 'cloud-download-outline',
    description: updateText(update),
    isLoading: update.isDownloading,
  };
  return [install, ...options];
}

/**
 * The order of the checks decides: a running sync hides the call for a pending pull, and that call
 * hides the age.
 */
function syncText({ isManualSyncRunning, isSyncing, hasPendingPull, lastSyncAt, now }: UtilityInput): string {
  if (isManualSyncRunning || isSyncing) return 'Syncing…';
  if (hasPendingPull) return 'Sync needed — tap to open';
  return lastSyncAt === null ? 'Up to date' : `Up to date · ${ageText(now - lastSyncAt)}`;
}

/** A device whose clock runs behind sees times that are still to come: they count as just now. */
function ageText(ageMs: number): string {
  // Each unit is rounded down from the one before. 50 seconds is past the 45-second limit but
  // still zero full minutes, so it reads '0m ago'; 25 hours reads '1d ago'.
  const seconds = Math.max(0, Math.floor(ageMs / 1000));
  if (seconds < 45) return 'just now';
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}

/**
 * A running download is told before readiness. Without a known percentage it starts at 0%, and the
 * version is named just where the check delivered one.
 */
function updateText({ info, isDownloading, isReady }: UtilityInput['update']): string {
  if (isDownloading) {
    if (info?.phase === 'checking') return 'Checking for update…';
    if (info?.phase === 'available') return 'Preparing download…';
    return `Downloading ${Math.round(info?.downloadPercent ?? 0)}%`;
  }
  if (!isReady) return 'Desktop update available';
  return info?.latestVersion ? `v${info.latestVersion} ready — tap to install` : 'Ready — tap to install';
}
