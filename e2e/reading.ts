import type { Locator, Page } from '@playwright/test';

/** The application takes no press that comes sooner after a change of the screen: nobody can have read it. */
const READING_MS = 370;

/** Whether it has stayed as it is for so long, counted from when it can be seen, however busy the machine is. */
const read = (control: Element, ms: number): Promise<boolean> =>
  new Promise((resolve) => {
    const words = () => control.isConnected && `${control.ariaLabel} ${control.textContent}`;
    const before = words();
    requestAnimationFrame(() => setTimeout(() => setTimeout(() => resolve(words() === before), ms)));
  });

async function look(control: Locator, timeout?: number): Promise<void> {
  await control.waitFor({ timeout });
  for (let looks = 0; looks < 5; looks += 1) {
    // A page that is on its way out has nothing to read.
    if (await control.evaluate(read, READING_MS).catch(() => true)) return;
  }
}

/** From now on every page's controls are read before they are pressed, as people do it. Any page will do to begin with. */
export function readBeforePressing(page: Page): void {
  const locator: Locator = Object.getPrototypeOf(page.locator('html'));
  const { click, dblclick, hover, press } = locator;
  locator.click = async function (this: Locator, options) {
    await look(this, options?.timeout);
    return click.call(this, options);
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
