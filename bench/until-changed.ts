import type { Page } from 'playwright-core';

/** From the last touch or key of the act to the frame in which what the selector finds has changed. */
export async function untilChanged(page: Page, selector: string, act: () => Promise<unknown>): Promise<number> {
  const watch = await page.evaluateHandle((watched) => {
    const look = () => [...document.querySelectorAll(watched)].map((one) => one.ariaLabel ?? one.textContent).join();
    const before = look();
    let actedAt = 0;
    const note = (event: Event) => {
      actedAt = event.timeStamp;
    };
    const acts = ['pointerup', 'keydown', 'popstate'];
    for (const type of acts) addEventListener(type, note, true);
    const ms = new Promise<number>((resolve) => {
      // Looking at every frame would hold up the very work that is timed.
      const changes = new MutationObserver(() => {
        if (look() === before) return;
        changes.disconnect();
        for (const type of acts) removeEventListener(type, note, true);
        requestAnimationFrame(() => resolve(performance.now() - actedAt));
      });
      changes.observe(document, {
        subtree: true,
        childList: true,
        characterData: true,
        attributeFilter: ['aria-label'],
      });
    });
    return { ms };
  }, selector);
  await act();
  const ms = await watch.evaluate((watched) => watched.ms);
  await watch.dispose();
  return ms;
}

/** From the last touch or key of the act to the end of the frame that follows. */
export async function untilDrawn(page: Page, act: () => Promise<unknown>): Promise<number> {
  const watch = await page.evaluateHandle(() => {
    const ms = new Promise<number>((resolve) => {
      const wait = (event: Event) =>
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - event.timeStamp)));
      for (const type of ['pointerup', 'keydown']) addEventListener(type, wait, { capture: true, once: true });
    });
    return { ms };
  });
  await act();
  const ms = await watch.evaluate((watched) => watched.ms);
  await watch.dispose();
  return ms;
}
