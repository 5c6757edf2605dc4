/**
 * What a browser fetches before the first screen can be used, and how long a cheap phone on a weak network takes for it:
 * a fourth of this machine's speed, and what browsers call "Fast 3G".
 */
import { chromium, type Page } from 'playwright-core';
import { buildWeb, WEB_FOLDER } from '../scripts/build-web';
import { findChromium } from '../scripts/chromium';
import { startTestServer } from '../server/testing';
import { judge, print } from './report';

const MOST_KB = 500;
const SLOWER_CPU = 4;
/**
 * Latency is in milliseconds and throughput in bytes a second: 180,000 is 1.44 Mbit/s down, and
 * 84,375 is 675 kbit/s up.
 */
const FAST_3G = { offline: false, latency: 562.5, downloadThroughput: 180_000, uploadThroughput: 84_375 };

await buildWeb();
const server = await startTestServer({ webFolder: WEB_FOLDER });
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });

/**
 * The first visit runs at full speed and serves only for the sizes, which do not depend on the
 * speed of the machine.
 */
const { scripts } = await openFirstScreen();
for (const { name, kilobytes } of scripts) print(`${kilobytes.toFixed(0).padStart(7)} KB  ${name}`);
const sum = scripts.reduce((total, { kilobytes }) => total + kilobytes, 0);
// If no script was found, the sum would be 0 and look like an excellent result; NaN takes its
// place.
judge('code of the first screen, KB as it is sent', sum || Number.NaN, MOST_KB);

/**
 * The limits are set before the page goes anywhere, so they cover the visit from its first
 * request.
 */
const { seconds } = await openFirstScreen(async (page) => {
  const session = await page.context().newCDPSession(page);
  await session.send('Network.emulateNetworkConditions', FAST_3G);
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWER_CPU });
});
print(`first visit on a slow phone: ${seconds.toFixed(1)} s to the first screen`);

await browser.close();
await server.stop();

async function openFirstScreen(prepare?: (page: Page) => Promise<void>) {
  // A page opened this way has a browser context of its own, so the second visit finds nothing in
  // the cache from the first.
  const page = await browser.newPage({ viewport: { width: 360, height: 740 }, serviceWorkers: 'block' });
  await prepare?.(page);
  await page.goto(server.url, { waitUntil: 'commit' });
  // A trial click waits until the button could be pressed, but does not press it.
  await page.getByRole('button', { name: 'Sign in', exact: true }).click({ trial: true, timeout: 120_000 });
  await page.waitForFunction(() => performance.getEntriesByName('first-screen').length > 0);
  const result = await page.evaluate(() => {
    // The mark's start time counts from the start of the navigation: 8400 gives 8.4 seconds.
    const shownAt = performance.getEntriesByName('first-screen')[0]?.startTime ?? 0;
    const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    // Scripts requested only after the first screen was shown are left out. The encoded size is
    // that of the body as it was sent, before it is unpacked.
    const scripts = files
      .filter(({ name, startTime }) => name.endsWith('.js') && startTime < shownAt)
      .map(({ name, encodedBodySize }) => ({ name: name.split('/').pop(), kilobytes: encodedBodySize / 1024 }));
    return { scripts, seconds: shownAt / 1000 };
  });
  await page.close();
  return result;
}
