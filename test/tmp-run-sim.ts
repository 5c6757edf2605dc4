/*
 * Runs a range of seeds, 1 to 5 by default, on one worker and prints the faults of each; a third
 * argument lets the worker's output through and shows that many of the last history lines.
 */
import { Worker } from 'node:worker_threads';
import { buildSimulation } from './tmp-sim/build';
const { worker, application } = await buildSimulation();
const from = Number(process.argv[2] ?? 1), to = Number(process.argv[3] ?? 5);
const verbose = process.argv[4];
const w = new Worker(worker, { eval: true, workerData: { application }, stdout: !verbose, stderr: !verbose });
w.on('error', (e) => { console.error('worker error', e); process.exit(1); });
for (let seed = from; seed <= to; seed++) {
  const started = Date.now();
  // The next seed is posted only after this answer, so two runs never use the worker's disks at
  // once.
  const run: any = await new Promise((r) => { w.once('message', r); w.postMessage(seed); });
  console.log('seed', seed, 'faults', run.faults.length, Date.now() - started, 'ms');
  for (const f of run.faults.slice(0, 60)) console.log('   ', f.slice(0, 2500));
  if (verbose) console.log(run.history.slice(-Number(verbose)).join('\n'));
}
process.exit(0);
