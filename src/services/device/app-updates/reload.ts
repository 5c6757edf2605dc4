import { withQueuedTransaction } from '@/db/db-queue';
import { withTimeoutOr } from '@/db/with-timeout';
import { overTheAir } from '@/platform/app/ota';

const LONGEST_WAIT_MS = 8000;

/**
 * Starts the application anew between two writes: one that was cut off would keep its connection open, and the database
 * locked until Android ends the process. Neither a write that hangs nor a reload that doesn't come is waited for beyond
 * the limit.
 */
export async function reloadOverTheAir(longestWaitMs = LONGEST_WAIT_MS): Promise<void> {
  let letOthersWrite = () => {};
  const isOver = new Promise<void>((resolve) => {
    letOthersWrite = resolve;
  });
  const isQuiet = new Promise<void>((resolve) => {
    const holdTurn = () => {
      resolve();
      // Behind a check or a download of its own the updater takes minutes to answer, and a sale can't wait for that.
      return withTimeoutOr(isOver, longestWaitMs, undefined);
    };
    void withQueuedTransaction(holdTurn, 'reload', { ownBegin: true });
  });
  try {
    await withTimeoutOr(isQuiet, longestWaitMs, undefined);
    await overTheAir.reload();
  } finally {
    letOthersWrite();
  }
}
