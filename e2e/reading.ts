import type { Locator, Page } from '@playwright/test';

/**
 * Waits until the application takes a press of the control: nobody can have read what has just appeared. Counted from when
 * it can be seen, however busy the machine is. False where another has taken its place meanwhile.
 */
async function read(control: Element): Promise<boolean> {
  const READING_MS = 360;
  const page = window as Window & { seenSince?: (control: Element) => number };
  page.seenSince ??= (() => {
    const began = performance.now();
    const seen = new WeakMap<Node, number>();
    let pressedAt = 0;
    new MutationObserver((changes) => {
      const changed = changes.flatMap(({ type, target, addedNodes, removedNodes }) => {
        if (type !== 'childList') return target.parentElement?.closest('[tabindex]') ?? target;
        // What lay below, or moves up, may be anything.
        return removedNodes.length > 0 ? document : [...addedNodes];
      });
      for (const node of changed) seen.set(node, Number.POSITIVE_INFINITY);
      requestAnimationFrame(() => {
        for (const node of changed) seen.set(node, performance.now());
      });
    }).observe(document, { subtree: true, childList: true, characterData: true, attributeFilter: ['aria-label'] });
    // Another page comes a moment after its address.
    navigation.addEventListener('currententrychange', () => seen.set(document, performance.now() + 150));
    const notePress = () => {
      pressedAt = performance.now();
    };
    for (const type of ['pointerdown', 'keydown']) addEventListener(type, notePress, true);
    return (element) => {
      // What the last press does may still be on its way, as a menu that closes.
      let since = Math.max(began, pressedAt);
      for (let node: Node | null = element; node; node = node.parentNode) since = Math.max(since, seen.get(node) ?? 0);
      return since;
    };
  })();
  for (;;) {
    const missing = page.seenSince(control) + READING_MS - performance.now();
    if (!control.isConnected) return false;
    if (missing <= 0) return true;
    await new Promise((resolve) => setTimeout(resolve, Math.min(missing, 50)));
  }
}

async function look(control: Locator, timeout?: number): Promise<void> {
  let isRead = false;
  while (!isRead) {
    await control.waitFor({ timeout });
    // A page that is on its way out has nothing to read.
    isRead = await control.evaluate(read).catch(() => true);
  }
}

/** From now on every page's controls are read before they are pressed, as people do it. Any page will do to begin with. */
export function readBeforePressing(page: Page): void {
  const locator: Locator = Object.getPrototypeOf(page.locator('html'));
  const { click, dblclick, hover, press, tap } = locator;
  locator.click = async function (this: Locator, options) {
    await look(this, options?.timeout);
    return click.call(this, options);
  };
  locator.tap = async function (this: Locator, options) {
    await look(this, options?.timeout);
    return tap.call(this, options);
  };
  locator.dblclick = async function (this: Locator, options) {
    await look(this, options?.timeout);
    return dblclick.call(this, options);
  };
  locator.hover = async function (this: Locator, options) {
    await look(this, options?.timeout);
    return hover.call(this, options);
  };
  locator.press = async function (this: Locator, key, options) {
    if (['Enter', 'Space', ' '].includes(key)) await look(this, options?.timeout);
    return press.call(this, key, options);
  };
}
