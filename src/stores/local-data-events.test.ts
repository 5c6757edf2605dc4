/*
 * Loads the events module several times in one process to play several browser tabs, each with its
 * own listeners. An event emitted in one must arrive in the others through the tab channel. The
 * globals are stubbed before the import, since the module creates that channel as it loads.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { LocalDataEvent } from './local-data-events';

const event: LocalDataEvent = { source: 'local-write', reason: 'sale', tables: ['sales'], productIds: ['p1'] };

/** The module as one more tab of the browser loads it. */
async function openTab() {
  // Without the reset the import would return the cached module, and both tabs would share one set
  // of listeners.
  vi.resetModules();
  const { localDataEvents } = await import('./local-data-events');
  const heard: LocalDataEvent[] = [];
  const stop = localDataEvents.subscribe((event) => heard.push(event));
  return { ...localDataEvents, heard, stop };
}

beforeEach(() => {
  vi.stubGlobal('document', {});
  vi.stubGlobal('navigator', { locks: {} });
});
afterEach(() => vi.unstubAllGlobals());

it('reaches the subscribers of every tab once', async () => {
  const [first, second] = [await openTab(), await openTab()];
  first.emit(event);
  expect(first.heard).toEqual([event]);
  await vi.waitFor(() => expect(second.heard).toEqual([{ ...event, isFromOtherTab: true }]));
  second.emit({ ...event, reason: 'after' });
  await vi.waitFor(() => expect(first.heard).toHaveLength(2));
  // One event from the first tab and its own one; an echo of its own would make three.
  expect(second.heard).toHaveLength(2);
});

it('goes on when a subscriber fails, and leaves out those that went', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const tab = await openTab();
  const heard = vi.fn();
  tab.subscribe(() => {
    throw new Error('screen gone');
  });
  // Subscribed after the failing listener, so it hears the event only if delivery goes on past the
  // error.
  tab.subscribe(heard);
  tab.stop();
  tab.emit(event);
  expect(heard).toHaveBeenCalledWith(event);
  expect(tab.heard).toEqual([]);
  error.mockRestore();
});
