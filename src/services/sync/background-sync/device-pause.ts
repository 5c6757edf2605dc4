// Held in memory only: after a restart the device gets one real attempt.

import { isScheduledTrigger, type SyncTrigger } from '@/lib/sync/cycle/cycle-result';

let pauseReason: string | null = null;
/** Null until the server has said so in this run. */
let pushQuarantined: boolean | null = null;

/** The server refused this device: automatic sync stops until somebody acts. */
export function noteDeviceSyncDenial(reason?: string | null): void {
  pauseReason = reason || 'device_unknown';
}

export function isDeviceSyncPaused(): boolean {
  return pauseReason !== null;
}

export function deviceSyncPauseReason(): string | null {
  return pauseReason;
}

export function clearDeviceSyncPause(): void {
  pauseReason = null;
}

/** A person or a waking device may try again; only sync that runs by itself stays away. */
export function shouldSkipAutomaticSync(trigger: SyncTrigger): boolean {
  return isDeviceSyncPaused() && isScheduledTrigger(trigger);
}

/**
 * Takes the server's latest word. In quarantine only money, visits and new customers are sent. True when the rest, which
 * the server has held back, may go from now on.
 */
export function notePushQuarantine(flag: unknown): boolean {
  const wasOpen = pushQuarantined === false;
  pushQuarantined = flag === true;
  return !pushQuarantined && !wasOpen;
}

export function isPushQuarantined(): boolean {
  return pushQuarantined === true;
}
