/** What a new till takes to download the large outlet, in Chromium. Its text as a whole would hold up taps, and fill a phone. */
import { enterOutlet } from '../e2e/sign-in';
import { TINY } from '../server/testing';
import { openLargeTill } from './large-till';
import { judge } from './report';

const MOST = { seconds: 30, standstillMs: 300, megabytes: 200 };

const { server, browser, page, close } = await openLargeTill();
const engine = await browser.newCDPSession(page);
let megabytes = 0;
/**
 * Keeps the highest reading, as the heap may have shrunk again by the end.
 */
const note = ({ usedSize }: { usedSize: number }) => {
  megabytes = Math.max(megabytes, usedSize / 1e6);
};
/**
 * Ten readings a second; a peak between two of them goes unseen. A failed request is ignored, or
 * its rejection would end the run.
 */
const watch = setInterval(() => engine.send('Runtime.getHeapUsage').then(note, () => {}), 100);

try {
  await page.goto(server.url);
  const start = performance.now();
  await enterOutlet(page, TINY.cashier, undefined, 300_000);
  judge('sign-in and first download, s', (performance.now() - start) / 1000, MOST.seconds);
  judge('longest standstill, ms', await longestStandstill(), MOST.standstillMs);
  judge('most memory, MB', megabytes, MOST.megabytes);
} finally {
  // Stops asking before the browser closes.
  clearInterval(watch);
  await close();
}

function longestStandstill(): Promise<number> {
  const read = () =>
    new Promise<number>((resolve) => {
      // `buffered` also hands over long tasks from before this observer existed, here those of the
      // download. The first batch settles the promise.
      const tasks = new PerformanceObserver((list) => resolve(Math.max(...list.getEntries().map((e) => e.duration))));
      tasks.observe({ type: 'longtask', buffered: true });
    });
  return page.evaluate(read);
}
