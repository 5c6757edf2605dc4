import { isTerminalDeviceSyncDenial } from '@/lib/access/device-access';
import { ApiError } from '@/lib/api/api-error';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import type { PushResult } from '@/lib/sync/push/push-result';

/** What a list of requests brought. */
export interface BatchOutcome {
  results: PushResult[];
  /** A later request failed as a whole: its rows and all after it are still to be sent. */
  unsent?: { ids: string[]; error: string };
}

type Send = (rows: readonly OutboxEntry[]) => Promise<readonly PushResult[]>;

/**
 * Sends the batches one after the other. One bad row must not keep back what is queued behind it, sales least of all:
 * a batch that is refused for what it holds is halved until that row stands alone.
 */
export async function pushBatchesIsolatingFailures(
  batches: readonly (readonly OutboxEntry[])[],
  send: Send,
  rowResult: (row: OutboxEntry, error: unknown) => PushResult = (row, error) => requestRejectedResult(row.id, error),
): Promise<BatchOutcome> {
  const results: PushResult[] = [];
  // Halving again and again would hammer a server that is down. One batch shows whether a row was at fault.
  let hasSplitForRow = false;

  const sendOrSplit = async (rows: readonly OutboxEntry[], maySplitForRow: boolean): Promise<readonly PushResult[]> => {
    try {
      return await send(rows);
    } catch (error) {
      const isTooLarge = isEntityTooLargeError(error);
      if (!isTooLarge && !(maySplitForRow && isRowAttributablePushError(error))) throw error;
      const [row] = rows;
      if (row && rows.length === 1) return [rowResult(row, error)];
      if (!isTooLarge) hasSplitForRow = true;
      console.warn('[pushBatchIsolation] splitting refused batch', { size: rows.length, status: statusOf(error) });
      const middle = Math.ceil(rows.length / 2);
      const first = await sendOrSplit(rows.slice(0, middle), maySplitForRow);
      return [...first, ...(await sendOrSplit(rows.slice(middle), maySplitForRow))];
    }
  };

  for (const [index, batch] of batches.entries()) {
    try {
      results.push(...(await sendOrSplit(batch, !hasSplitForRow)));
    } catch (error) {
      if (results.length === 0) throw error;
      const ids = batches.slice(index).flatMap((rows) => rows.map((row) => row.id));
      console.warn('[pushBatchIsolation] later batch failed; keeping earlier results', {
        landed: results.length,
        unsent: ids.length,
      });
      return {
        results: withServersFaults(results),
        unsent: { ids, error: error instanceof Error ? error.message : 'Push request failed' },
      };
    }
  }
  return { results: withServersFaults(results) };
}

/**
 * Where nothing at all gets through, the server is at fault and not each of the changes. Beside others that landed a
 * change may be: it goes to a person, or it would be sent for ever and nobody would hear of it.
 */
function withServersFaults(results: readonly PushResult[]): PushResult[] {
  const hasLanded = results.some(({ success }) => success);
  return results.map((result) =>
    !hasLanded && result.request_status === 500 ? { ...result, code: 'PUSH_ABORTED' } : result,
  );
}

const statusOf = (error: unknown): number | undefined => (error instanceof ApiError ? error.statusCode : undefined);

const textOf = (error: unknown): string => (error instanceof Error ? error.message : String(error ?? ''));

export function isEntityTooLargeError(error: unknown): boolean {
  if (statusOf(error) === 413) return true;
  const words =
    error instanceof ApiError ? /entity too large|payload too large/i : /entity too large|payload too large|413/i;
  return words.test(textOf(error));
}

/** A server that chokes on one row answers so for the whole request. */
export function isRowAttributablePushError(error: unknown): boolean {
  const status = statusOf(error);
  return (status === 400 || status === 500) && !isTerminalDeviceSyncDenial(error);
}

/** The answer for a row that was refused as a request of its own. */
export function requestRejectedResult(id: string, error: unknown): PushResult {
  const status = statusOf(error);
  return {
    id,
    success: false,
    error: `Server refused this change (HTTP ${status ?? '?'}): ${textOf(error) || 'request failed'}`,
    code: 'PUSH_REQUEST_REJECTED',
    request_status: status,
  };
}
