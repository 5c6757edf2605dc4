/**
 * `npm test`: every check of the project, and a closing line with the tests that passed and failed.
 * What only computes runs together, then the unit tests, then those in the browser. Two files of unit tests
 * keep one processor each busy for longer than all the others take together: they begin at once and run beside the rest.
 * At the end, with the machine to themselves, a few tests that failed get a second try.
 */
import { spawn } from 'node:child_process';
import { accessSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import type { Failure, TestReport } from './check/report';
import { hasChromium } from './chromium';
import { tool } from './tool';

interface Step {
  name: string;
  command: Parameters<typeof tool>;
  env?: Record<string, string>;
  /** How far it is, by what it has written. Told every minute. */
  progress?: (output: string) => string;
}

interface Tests extends Step {
  /** What has the same command run only these, one after the other. */
  again: (failed: Failure[]) => string[];
}

/** More than these have a reason that a second try won't change. */
const MOST_TRIED_AGAIN = 20;

const NO_BROWSER: TestReport = { passed: [], failed: [], faults: ['No browser'] };

const folder = mkdtempSync(join(tmpdir(), 'vesk-check-'));

const TYPES: Step = { name: 'types', command: ['typescript', '--noEmit'] };
const LINT: Step = { name: 'lint', command: ['@biomejs/biome', 'check', '.'] };
const FLOORS: Step = { name: 'floors', command: ['tsx', 'scripts/floors.ts'] };

const LONG_FILES = ['test/cash-counts.test.ts', 'test/order-pairs.test.ts'];
// One that has moved would run among the others, and keep them waiting.
for (const file of LONG_FILES) accessSync(file);
const unitTests = (name: string): Tests => ({
  name,
  command: ['vitest', 'run', '--reporter=dot', '--reporter=./scripts/check/unit-reporter.ts'],
  // Simulated days, and pairs of acts on one order: the quick run has fewer.
  env: { SEEDS: '300', PAIRS: 'all' },
  progress: (output) => `${count(output, /·/g)}`,
  again: (failed) => ['--maxWorkers=1', ...new Set(failed.map(({ file }) => file))],
});
const LONG = unitTests('long unit tests');
const UNIT = unitTests('unit tests');

const WEB: Step = { name: 'web bundle', command: ['tsx', 'scripts/build-web.ts'] };
const ANDROID: Step = {
  name: 'Android bundle',
  command: ['tsx', 'scripts/build-android.ts', join(folder, 'android')],
};
const PHONE: Step = {
  name: 'a day on a stand-in for a phone',
  command: ['tsx', 'scripts/phone.ts', 'day', '--bundle', join(folder, 'android')],
};
const BROWSER: Tests = {
  name: 'browser tests',
  command: ['@playwright/test', 'test', '--reporter=list,./scripts/check/browser-reporter.ts'],
  progress: (output) => `${count(output, /[✓✘]/g)} of ${/Running (\d+)/.exec(output)?.[1] ?? '…'}`,
  again: () => ['--workers=1', '--last-failed'],
};

const count = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;

const lastLines = (output: string): string => {
  const lines = output.split('\n').filter((line) => line.trim());
  return lines
    .slice(-20)
    .map((line) => line.slice(0, 200))
    .join('\n');
};

/** Gives what it wrote, and its exit code or the signal that ended it. */
function start({ name, command, env, progress }: Step): Promise<{ end: number | string | null; output: string }> {
  const started = Date.now();
  return new Promise((resolve) => {
    const chunks: Buffer[] = [];
    const output = () => stripVTControlCharacters(Buffer.concat(chunks).toString());
    const child = spawn(...tool(...command), { env: { ...process.env, ...env } });
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk: Buffer) => chunks.push(chunk));
    const telling = setInterval(() => {
      const done = progress?.(output());
      if (done) console.log(`       ${name}: ${done} after ${Math.round((Date.now() - started) / 60_000)} min`);
    }, 60_000);
    child.on('close', (code, signal) => {
      clearInterval(telling);
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name} (${seconds} s)`);
      resolve({ end: code ?? signal, output: output() });
    });
  });
}

async function run(step: Step): Promise<boolean> {
  const { end, output } = await start(step);
  if (end !== 0) console.log(output);
  return end === 0;
}

/** Behind one that failed the others fail, too. */
async function runInTurn(...steps: Step[]): Promise<boolean[]> {
  const results: boolean[] = [];
  for (const step of steps) results.push(results.every(Boolean) && (await run(step)));
  return results;
}

async function runTests(tests: Tests, ...options: string[]): Promise<TestReport> {
  const file = join(folder, `${tests.name}.json`);
  const command: Step['command'] = [...tests.command, ...options];
  const { end, output } = await start({ ...tests, command, env: { ...tests.env, TEST_REPORT: file } });
  const report: TestReport = existsSync(file)
    ? JSON.parse(readFileSync(file, 'utf8'))
    : { passed: [], failed: [], faults: [] };
  // Both tools end with 1 when tests failed, and differently when somebody or something ended them.
  const isExplained = end === 0 || (end === 1 && report.failed.length + report.faults.length > 0);
  if (!isExplained) report.faults.push(`They ended with ${end}, after these lines:\n${lastLines(output)}`);
  const reasons = [...report.failed.map(({ name, why }) => `${name}\n${why}`), ...report.faults];
  for (const reason of reasons) console.log(`\n  ${reason.replaceAll('\n', '\n    ')}`);
  if (reasons.length > 0) console.log();
  return report;
}

/** What passes now only suffered from a busy machine. It fails nothing, and must not go unnoticed either. */
async function tryAgain(tests: Tests, first: TestReport): Promise<TestReport> {
  const second = await runTests({ ...tests, name: `${tests.name}, second try` }, ...tests.again(first.failed));
  if (second.faults.length > 0) return { ...first, faults: second.faults };
  const failedTwice = new Set(second.failed.map(({ id }) => id));
  for (const { id, name } of first.failed)
    if (!failedTwice.has(id)) console.log(`Passed only at a second try: ${name}`);
  const passed = [...new Set([...first.passed, ...second.passed])].filter((id) => !failedTwice.has(id));
  return { ...second, passed };
}

const long = runTests(LONG, ...LONG_FILES);
const bundles = runInTurn(WEB, ANDROID, PHONE);
const results = (await Promise.all([run(TYPES), run(LINT), run(FLOORS), bundles])).flat();
const unit = await runTests(UNIT, ...LONG_FILES.map((file) => `--exclude=${file}`));
const browser = hasChromium() ? await runTests(BROWSER) : NO_BROWSER;

const firstTries: [Tests, TestReport][] = [
  [LONG, await long],
  [UNIT, unit],
  [BROWSER, browser],
];
const areFew = firstTries.flatMap(([, { failed }]) => failed).length <= MOST_TRIED_AGAIN;
const reports: TestReport[] = [];
for (const [tests, first] of firstTries) {
  const mayPass = areFew && first.failed.length > 0 && first.faults.length === 0;
  reports.push(mayPass ? await tryAgain(tests, first) : first);
}
rmSync(folder, { recursive: true, force: true });

results.push(...reports.map(({ failed, faults }) => failed.length + faults.length === 0));
const checksFailed = results.filter((ok) => !ok).length;
console.log(checksFailed === 0 ? 'All checks passed.' : `${checksFailed} of ${results.length} checks failed.`);
const [passed, failed] = [reports.flatMap((one) => one.passed), reports.flatMap((one) => one.failed)];
console.log(`${passed.length} passed, ${failed.length} failed`);
process.exit(checksFailed === 0 ? 0 : 1);
