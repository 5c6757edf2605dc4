import { once } from 'node:events';
import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import { buildSimulation } from './build';
import type { Verdict } from './simulation';

const ENOUGH_FAILURES = 6;

export interface SeedVerdict extends Verdict {
  seed: number;
}

/** Runs the seeds, spread over all processors. After a handful have failed no new one is begun. */
export async function runSeeds(seeds: readonly number[]): Promise<SeedVerdict[]> {
  const { worker: code, application } = await buildSimulation();
  const waiting = [...seeds];
  const failed: SeedVerdict[] = [];
  // What its devices log would come between the results of all tests: the test tool doesn't see a worker's output.
  const isOneOfMany = seeds.length > 1;
  const workers = Array.from({ length: Math.min(availableParallelism(), seeds.length) }, async () => {
    const worker = new Worker(code, {
      eval: true,
      workerData: { application },
      stdout: isOneOfMany,
      stderr: isOneOfMany,
    });
    for (const said of [worker.stdout, worker.stderr]) said.resume();
    try {
      for (let seed = waiting.shift(); seed !== undefined && failed.length < ENOUGH_FAILURES; seed = waiting.shift()) {
        const verdict = await runOne(worker, seed);
        if (verdict.faults.length > 0) failed.push({ seed, ...verdict });
      }
    } finally {
      await worker.terminate();
    }
  });
  await Promise.all(workers);
  return failed;
}

async function runOne(worker: Worker, seed: number): Promise<Verdict> {
  worker.postMessage(seed);
  const [verdict] = await once(worker, 'message');
  return verdict;
}
