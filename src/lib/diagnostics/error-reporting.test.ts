import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ErrorReporter, parseCollectorUrl, parseStack } from './error-reporting';

interface Report {
  tags: Record<string, string>;
  release: string;
  breadcrumbs: { message: string; level: string; data?: unknown }[];
  exception: { values: { type: string; value: string; stacktrace: { frames: { filename: string }[] } }[] };
}

const received: { address: string; event: Report }[] = [];
const collector = createServer(async (request, response) => {
  const lines = (await request.toArray()).join('').split('\n');
  received.push({ address: request.url ?? '', event: JSON.parse(lines[2] ?? '') });
  response.end('{}');
});

const listen = (port = 0) => new Promise<void>((resolve) => collector.listen(port, '127.0.0.1', resolve));
const port = () => (collector.address() as AddressInfo).port;

async function nextReport() {
  await vi.waitFor(() => expect(received).not.toHaveLength(0));
  return received.shift() as (typeof received)[0];
}

function reporterAt(host: string): ErrorReporter {
  const address = parseCollectorUrl(`http://abc123@${host}/errors/1`);
  if (!address) throw new Error('no address');
  return new ErrorReporter(address, 'qivo-pos@1.0.0');
}

beforeEach(() => listen());
afterEach(() => new Promise((resolve) => collector.close(resolve)));

it('reports an error with its trail and its own tags, cleaned of secrets', async () => {
  const reporter = reporterAt(`127.0.0.1:${port()}`);
  reporter.setUserContext({ deviceId: 'd1' });
  reporter.setUserContext({ storeId: 's1' });
  reporter.addBreadcrumb({ category: 'sync', message: 'one', data: { a: 1, b: null } });
  reporter.addBreadcrumb({ category: 'sync', message: 'two', level: 'warning', data: { b: null } });
  reporter.capture(new TypeError('refused /a?pin=1&access_token=abc'), { screen: 'till' });
  reporter.capture('just text');

  const { address, event } = await nextReport();
  expect(address).toBe('/errors/api/1/envelope/?sentry_version=7&sentry_key=abc123');
  expect(event).toMatchObject({
    release: 'qivo-pos@1.0.0',
    tags: { runtime: 'native', deviceId: 'd1', storeId: 's1', screen: 'till' },
    breadcrumbs: [
      { message: 'one', level: 'info', data: { a: 1 } },
      { message: 'two', level: 'warning' },
    ],
    exception: { values: [{ type: 'TypeError', value: 'refused /a?pin=[removed]&access_token=[removed]' }] },
  });
  expect(event.breadcrumbs[1]).not.toHaveProperty('data');
  expect(event.exception.values[0]?.stacktrace.frames.at(-1)?.filename).toContain('error-reporting.test');

  const second = await nextReport();
  expect(second.event.tags).not.toHaveProperty('screen');
  expect(second.event.exception.values[0]?.value).toBe('just text');
});

it('keeps a report that couldn’t be sent for the next time', async () => {
  const place = port();
  const reporter = reporterAt(`127.0.0.1:${place}`);
  await new Promise((resolve) => collector.close(resolve));
  const send = vi.spyOn(globalThis, 'fetch');
  reporter.capture(new Error('first'));
  await expect(send.mock.results[0]?.value).rejects.toThrow();

  await listen(place);
  reporter.capture(new Error('second'));
  const values = [await nextReport(), await nextReport()].map(({ event }) => event.exception.values[0]?.value);
  expect(values).toEqual(['first', 'second']);
});

it('reads the stacks of both kinds of engine', () => {
  const stack = [
    'Error: no',
    '    at sell (address at index.android.bundle:1:250)',
    'pay@https://app.example/main.js:3:9',
    '    at https://app.example/main.js:4:1',
  ];
  expect(parseStack(stack.join('\n')).map((frame) => Object.values(frame).join(' '))).toEqual([
    '? https://app.example/main.js 4 1',
    'pay https://app.example/main.js 3 9',
    'sell index.android.bundle 1 250',
  ]);
  expect(parseCollectorUrl('')).toBeNull();
});
