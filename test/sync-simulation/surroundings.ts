import type { Browser, Page } from './browser';
import type { Fetch } from './network';
import type { Random } from './random';
import type { Timeline } from './timeline';

/** What a process meets outside of itself. `isAlive` turns false when it ends, and then nothing reaches it any more. */
export interface Outside {
  isAlive: () => boolean;
  timeline: Timeline;
  random: Random;
  /** The time that the device shows. */
  now: () => number;
  hasNetwork: () => boolean;
  fetch: Fetch;
  settings: Map<string, string>;
  log: (text: string) => void;
  /** In a browser, whose other tabs hear of this one. */
  page?: { browser: Browser; process: Page };
}

/** The globals of JavaScript that say something of the world, each as the application finds it on this device. */
export function createGlobals(outside: Outside) {
  const { random, now, fetch, log, timeline, page } = outside;
  const startedAt = timeline.now;
  const globals = {
    ...createTimers(outside),
    Date: createClock(now),
    Math: Object.create(Math, { random: { value: random.next } }),
    performance: { now: () => timeline.now - startedAt, getEntriesByType: () => [] },
    crypto: {
      getRandomValues(bytes: Uint8Array) {
        random.fill(bytes);
        return bytes;
      },
    },
    fetch,
    navigator: Object.defineProperty(
      page ? { locks: page.browser.locksOf(page.process), userAgent: 'Chrome' } : {},
      'onLine',
      {
        get: outside.hasNetwork,
      },
    ),
    localStorage: createStorage(outside),
    console: createConsole(log),
    // There is one window, and no page.
    BroadcastChannel: undefined,
    window: undefined,
    document: undefined,
    ...page?.browser.globalsOf(page.process),
  };
  const all: object = Object.create(globalThis, Object.getOwnPropertyDescriptors(globals));
  if (page) Object.assign(all, { window: all });
  return { ...globals, window: page && all, globalThis: all };
}

export const GLOBAL_NAMES = [
  'setTimeout',
  'clearTimeout',
  'setInterval',
  'clearInterval',
  'setImmediate',
  'Date',
  'Math',
  'performance',
  'crypto',
  'fetch',
  'navigator',
  'localStorage',
  'console',
  'BroadcastChannel',
  'window',
  'document',
  'globalThis',
] satisfies (keyof ReturnType<typeof createGlobals>)[];

function createTimers({ timeline, isAlive }: Outside) {
  const armed = new Map<number, () => void>();
  let last = 0;
  function plan(run: () => void, delayMs: number, repeats: boolean): number {
    last += 1;
    const id = last;
    const arm = () => {
      const callOff = timeline.after(delayMs, () => {
        if (!isAlive()) return;
        armed.delete(id);
        if (repeats) arm();
        run();
      });
      armed.set(id, callOff);
    };
    arm();
    return id;
  }
  function cancel(id: number): void {
    armed.get(id)?.();
    armed.delete(id);
  }
  return {
    setTimeout: (run: () => void, delayMs = 0) => plan(run, delayMs, false),
    setInterval: (run: () => void, delayMs = 0) => plan(run, delayMs, true),
    setImmediate: (run: () => void) => plan(run, 0, false),
    clearTimeout: cancel,
    clearInterval: cancel,
  };
}

function createClock(now: () => number): DateConstructor {
  return new Proxy(Date, {
    construct: (RealDate, given) => Reflect.construct(RealDate, given.length > 0 ? given : [now()]),
    get: (RealDate, name) => (name === 'now' ? now : Reflect.get(RealDate, name)),
  });
}

/** As in a browser, the keys are its own properties. */
function createStorage({ settings, isAlive, page }: Outside): object {
  const write = (key: string, value: string | null) => {
    const before = settings.get(key) ?? null;
    if (!isAlive() || value === before) return;
    if (value === null) settings.delete(key);
    else settings.set(key, value);
    page?.browser.tellStored(page.process, { key, oldValue: before, newValue: value });
  };
  const methods = {
    getItem: (key: string) => settings.get(key) ?? null,
    setItem: (key: string, value: string) => write(key, String(value)),
    removeItem: (key: string) => write(key, null),
  };
  return new Proxy(methods, {
    ownKeys: () => [...settings.keys()],
    getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
  });
}

function createConsole(log: (text: string) => void) {
  const write = (...parts: unknown[]) => log(parts.map(textOf).join(' '));
  const quiet = () => {};
  return { log: quiet, info: quiet, debug: quiet, warn: write, error: write };
}

function textOf(part: unknown): string {
  if (part instanceof Error) return `${part.name}: ${part.message}`;
  return typeof part === 'string' ? part : JSON.stringify(part);
}
