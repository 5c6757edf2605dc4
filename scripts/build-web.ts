/** `npm run build`: the web application, as a folder for any web server. */
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join, relative } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { tool } from './tool';
import { finishRelease } from './web/release';

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const SOURCES = [
  'app.config.ts',
  'assets',
  'babel.config.cjs',
  'index.ts',
  'metro.config.cjs',
  'package-lock.json',
  'public',
  'routes',
  'scripts/build-web.ts',
  'scripts/web',
  'src',
];

export const WEB_FOLDER = join(ROOT, 'dist');
const STAMP = '.sources';

/** The export says it too, but what that says is shown only when it fails. */
const noticeTrial: () => void = createRequire(import.meta.url)('../plugins/with-trial-notice.cjs');

function* files(path: string): Generator<string> {
  if (!existsSync(path)) return;
  if (statSync(path).isDirectory()) {
    for (const name of readdirSync(path).sort()) yield* files(join(path, name));
  } else if (!/\.(test\.tsx?|md)$/.test(path)) {
    yield path;
  }
}

function sourcesHash(): string {
  const hash = createHash('sha256');
  for (const [name, value] of Object.entries(process.env).sort()) {
    if (name.startsWith('EXPO_PUBLIC_')) hash.update(`${name}=${value}\n`);
  }
  for (const source of SOURCES) {
    for (const file of files(join(ROOT, source))) hash.update(relative(ROOT, file)).update(readFileSync(file));
  }
  return hash.digest('hex');
}

function exportWeb(folder: string): Promise<boolean> {
  const build = spawn(...tool('expo', 'export', '--platform', 'web', '--output-dir', folder), {
    cwd: ROOT,
    env: { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1' },
  });
  const output: Buffer[] = [];
  for (const stream of [build.stdout, build.stderr]) stream.on('data', (chunk: Buffer) => output.push(chunk));
  const started = Date.now();
  const telling = setInterval(() => {
    console.log(`  ${Math.round((Date.now() - started) / 1000)} s; the first time takes one to two minutes`);
  }, 15_000);
  return new Promise((resolve) => {
    build.on('close', (code) => {
      clearInterval(telling);
      if (code !== 0) console.error(Buffer.concat(output).toString());
      resolve(code === 0);
    });
  });
}

/** Builds the web application into `dist/`, unless that folder already holds these very sources. */
export async function buildWeb(): Promise<void> {
  noticeTrial();
  const wanted = sourcesHash();
  const stamp = join(WEB_FOLDER, STAMP);
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  console.log('Building the web application …');
  // Pages that are open meanwhile go on with the folder as it was.
  const next = `${WEB_FOLDER}-${process.pid}`;
  if (!(await exportWeb(next))) {
    rmSync(next, { recursive: true, force: true });
    throw new Error('The web application could not be built.');
  }
  const code = ['routes', 'src']
    .flatMap((source) => [...files(join(ROOT, source))])
    .filter((path) => /\.tsx?$/.test(path));
  await finishRelease(
    next,
    code.map((path) => readFileSync(path, 'utf8')),
  );
  writeFileSync(join(next, STAMP), wanted);
  await putInPlace(next);
}

/** On Windows a virus scanner holds new files open for a while, and their folder can't be renamed meanwhile. */
async function putInPlace(next: string): Promise<void> {
  for (let triesLeft = 20; ; triesLeft--) {
    try {
      rmSync(WEB_FOLDER, { recursive: true, force: true });
      return renameSync(next, WEB_FOLDER);
    } catch (error) {
      if (triesLeft === 0) throw error;
      await setTimeout(500);
    }
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await buildWeb();
  console.log(`The web application is in ${WEB_FOLDER}`);
}
