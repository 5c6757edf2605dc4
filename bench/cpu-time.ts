import type { Page } from 'playwright-core';

/** What a page's main thread has worked so far, in milliseconds: other work on the machine adds nothing to it. */
export async function followCpu(page: Page): Promise<() => Promise<number>> {
  const engine = await page.context().newCDPSession(page);
  await engine.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await engine.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000;
  };
}
