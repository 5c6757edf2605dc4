/*
 * Keeps a stream of customer creations going to a server's push route from a worker thread, and
 * tells how long the slowest push took while other work ran. The worker holds the longest time and
 * the last problem, and a message to it both asks for them and sets the time back to zero. A
 * measurement therefore asks once before the work and once after it.
 */
import { Worker } from 'node:worker_threads';
import { TINY } from '../server/testing';

/** Pushes one change after the other, from a thread of its own: the server's own may not hold up the clock. */
export function startTill(url: string, headers: Record<string, string>) {
  // The script runs from a string, so it sees nothing of this module and gets its values through
  // workerData. Its loop has no end of its own.
  const worker = new Worker(
    `const { parentPort, workerData: { url, headers, storeId } } = require('node:worker_threads');
    let longest = 0;
    let problem = '';
    parentPort.on('message', () => { parentPort.postMessage({ longest, problem }); longest = 0; });
    (async () => {
      for (;;) {
        const id = crypto.randomUUID();
        const payload = { id, store_id: storeId, name: 'Ama' };
        const operations = [{ id, entity_type: 'customers', entity_id: id, operation: 'create', payload }];
        const body = JSON.stringify({ device: { id: 'till' }, operations });
        const start = performance.now();
        const answer = await (await fetch(url + '/sync/push', { method: 'POST', headers, body })).json();
        if (!answer.results?.[0]?.success) problem = JSON.stringify(answer);
        longest = Math.max(longest, performance.now() - start);
        await new Promise((next) => setTimeout(next, 5));
      }
    })();`,
    { eval: true, workerData: { url, headers, storeId: TINY.storeId } },
  );
  const readLongest = () =>
    new Promise<number>((resolve, reject) => {
      // Answers carry no mark of their question, so two readings at once would both take the first
      // answer. A problem is not cleared once it was told: after one failed push, later readings
      // reject too.
      worker.once('message', ({ longest, problem }) => (problem ? reject(new Error(problem)) : resolve(longest)));
      worker.postMessage('');
    });
  return {
    // A push counts when it ends. One begun before the work counts in full, and one still under
    // way at the last reading is left out.
    async longestPushDuring(work: () => Promise<unknown>): Promise<number> {
      await readLongest();
      await work();
      return readLongest();
    },
  };
}
