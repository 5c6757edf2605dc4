/**
 * `npm run bench`: runs each benchmark in a process of its own, those of the browser beside the others, and says at the end
 * which limits hold. It fails when one is missed by much. On a quiet machine it takes less than ten minutes.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildWeb } from '../scripts/build-web';
import { hasChromium } from '../scripts/chromium';
import { type Judged, VERDICTS_FILE } from './report';

/**
 * Each name serves three times: as the script bench/<name>.ts, as the name of its verdict file and
 * as the prefix of its limits in the summary.
 */
const IN_NODE = [
  'snapshot-import',
  'pull-apply',
  'server-change',
  'merchant-reports',
  'outlet-checks',
  'pivot',
  'outbox',
  'drift',
  'rescue',
  'sale',
  'history',
  'orders',
  'payouts',
  'home',
  'field-home',
  'badges',
  'sales-reports',
  'customers',
  'products',
  'organisation',
  'outlet-listings',
  'stock-workspace',
  'stock-count',
];
const IN_BROWSER = [
  'first-load',
  'first-download',
  'register',
  'stock-pickers',
  'stock-views',
  'organisation-screens',
  'bulk-upload',
];

/** One that hangs must not keep the others from being measured. */
const MOST_MS = 420_000;

/**
 * Holds one verdict file for each benchmark. It is removed only after both rows of benchmarks have
 * ended, since each file is read right after its process closes.
 */
const folder = mkdtempSync(join(tmpdir(), 'bench-verdicts-'));
const judged: Judged[] = [];
const broken: string[] = [];
const startedAt = performance.now();
const hasBrowser = hasChromium();
// The build is awaited before any benchmark starts, so that it doesn't compete with them for the
// processor. Without Chromium the browser's benchmarks count as broken off, and the run then ends
// with status 1.
if (hasBrowser) await buildWeb();
else broken.push(...IN_BROWSER);
// Two rows side by side, each one process at a time, so at most two benchmarks run at once.
await Promise.all([runInTurn(IN_NODE), runInTurn(hasBrowser ? IN_BROWSER : [])]);
rmSync(folder, { recursive: true, force: true });

const missed = judged.filter(({ verdict }) => verdict !== 'holds');
const minutes = ((performance.now() - startedAt) / 60_000).toFixed(1);
console.log(`\n${judged.length - missed.length} of ${judged.length} limits hold. It took ${minutes} minutes.`);
for (const { what, verdict } of missed) console.log(`  ${verdict}: ${what}`);
for (const name of broken) console.log(`  broke off: ${name}`);
// A limit missed by little is printed above but leaves the status at 0. A benchmark that broke off
// or a limit missed by much makes it 1.
process.exit(broken.length > 0 || missed.some(({ verdict }) => verdict === 'missed by much') ? 1 : 0);

async function runInTurn(names: readonly string[]): Promise<void> {
  for (const name of names) {
    const file = join(folder, name);
    // Created empty, so that reading it below works even when the process ends before it has
    // judged anything.
    writeFileSync(file, '');
    const { output, status } = await run(name, { ...process.env, [VERDICTS_FILE]: file });
    console.log(`\n${name}\n${output.trimEnd()}`);
    // One JSON object a line. The filter drops the empty piece after a last line break, and the
    // single empty piece of an untouched file.
    const lines = readFileSync(file, 'utf8').split('\n').filter(Boolean);
    const found = lines.map((line): Judged => JSON.parse(line));
    judged.push(...found.map(({ what, verdict }) => ({ what: `${name}: ${what}`, verdict })));
    // A status other than 0 beside a limit missed by much is taken as that verdict's doing.
    // Without such a verdict the benchmark broke off, which includes one stopped by the timeout,
    // whose status is null.
    if (status !== 0 && !found.some(({ verdict }) => verdict === 'missed by much')) broken.push(name);
  }
}

function run(name: string, env: NodeJS.ProcessEnv): Promise<{ output: string; status: number | null }> {
  const bench = spawn(process.execPath, ['--import', 'tsx', `bench/${name}.ts`], { env, timeout: MOST_MS });
  let output = '';
  for (const stream of [bench.stdout, bench.stderr]) {
    // Decodes across chunks, so that a character of several bytes cut in two by the pipe still
    // arrives whole.
    stream.setEncoding('utf8');
    stream.on('data', (text: string) => {
      output += text;
    });
  }
  // 'close' comes after both streams have ended, whereas 'exit' may come while output is still on
  // its way.
  return new Promise((resolve) => bench.on('close', (status) => resolve({ output, status })));
}
