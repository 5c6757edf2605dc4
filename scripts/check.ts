/**
 * `npm test`: every check of the project, and a closing line with the tests that passed and failed.
 * What only computes runs together, then the unit tests, then those in the browser. Two files of unit tests
 * keep one processor each busy for longer than all the others take together: they begin at once and run beside the rest.
 */
import { spawn } from 'node:child_process';
import { accessSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { hasChromium } from './chromium';

interface Step {
  name: string;
  command: string[];
  env?: Record<string, string>;
  /** How far it is, by what it has written. Told every minute. */
  progress?: (output: string) => string;
}

const reports = mkdtempSync(join(tmpdir(), 'vesk-check-'));
const longReport = join(reports, 'long.json');
const unitReport = join(reports, 'unit.json');
const browserReport = join(reports, 'browser.json');

const TYPES: Step = { name: 'types', command: ['tsc', '--noEmit'] };
const LINT: Step = { name: 'lint', command: ['biome', 'check', '.'] };
const FLOORS: Step = { name: 'floors', command: ['tsx', 'scripts/floors.ts'] };

const LONG_FILES = ['test/cash-counts.test.ts', 'test/order-pairs.test.ts'];
// One that has moved would run among the others, and keep them waiting.
for (const file of LONG_FILES) accessSync(file);
const unitTests = (name: string, report: string, ...which: string[]): Step => ({
  name,
  command: ['vitest', 'run', ...which, '--reporter=dot', '--reporter=json', `--outputFile.json=${report}`],
  // Simulated days, and pairs of acts on one order: the quick run has fewer.
  env: { SEEDS: '300', PAIRS: 'all' },
  progress: (output) => `${count(output, /·/g)}`,
});
const LONG = unitTests('long unit tests', longReport, ...LONG_FILES);
const UNIT = unitTests('unit tests', unitReport, ...LONG_FILES.map((file) => `--exclude=${file}`));

const WEB: Step = { name: 'web bundle', command: ['tsx', 'scripts/build-web.ts'] };
const ANDROID: Step = {
  name: 'Android bundle',
  command: ['tsx', 'scripts/build-android.ts', join(reports, 'android')],
};
const PHONE: Step = {
  name: 'a day on a stand-in for a phone',
  command: ['tsx', 'scripts/phone.ts', 'day', '--bundle', join(reports, 'android')],
};
const BROWSER: Step = {
  name: 'browser tests',
  command: ['playwright', 'test', '--reporter=list,json'],
  env: { PLAYWRIGHT_JSON_OUTPUT_NAME: browserReport },
  progress: (output) => `${count(output, /[✓✘]/g)} of ${/Running (\d+)/.exec(output)?.[1] ?? '…'}`,
};

const count = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;

function run(step: Step): Promise<boolean> {
  const started = Date.now();
  return new Promise((resolve) => {
    const output: Buffer[] = [];
    const child = spawn('npx', step.command, { env: { ...process.env, ...step.env } });
    child.stdout.on('data', (chunk: Buffer) => output.push(chunk));
    child.stderr.on('data', (chunk: Buffer) => output.push(chunk));
    const telling = setInterval(() => {
      const done = step.progress?.(Buffer.concat(output).toString());
      if (done) console.log(`       ${step.name}: ${done} after ${Math.round((Date.now() - started) / 60_000)} min`);
    }, 60_000);
    child.on('close', (code) => {
      clearInterval(telling);
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${step.name} (${seconds} s)`);
      if (code !== 0) console.log(Buffer.concat(output).toString());
      resolve(code === 0);
    });
  });
}

/** Behind one that failed the others fail, too. */
async function runInTurn(...steps: Step[]): Promise<boolean[]> {
  const results: boolean[] = [];
  for (const step of steps) results.push(results.every(Boolean) && (await run(step)));
  return results;
}

function readReport(file: string): unknown {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
}

function countTests(): { passed: number; failed: number } {
  const units = [longReport, unitReport].map(readReport) as { numPassedTests?: number; numFailedTests?: number }[];
  const { stats } = readReport(browserReport) as { stats?: { expected: number; unexpected: number; flaky: number } };
  const sum = (counts: (number | undefined)[]) => counts.reduce<number>((total, one = 0) => total + one, 0);
  return {
    passed: sum([...units.map((unit) => unit.numPassedTests), stats?.expected, stats?.flaky]),
    failed: sum([...units.map((unit) => unit.numFailedTests), stats?.unexpected]),
  };
}

interface BrowserSuite {
  suites?: BrowserSuite[];
  specs?: { title: string; file: string; tests: { status: string }[] }[];
}

/** A test that passed only at a second try fails no run, and must not go unnoticed either. */
function passedAtSecondTry({ suites = [], specs = [] }: BrowserSuite): string[] {
  const own = specs.filter(({ tests }) => tests.some(({ status }) => status === 'flaky'));
  return [...own.map(({ file, title }) => `${file}: ${title}`), ...suites.flatMap(passedAtSecondTry)];
}

const long = run(LONG);
const bundles = runInTurn(WEB, ANDROID, PHONE);
const results = (await Promise.all([run(TYPES), run(LINT), run(FLOORS), bundles])).flat();
results.push(await run(UNIT));
if (hasChromium()) {
  results.push(await run(BROWSER));
} else {
  console.log('FAILED browser tests');
  results.push(false);
}
results.push(await long);

for (const name of passedAtSecondTry(readReport(browserReport) as BrowserSuite))
  console.log(`Passed only at a second try: ${name}`);
const { passed, failed } = countTests();
rmSync(reports, { recursive: true, force: true });
const checksFailed = results.filter((ok) => !ok).length;
console.log(checksFailed === 0 ? 'All checks passed.' : `${checksFailed} of ${results.length} checks failed.`);
console.log(`${passed} passed, ${failed} failed`);
process.exit(checksFailed === 0 ? 0 : 1);
