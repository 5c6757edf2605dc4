/*
 * Drives the browser service with a stubbed navigator, a bare EventTarget as the page and, for the
 * reachability checks, a real local HTTP server on real timers. Reports gather in a queue from
 * which nextReport takes the oldest, waiting if there is none, so the expectations must follow the
 * order in which the reports arise.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, it, vi } from 'vitest';
import { createBrowserNetInfo, type NetworkSnapshot } from './net-info';

afterEach(() => vi.unstubAllGlobals());

/** A network the test switches, and the next report it leads to. */
function browser() {
  const page = new EventTarget();
  const network = { onLine: true };
  vi.stubGlobal('navigator', network);
  const service = createBrowserNetInfo(page);
  const reports: NetworkSnapshot[] = [];
  const nextReport = async () => {
    await vi.waitFor(() => expect(reports).not.toHaveLength(0));
    return reports.shift();
  };
  const go = (onLine: boolean) => {
    network.onLine = onLine;
    page.dispatchEvent(new Event(onLine ? 'online' : 'offline'));
  };
  return { service, reports, nextReport, go };
}

it('tells a network that leads nowhere from one that works', async () => {
  let status = 200;
  const server = createServer((_request, response) => response.writeHead(status).end());
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const { service, reports, nextReport, go } = browser();
  service.configure({
    url: `http://127.0.0.1:${port}/healthz`,
    isReached: (answer) => answer < 600,
    intervalWhileReachedMs: 10,
    intervalWhileNotReachedMs: 10,
    timeoutMs: 1000,
  });

  const stop = service.subscribe((snapshot) => reports.push(snapshot));
  // Subscribing reports nothing by itself; this comes from the first check, which turns null into
  // true.
  expect(await nextReport()).toEqual({ isConnected: true, isInternetReachable: true, type: 'unknown' });

  // A 503 still passes isReached, since 503 < 600: an error from the server also proves that the
  // network leads there.
  status = 503;
  go(false);
  expect(await nextReport()).toEqual({ isConnected: false, isInternetReachable: false, type: 'none' });
  go(true);
  // The change of network resets reachability to null and reports that before the new check has
  // its answer.
  expect((await nextReport())?.isInternetReachable).toBeNull();
  expect((await nextReport())?.isInternetReachable).toBe(true);

  // The callback of close waits for open connections to end. After that the port refuses the next
  // check.
  server.closeAllConnections();
  await new Promise((resolve) => server.close(resolve));
  expect((await nextReport())?.isInternetReachable).toBe(false);
  stop();
});

it('knows nothing where the platform tells nothing', async () => {
  const { service } = browser();
  // Has to follow browser(), which stubs a navigator with onLine; the service reads navigator anew
  // at each call.
  vi.stubGlobal('navigator', {});
  expect(await service.fetch()).toEqual({ isConnected: null, isInternetReachable: null, type: 'unknown' });
});
