/*
 * Loads the module twice to stand for two windows, each with its own till, and checks that one
 * learns of the other's sale.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { IDLE_TILL } from '../../test/till';

/** The module as one more window of the browser loads it. */
async function openWindow(isMidSale: () => boolean) {
  vi.resetModules();
  const { isAnybodyMidSale, provideTill } = await import('./till');
  provideTill({ ...IDLE_TILL, isMidSale });
  return isAnybodyMidSale;
}

beforeEach(() => {
  vi.stubGlobal('document', {});
  vi.stubGlobal('navigator', { locks: {} });
});
afterEach(() => vi.unstubAllGlobals());

it('knows of a sale in any window of the browser', async () => {
  let isSelling = true;
  await openWindow(() => isSelling);
  const isAnybodyMidSale = await openWindow(() => false);
  // This window's own till answers no, so the yes must come from the first, whose callback reads
  // the flag anew each time.
  expect(await isAnybodyMidSale()).toBe(true);
  isSelling = false;
  expect(await isAnybodyMidSale()).toBe(false);
});
