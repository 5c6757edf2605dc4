/*
 * Answers each posted seed with the result of its simulation, on a thread that compiles the
 * application once and keeps its disks for all seeds.
 */
import { Script } from 'node:vm';
import { parentPort, workerData } from 'node:worker_threads';
import { createDisks } from './disks';
import { simulate } from './simulation';

const application = new Script(workerData.application, { filename: 'application.js' });
const preparing = createDisks(3);

/** One seed after the other: they share the disks. */
parentPort?.on('message', async (seed: number) => {
  const disks = await preparing;
  disks.clear();
  parentPort?.postMessage(await simulate(seed, application, disks));
});
