import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import type { CheckoutSale } from '@/lib/checkout/checkout-sale';
import { captureObservabilityException } from '@/lib/diagnostics/error-reporting';
import { loggingService } from '@/lib/diagnostics/logger';
import { newId } from '@/lib/ids';
import { takeTender } from '@/services/sales/checkout';
import { paymentService } from '@/services/sales/tenders';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import type { Fault } from '../server/http/faults';

vi.mock('@/lib/diagnostics/error-reporting', { spy: true });

/** What support gets of a failure: its lines in the log file, and the reports that the collector is sent. */

const server = withOpenTill();
beforeEach(async () => {
  vi.mocked(captureObservabilityException).mockClear();
  await loggingService.clearLogs();
});
afterEach(() => vi.useRealTimers());

const readTraces = async () => (await loggingService.getLogs()).match(/(?<=\[ERROR\] ).*/g) ?? [];
const reports = () => vi.mocked(captureObservabilityException).mock.calls.length;

const pay = (method: string, more = {}) =>
  paymentService.processPayment({ ...cocoaFor(9000, method), email: 'ama@shop.example', ...more });
const refuse = async (change: string, words: string, end = 'ABORT') =>
  (await getLocalDb()).execAsync(`CREATE TRIGGER broken BEFORE ${change} BEGIN SELECT RAISE(${end}, '${words}'); END`);

describe('leaves one trace and one report:', () => {
  it.each<[what: string, trace: string, fail: () => Promise<unknown>]>([
    [
      'a sale that the database refuses',
      '[Database] no sale',
      async () => {
        await refuse('INSERT ON transactions', 'no sale');
        return pay('cash');
      },
    ],
    [
      'a sale that the database gives up over figures that may fail by themselves',
      '[Database] disk I/O error',
      async () => {
        await refuse('UPDATE ON customers', 'disk I/O error', 'ROLLBACK');
        return pay('cash');
      },
    ],
    [
      'a sale without its details',
      '[Sale] Cannot persist cash sale: incomplete checkout metadata',
      () => pay('cash', { metadata: {} }),
    ],
    [
      'a sale that breaks off before it is written',
      '[Sale] Cannot read',
      () => takeTender({ cartMark: null } as CheckoutSale, { method: 'on_account' }, async () => true),
    ],
    [
      'a card payment that the server fails at',
      '[Payment] Out of memory',
      () => {
        server().faults.next('/payments/initiate', { kind: 'status', status: 500, body: { error: 'Out of memory' } });
        return pay('card');
      },
    ],
    [
      'a void that the database refuses',
      '[Database] no void',
      async () => {
        const saleId = await sell(cocoaFor(9000, 'cash'));
        await refuse('UPDATE ON transactions', 'no void');
        return voidTransaction(saleId).catch(() => {});
      },
    ],
  ])('%s', async (_what, trace, fail) => {
    await fail();
    await vi.waitFor(async () => expect(await readTraces()).toEqual([expect.stringContaining(trace)]));
    expect(reports()).toBe(1);
  });
});

it.each<[what: string, fail: () => Promise<{ success: boolean }>]>([
  [
    'a cart that another tab was paid for',
    async () => {
      const cartMark = newId();
      await pay('cash', { cartMark });
      return pay('cash', { cartMark });
    },
  ],
  [
    'a card without a network',
    () => {
      server().faults.always('/payments/initiate', { kind: 'no-answer' });
      return pay('card');
    },
  ],
])('%s is the cashier’s business alone', async (_what, fail) => {
  expect(await fail()).toMatchObject({ success: false });
  expect([await readTraces(), reports()]).toEqual([[], 0]);
});

it('a report that fails itself changes nothing for the cashier', async () => {
  vi.mocked(captureObservabilityException).mockImplementationOnce(() => {
    throw new Error('no collector');
  });
  expect(await pay('cash', { metadata: {} })).toMatchObject({ success: false });
});

it('a sync that fails in the same way all day leaves room for the rest of the log', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const failFor = async (minutes: number, fault: Fault) => {
    server().faults.clear();
    server().faults.always('/sync/pull', fault);
    for (let minute = 0; minute < minutes; minute += 10) {
      await runSyncCycle('manual').catch(() => {});
      vi.setSystemTime(Date.now() + 10 * 60_000);
    }
  };
  await failFor(120, { kind: 'status', status: 500, body: { error: 'Out of memory' } });
  const traces = await readTraces();
  expect(traces.filter((trace) => trace === '[Sync] Pull failed: Out of memory')).toHaveLength(6);
  expect((await loggingService.getLogs()).match(/left out for up to an hour/g)).toHaveLength(4);
  expect(reports()).toBe(6);

  await failFor(40, { kind: 'not-json', status: 502 });
  await failFor(10, { kind: 'not-json', status: 504 });
  expect((await readTraces()).at(-1)).toContain('(504)');
});
