import { BLOCKED_DEVICE_MESSAGE } from '@/lib/access/device-access';

export interface SyncAnswer {
  tone: 'success' | 'info' | 'error';
  text: string;
}

export const SERVER_BUSY = 'The server is busy. Sync goes on by itself in a moment.';
export const UP_TO_DATE: SyncAnswer = { tone: 'success', text: 'Everything is up to date.' };
export const SOMETHING_ELSE_ANSWERED =
  'Something else answered in place of the server. If this Wi-Fi has a sign-in page, open it.';
const TRY_AGAIN = 'Try again in a moment.';

/** What the engine says of itself, for logs, and what a person reads in its place. */
const WORDS: readonly [log: RegExp, tone: SyncAnswer['tone'], text: string][] = [
  [/^Device access paused \(device_blocked\)/, 'error', BLOCKED_DEVICE_MESSAGE],
  [/^Device access paused/, 'error', 'This device may not sync with the outlet now. Ask the owner.'],
  [/^API rate limited|^Circuit breaker/, 'info', SERVER_BUSY],
  [/^Sync paused/, 'info', `This device is busy with its own data. ${TRY_AGAIN}`],
  [/^Sync cycle/, 'error', `Sync took too long and was stopped. ${TRY_AGAIN}`],
  // A page of what stands before a server that is down.
  [/non-JSON response \(50[234]\)/, 'info', SERVER_BUSY],
  [/non-JSON response/, 'error', SOMETHING_ELSE_ANSWERED],
  [/^Pull failed/, 'error', `What is new online could not be loaded. ${TRY_AGAIN}`],
];

/** What came of a sync, for the person who asked for it. */
export function describeSyncResult(result: {
  status: string;
  succeeded: number;
  queueDepthAfter?: number;
  pullRan?: boolean;
  errorMessage?: string | null;
}): SyncAnswer {
  const { status, succeeded, errorMessage } = result;
  const uploaded = succeeded === 1 ? '1 change uploaded.' : `${succeeded} changes uploaded.`;
  if (status === 'success') {
    // A cycle passes over what is held or stopped, and still succeeds.
    if (succeeded === 0 && result.queueDepthAfter)
      return { tone: 'info', text: 'Some changes are still waiting to upload.' };
    if (succeeded === 0 && result.pullRan === false)
      return { tone: 'info', text: 'Not all that is new online is here yet. It follows once no sale is open.' };
    if (succeeded === 0) return UP_TO_DATE;
    return { tone: 'success', text: uploaded };
  }
  const message = errorMessage?.trim() ?? '';
  const known = WORDS.find(([log]) => log.test(message));
  const tone = known?.[1] ?? (status === 'skipped' ? 'info' : 'error');
  const text = known?.[2] ?? (message || `Sync failed. ${TRY_AGAIN}`);
  return { tone, text: succeeded > 0 ? `${uploaded} ${text}` : text };
}
