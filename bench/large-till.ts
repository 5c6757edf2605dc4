import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { readBeforePressing } from '../e2e/reading';
import { buildWeb, WEB_FOLDER } from '../scripts/build-web';
import { findChromium } from '../scripts/chromium';
import { startTestServer } from '../server/testing';

/** A server with the large outlet, and a Chromium page to meet it in. */
export async function openLargeTill() {
  await buildWeb();
  const server = await startTestServer({ merchant: 'large', webFolder: WEB_FOLDER });
  // A private window keeps its files in memory, and is far slower with them than any till.
  const profile = mkdtempSync(join(tmpdir(), 'bench-'));
  const browser = await chromium.launchPersistentContext(profile, {
    executablePath: findChromium() ?? undefined,
    viewport: { width: 1440, height: 900 },
    serviceWorkers: 'block',
  });
  const page = await browser.newPage();
  page.setDefaultTimeout(300_000);
  readBeforePressing(page);
  // Leaving during a sync, or with sales that are not sent yet, brings a question.
  page.on('dialog', (question) => question.accept());
  // The compiler of these files names their functions with a helper, which the page has to have too.
  await browser.addInitScript('globalThis.__name = (named) => named');

  async function close(): Promise<void> {
    await browser.close();
    await server.stop();
    rmSync(profile, { recursive: true, force: true });
  }
  return { server, browser, page, close };
}
