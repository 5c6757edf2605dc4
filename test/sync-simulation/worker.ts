import { Script } from 'node:vm';
import { parentPort, workerData } from 'node:worker_threads';
import { createDisks } from './disks';
import { simulate } from './simulation';

const application = new Script(workerData.application, { filename: 'application.js' });
const ready = createDisks(4);

parentPort?.on('message', async (seed: number) => {
  const { disks, clear } = await ready;
  const t = performance.now();
  clear();
  const text = await simulate(seed, application, disks).catch((e) => String(e.stack));
  parentPort?.postMessage({ seed, text, ms: performance.now() - t });
});
