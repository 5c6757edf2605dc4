import type { SyncCadence } from './cadence';

export type { SyncCadence } from './cadence';

/** What starts a cycle. All but "background" come from a person or from the device waking up. */
export type SyncTrigger =
  'manual' | 'background' | 'desktop-focus' | 'desktop-online' | 'desktop-wake' | 'network-online';

export const isScheduledTrigger = (trigger: SyncTrigger): boolean => trigger === 'background';

type SyncCycleStatus = 'success' | 'partial' | 'failed' | 'skipped';

export interface SyncCycleResult {
  trigger: SyncTrigger;
  didSync: boolean;
  status: SyncCycleStatus;
  /** Outbox rows sent, stored by the server, and refused. */
  processed: number;
  succeeded: number;
  failed: number;
  queueDepthBefore: number;
  queueDepthAfter: number;
  durationMs: number;
  errorMessage?: string | null;
  timestamp: string;
  cadence: SyncCadence | null;
  pullSuccess?: boolean;
  pullError?: string | null;
  /** To its end: the device has all that the server had for it. */
  pullRan?: boolean;
  serverTimestamp?: string;
  membershipCutoffAt?: string;
}

export interface SyncTriggerOptions {
  /** A person asked for it and waits. By default true for the trigger "manual". */
  userRequested?: boolean;
}
