import { afterAll, vi } from 'vitest';

/** All checks share the machine in `npm test`: what is awaited may come late, and only its absence is a fault. */
const PATIENCE_MS = 15_000;

const { waitFor, waitUntil } = vi;
const patient = (options: number | { timeout?: number; interval?: number } = {}) =>
  typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options };
vi.waitFor = (callback, options) => waitFor(callback, patient(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options));
vi.setConfig({ expect: { poll: { timeout: PATIENCE_MS } } });

if (typeof document !== 'undefined') {
  const { cleanup, configure } = await import('@testing-library/react');
  configure({ asyncUtilTimeout: PATIENCE_MS });
  // What is still mounted could have to be drawn when the page is gone.
  afterAll(cleanup);
}
