/**
 * `npm run bench`: runs each benchmark in a process of its own, so that none warms up or slows down the next, and says at
 * the end which limits hold. It fails when one is missed by much.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Judged, VERDICTS_FILE } from './report';

const BENCHES = [
  'server-change',
  'merchant-reports',
  'pivot',
  'snapshot-import',
  'pull-apply',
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
  'stock-pickers',
  'stock-count',
  'stock-views',
  'first-load',
  'register',
];

/** One that hangs must not keep the others from being measured. */
const MOST_MS = 180_000;

const folder = mkdtempSync(join(tmpdir(), 'bench-verdicts-'));
const judged: Judged[] = [];
const broken: string[] = [];
const startedAt = performance.now();
for (const name of BENCHES) {
  const file = join(folder, name);
  writeFileSync(file, '');
  console.log(`\n${name}`);
  const env = { ...process.env, [VERDICTS_FILE]: file };
  const { status } = spawnSync('npx', ['tsx', `bench/${name}.ts`], { stdio: 'inherit', env, timeout: MOST_MS });
  const found = readFileSync(file, 'utf8').split('\n').filter(Boolean);
  const own = found.map((line): Judged => JSON.parse(line)).map((one) => ({ ...one, what: `${name}: ${one.what}` }));
  judged.push(...own);
  if (status !== 0 && !own.some(({ verdict }) => verdict === 'missed by much')) broken.push(name);
}
rmSync(folder, { recursive: true, force: true });

const missed = judged.filter(({ verdict }) => verdict !== 'holds');
const minutes = ((performance.now() - startedAt) / 60_000).toFixed(1);
console.log(`\n${judged.length - missed.length} of ${judged.length} limits hold. It took ${minutes} minutes.`);
for (const { what, verdict } of missed) console.log(`  ${verdict}: ${what}`);
for (const name of broken) console.log(`  broke off: ${name}`);
if (broken.length > 0 || missed.some(({ verdict }) => verdict === 'missed by much')) process.exit(1);
