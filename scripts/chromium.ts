import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

/** Where Windows and macOS install Chrome: neither puts it on PATH. */
const USUAL_PLACES = [
  ...['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].map((name) =>
    join(process.env[name] ?? '', 'Google/Chrome/Application/chrome.exe'),
  ),
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
];

/** The browser for the browser tests: `CHROMIUM_PATH`, else the first known name on PATH, else Chrome. */
export function findChromium(): string | null {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH;
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    for (const name of NAMES) {
      const path = join(folder, name);
      if (existsSync(path)) return path;
    }
  }
  return USUAL_PLACES.find((path) => existsSync(path)) ?? null;
}

/** Whatever needs the browser asks here first: it is found, or installed, or the person is told what to do. */
export function hasChromium(): boolean {
  const isThere = (findChromium() ?? installChromium()) !== null;
  if (!isThere) console.error('No Chromium and no Chrome found: install one or set CHROMIUM_PATH.');
  return isThere;
}

/** Debian and its relatives have Chromium as a package; anywhere else the person installs one. */
function installChromium(): string | null {
  if (process.getuid?.() !== 0 || spawnSync('apt-get', ['--version']).error) return null;
  console.log('No Chromium on PATH: installing the "chromium" package …');
  const quiet = { stdio: 'ignore' as const, env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
  spawnSync('apt-get', ['update', '-qq'], quiet);
  spawnSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'], quiet);
  return findChromium();
}
