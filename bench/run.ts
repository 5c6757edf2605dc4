/** `npm run bench`: runs each benchmark in a process of its own, so that none warms up or slows down the next. */
import { spawnSync } from 'node:child_process';

const BENCHES = [
  'server-change',
  'merchant-reports',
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

let failed = 0;
for (const name of BENCHES) {
  console.log(`\n${name}`);
  const { status } = spawnSync('npx', ['tsx', `bench/${name}.ts`], { stdio: 'inherit' });
  if (status !== 0) failed += 1;
}
if (failed > 0) {
  console.log(`\n${failed} of ${BENCHES.length} benchmarks missed their limit.`);
  process.exit(1);
}
