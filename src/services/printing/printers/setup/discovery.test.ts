/*
 * Checks that a network search finds a printer wherever it sits in the address range, and that it
 * can print right afterwards. The socket module is replaced by a model with two threads and a
 * single answering host, while the service and the native TCP layer run as they are. Time is
 * faked, so each test starts its work and then moves the clock until it is done.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { networkFind } from '@/lib/printing/finds';
import type { DiscoveredPrinter } from '@/lib/printing/printer';
import { enhancedPrinterService } from '..';
import { printerDiscovery } from './discovery';

/** A Wi-Fi with one printer, as the device's module sees it: two threads open and close all sockets in turn. */
const wifi = vi.hoisted(() => ({ printer: '', answersAfterMs: 10, printed: [] as string[] }));
vi.mock('react-native-tcp-socket', () => {
  const jobs: (() => Promise<void>)[] = [];
  let busy = 0;
  async function inTurn(job: () => Promise<void>) {
    jobs.push(job);
    // With both threads at work the job only waits in `jobs`. The loop of whichever thread is free
    // first picks it up.
    if (busy === 2) return;
    busy += 1;
    for (let next = jobs.shift(); next; next = jobs.shift()) await next();
    busy -= 1;
  }
  class Socket {
    private fail = (_error: Error) => {};
    private host = '';
    on(event: string, listener: (error?: Error) => void) {
      if (event === 'error') this.fail = listener;
    }
    connect({ host, connectTimeout }: { host: string; connectTimeout?: number }, done: () => void) {
      this.host = host;
      // A connect without a limit, or with 0, holds its thread for 130 seconds and so blocks half
      // of all traffic.
      const limitMs = connectTimeout || 130_000;
      // Only the printer's address ever answers. With a limit of 200 ms it is done after 10 ms,
      // while any other host fails at 200.
      const takesMs = host === wifi.printer ? wifi.answersAfterMs : Number.POSITIVE_INFINITY;
      void inTurn(async () => {
        await new Promise((resolve) => setTimeout(resolve, Math.min(takesMs, limitMs)));
        if (takesMs < limitMs) done();
        else this.fail(new Error('connect timed out'));
      });
    }
    write(_bytes: Uint8Array, _encoding: undefined, done: () => void) {
      // Notes the host for each write, so the tests see where a receipt went and whether it went
      // twice.
      wifi.printed.push(this.host);
      done();
    }
    destroy() {
      // Closing needs a turn on a thread as well, and waits behind connects that are still
      // pending.
      void inTurn(async () => {});
    }
  }
  return { default: { Socket } };
});
vi.mock('@react-native-community/netinfo', () => ({
  default: { fetch: async () => ({ type: 'wifi', details: { ipAddress: '192.168.1.20' } }) },
}));
vi.mock('@/platform/printers/tcp', () => import('@/platform/printers/tcp.native'));

beforeEach(() => {
  vi.useFakeTimers();
  Object.assign(wifi, { answersAfterMs: 10, printed: [] });
  // The discovery object is shared by the tests and would keep their finds.
  printerDiscovery.clearDiscoveredPrinters();
});

async function printOn(find: Parameters<typeof enhancedPrinterService.addPrinter>[0]) {
  const { id } = await enhancedPrinterService.addPrinter(find);
  // Without the queue a failed print rejects here, instead of passing as a success that is merely
  // queued.
  const print = enhancedPrinterService.print('receipt', { printerId: id, queueIfOffline: false });
  // Awaiting the print alone would hang, since the faked clock moves only when it is told to.
  await Promise.all([print, vi.advanceTimersByTimeAsync(4000)]);
}

it.each([
  ['at the first address', '192.168.1.1', false],
  ['at the last address', '192.168.1.254', false],
  ['that moved to another address', '192.168.1.200', true],
])('finds the network printer %s, which then prints at once', async (_where, address, wasElsewhere) => {
  wifi.printer = address;
  const finds: DiscoveredPrinter[] = [];
  if (wasElsewhere) {
    const { id } = await enhancedPrinterService.addPrinter(networkFind('192.168.1.77', 9100));
    // Left pending on purpose: the search has to cope with an attempt at the old address that
    // takes up a thread.
    void enhancedPrinterService.connect(id);
  }
  const search = printerDiscovery.startDiscovery((find) => finds.push(find), { types: ['wifi'] });
  // 254 hosts in pairs make 127 rounds of up to 200 ms, about 25.4 seconds, so even the last
  // address falls within 28.
  await Promise.all([search, vi.advanceTimersByTimeAsync(28_000)]);
  const found = finds.find((find) => find.address === address);
  expect(found).toBeDefined();
  if (found) await printOn(found);
  expect(wifi.printed).toEqual([address]);
});

it('gives a printer that is set up the time that it needs', async () => {
  // 3000 ms is far beyond the 200 of the search, so the connection for printing must allow more
  // time.
  Object.assign(wifi, { printer: '192.168.1.30', answersAfterMs: 3000 });
  await printOn(networkFind('192.168.1.30', 9100));
  expect(wifi.printed).toEqual(['192.168.1.30']);
});
