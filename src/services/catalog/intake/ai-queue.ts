/*
 * Works through requests for suggestions one batch of rows at a time and writes the results into
 * the host's rows. suggest puts a request in the queue and starts a run; runAll takes requests
 * from the front, and work sends batches until no wanted row is left. When an import is running or
 * the server names a time to retry, what is left can go back in the queue and a timer starts the
 * next run. isRunning keeps runs from overlapping, and isClosed stops a run before its next batch.
 */
import { deviceClockTime } from '@/lib/dates/device-locale';
import {
  AI_AUTO_BATCHES,
  type AiRequest,
  aiRequestRest,
  aiRequestRow,
  aiWanted,
  applyAiSuggestion,
  clearAiPending,
  markAiPending,
  needsAiPackaging,
  queueAiRequest,
  takeAiBatch,
} from '@/lib/intake/ai-packaging';
import type { BulkProductRow } from '@/lib/intake/row';
import { countOf } from '@/lib/text/count';
import { normalizeRows } from './api';
import type { RowsChange } from './kept-draft';

// Asks the server for the pack sizes that neither list nor prices settle, some rows at a time.

export interface AiHost {
  merchantId: string;
  storeId: () => string | null;
  rows: () => readonly BulkProductRow[];
  setRows: (change: RowsChange) => void;
  /** Nothing is asked while an import runs. */
  isPublishing: () => boolean;
  say: (status: string) => void;
}

export interface AiQueue {
  /** `auto`: asked by the application, which stops after some hundred rows. */
  suggest(ids?: readonly string[], auto?: boolean): void;
  close(): void;
}

const PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 900_000;

export function createAiQueue(host: AiHost): AiQueue {
  let queue: AiRequest[] = [];
  let isRunning = false;
  let isClosed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  // The host gets a function over its current rows, so edits made while a request was out are kept
  // and rows outside the batch stay as they are.
  const change = (ids: ReadonlySet<string>, next: (row: BulkProductRow) => BulkProductRow) =>
    host.setRows((rows) => rows.map((row) => (ids.has(row.id) ? next(row) : row)));

  const resumeIn = (ms: number) => {
    clearTimeout(timer);
    timer = setTimeout(start, ms);
  };

  function pauseUntil(at: number, request: AiRequest, remaining: Set<string> | undefined, batch: string[]): void {
    const others = host.rows().filter((row) => !batch.includes(row.id) && aiWanted(row, remaining, request.auto));
    // The batch in hand waits too: a batch of 20 with 5 other wanted rows is announced as 25
    // products.
    const waiting = batch.length + others.length;
    const products = waiting === 1 ? '1 product waits' : `${waiting} products wait`;
    host.say(`AI is paused until ${deviceClockTime(new Date(at))}. ${products}; everything else works as normal.`);
    const wait = at - Date.now();
    const rest = aiRequestRest(request, remaining, batch);
    // Only automatic requests go on by themselves, and only after a wait below 15 minutes. A wait
    // of 20 minutes empties the queue, and so does one where the waiting requests all came from
    // the user.
    queue = wait < LONGEST_PAUSE_MS ? [...(rest ? [rest] : []), ...queue].filter(({ auto }) => auto) : [];
    // A time that has already passed gives a negative wait, which is lifted to 5 seconds.
    if (queue.length) resumeIn(Math.max(PAUSE_MS, wait));
  }

  /** The number of rows that were sent, or null when the queue goes on later. */
  async function work(request: AiRequest): Promise<number | null> {
    const remaining = request.ids && new Set(request.ids);
    let sent = 0;
    for (let batches = 0; !isClosed; batches++) {
      // Looked at before each batch, so an import that starts midway holds back the next request
      // but not the one already sent.
      if (host.isPublishing()) {
        const rest = aiRequestRest(request, remaining);
        queue = [...(rest ? [rest] : []), ...queue];
        if (!queue.length) return sent;
        host.say('AI checks continue after the import.');
        resumeIn(PAUSE_MS);
        return null;
      }
      // An automatic request ends here after its share of batches; one that the user asked for
      // goes on until no row is left.
      if (request.auto && batches === AI_AUTO_BATCHES) return sent;
      const batch = takeAiBatch([...host.rows()], remaining, request.auto);
      if (!batch.length) return sent;
      const ids = new Set(batch.map(({ id }) => id));
      change(ids, markAiPending);
      host.say(`Checking ${countOf(batch.length, 'product')} with AI…`);
      const answer = await normalizeRows(host.merchantId, batch.map(aiRequestRow), host.storeId());
      if (answer.retry_at) {
        // The rows are cleared without the 'done' mark, because the server has not checked them.
        change(ids, (row) => clearAiPending(row));
        pauseUntil(Date.parse(answer.retry_at), request, remaining, [...ids]);
        return null;
      }
      // An answer without rows gives an empty map; each row that was sent is then cleared as done
      // rather than left pending.
      const suggestions = new Map(answer.rows?.map((suggestion) => [suggestion.ref, suggestion]));
      change(ids, (row) => {
        const suggestion = suggestions.get(row.id);
        return suggestion ? applyAiSuggestion(row, suggestion) : clearAiPending(row, 'done');
      });
      sent += batch.length;
    }
    // Reached when the queue was closed between batches. Null makes runAll stop without its
    // closing message.
    return null;
  }

  async function runAll(): Promise<void> {
    let sent = 0;
    let request: AiRequest | undefined;
    try {
      while (queue.length) {
        // Taken off before the work starts, so that work can put the unfinished rest back in front
        // of the others.
        [request, ...queue] = queue;
        const done = request && (await work(request));
        if (done === null) return;
        sent += done ?? 0;
      }
      const more = host.rows().filter(needsAiPackaging).length;
      const rest = more ? ` ${more} more can be checked.` : '';
      host.say(sent ? `AI checked ${countOf(sent, 'product')}. Review its suggestions before importing.${rest}` : '');
    } catch (error) {
      queue = [];
      // Pending marks are cleared on all rows, since the failed batch isn't known here. They
      // become 'failed' only for a request without ids.
      const mark = request?.ids ? undefined : 'failed';
      host.setRows((rows) => rows.map((row) => clearAiPending(row, mark)));
      const told = error instanceof Error ? `: ${error.message}` : ' right now.';
      host.say(`AI suggestions are unavailable${told}`);
    }
  }

  function start(): void {
    // A request made during a run isn't lost by returning here: suggest has queued it already, and
    // runAll looks at the queue again after each finished request.
    if (isRunning || isClosed) return;
    clearTimeout(timer);
    isRunning = true;
    void runAll().finally(() => {
      isRunning = false;
    });
  }

  return {
    suggest(ids, auto = false) {
      // Asking again reopens a queue that was closed.
      isClosed = false;
      queue = queueAiRequest(queue, { ...(ids && { ids: [...ids] }), auto });
      start();
    },
    close() {
      isClosed = true;
      clearTimeout(timer);
    },
  };
}
