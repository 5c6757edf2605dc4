import { nowIso } from '@/lib/dates/time';
import type { SyncCycleResult, SyncTrigger } from './cycle-result';

/** The result of a cycle that sent nothing, as skipped unless the details say otherwise. */
export function resultWithoutWork(trigger: SyncTrigger, details: Partial<SyncCycleResult>): SyncCycleResult {
  return {
    trigger,
    didSync: false,
    status: 'skipped',
    processed: 0,
    succeeded: 0,
    failed: 0,
    queueDepthBefore: 0,
    queueDepthAfter: 0,
    durationMs: 0,
    timestamp: nowIso(),
    cadence: null,
    pullSuccess: false,
    pullError: null,
    ...details,
  };
}
