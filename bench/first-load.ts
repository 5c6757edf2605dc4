/**
 * What a browser fetches before the first screen can be used, and how long a cheap phone on a weak network takes for it:
 * a fourth of this machine's speed, and what browsers call "Fast 3G".
 */
import { chromium, type Page } from 'playwright-core';
import { buildWeb, WEB_FOLDER } from '../scripts/build-web';
import { findChromium } from '../scripts/chromium';
import { startTestServer } from '../server/testing';

const MOST_KB = 500;
const SLOWER_CPU = 4;
const FAST_3G = { offline: false, latency: 562.5, downloadThroughput: 180_000, uploadThroughput: 84_375 };

buildWeb();
const server = await startTestServer({ webFolder: WEB_FOLDER });
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });

const scripts: { name: string; bytes: Promise<number> }[] = [];
await openFirstScreen(async (page) => {
  page.on('requestfinished', (request) => {
    const name = new URL(request.url()).pathname.split('/').pop() ?? '';
    const bytes = request.sizes().then(({ responseBodySize }) => responseBodySize);
    if (name.endsWith('.js')) scripts.push({ name, bytes });
  });
});
let kilobytes = 0;
for (const { name, bytes } of scripts) {
  const size = (await bytes) / 1024;
  kilobytes += size;
  console.log(`${size.toFixed(0).padStart(7)} KB  ${name}`);
}
console.log(`code of the first screen: ${kilobytes.toFixed(0)} KB as it is sent (at most ${MOST_KB})`);

const seconds = await openFirstScreen(async (page) => {
  const session = await page.context().newCDPSession(page);
  await session.send('Network.emulateNetworkConditions', FAST_3G);
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWER_CPU });
});
console.log(`first visit on a slow phone: ${seconds.toFixed(1)} s to the first screen`);

await browser.close();
await server.stop();
if (scripts.length === 0 || kilobytes > MOST_KB) process.exitCode = 1;

/** Resolves with the seconds until somebody new could tap on the screen. */
async function openFirstScreen(prepare: (page: Page) => Promise<void>): Promise<number> {
  const page = await browser.newPage({ viewport: { width: 360, height: 740 }, serviceWorkers: 'block' });
  await prepare(page);
  const start = performance.now();
  await page.goto(server.url, { waitUntil: 'commit' });
  await page.getByRole('button', { name: 'Sign in', exact: true }).click({ trial: true, timeout: 120_000 });
  const seconds = (performance.now() - start) / 1000;
  await page.close();
  return seconds;
}
