import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { deviceAccessPaused } from './gates';
import type { PullResult } from './pull/types';
import type { PushReport } from './push/types';

export type CycleVerdict = Pick<SyncCycleResult, 'status' | 'errorMessage' | 'pullSuccess' | 'pullRan' | 'pullError'>;

/** What a cycle amounts to. Refused changes make it partial: the way to the server is fine, so the breaker stays shut. */
export function summarizeCycle(push: PushReport, pull: PullResult): CycleVerdict {
  const pullRan = !pull.skipped && !pull.deferredSelling && !pull.hasMore;
  const pullError = pull.terminalDeviceDenial ?? errorOf(pull);
  return { ...judge(push, pull, pullError), pullSuccess: pull.ok, pullRan, pullError };
}

function errorOf({ ok, recoveryPending, error }: PullResult): string | null {
  if (ok && !recoveryPending) return null;
  return error ?? (recoveryPending ? 'Store recovery is still pending' : null);
}

function judge(
  push: PushReport,
  pull: PullResult,
  pullError: string | null,
): Pick<CycleVerdict, 'status' | 'errorMessage'> {
  const unlessSent = (status: 'failed' | 'skipped') => (push.succeeded > 0 ? 'partial' : status);
  if (push.failure) return { status: unlessSent('failed'), errorMessage: push.failure.message };
  if (pull.terminalDeviceDenial) {
    return { status: unlessSent('skipped'), errorMessage: deviceAccessPaused(pull.terminalDeviceDenial).message };
  }
  // A pull that was left out on purpose says why; callers go by these very words.
  if (pull.skipped && pull.error) return { status: 'skipped', errorMessage: pull.error };
  // The server's record of this device tells a push that arrived by these first words.
  if (!pull.ok) return { status: unlessSent('failed'), errorMessage: `Pull failed: ${pullError}` };
  if (push.failed > 0) {
    const changes = push.processed === 1 ? 'A change' : `${push.failed} of ${push.processed} changes`;
    return { status: 'partial', errorMessage: `${changes} could not be saved` };
  }
  return { status: 'success', errorMessage: null };
}
