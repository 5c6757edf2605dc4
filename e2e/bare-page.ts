import { join } from 'node:path';
import { type BrowserContext, chromium, type Route } from '@playwright/test';
import { build } from 'esbuild';
import { findChromium } from '../scripts/chromium';

/** A page with one script and the database's worker, without the application around them. All of it lies in one folder. */

export const BARE_PAGE = 'http://localhost/';

export async function buildBarePage(entry: string, folder: string): Promise<void> {
  const common = { bundle: true, absWorkingDir: join(import.meta.dirname, '..'), publicPath: '/' } as const;
  await build({
    ...common,
    entryPoints: [entry],
    outfile: join(folder, 'page.js'),
    alias: { 'react-native': 'react-native-web' },
    define: { __DEV__: 'false', 'process.env': '{}' },
  });
  await build({
    ...common,
    entryPoints: ['src/db/driver/worker/sqlite.worker.ts'],
    outfile: join(folder, 'sqlite.worker.js'),
    loader: { '.wasm': 'file' },
    assetNames: 'sqlite',
    define: { 'import.meta.url': 'location.href' },
  });
}

/** With a profile on disk: a private window would keep the database in memory. */
export async function startBareBrowser(folder: string): Promise<BrowserContext> {
  const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findChromium() ?? undefined,
  });
  await context.route(`${BARE_PAGE}**`, (route) => serve(route, folder));
  return context;
}

async function serve(route: Route, folder: string): Promise<void> {
  const name = new URL(route.request().url()).pathname.slice(1);
  if (name === '') await route.fulfill({ contentType: 'text/html', body: '<script src="/page.js"></script>' });
  else if (name === 'favicon.ico') await route.abort();
  else await route.fulfill({ path: join(folder, name === 'sqlite.worker' ? 'sqlite.worker.js' : name) });
}
