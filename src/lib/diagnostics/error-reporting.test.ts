/*
 * Runs the reporting module against a real HTTP server on the loopback interface and checks what
 * arrives there or what stays in storage. Before each test the server listens, a fresh
 * `localStorage` is stubbed, and the collector's address is put into the environment; only then
 * may `start` import the module. Reports reach the tests through the shared `received` queue, from
 * which `nextReport` takes the oldest. `setTimeout` and `clearTimeout` are faked, so a test that
 * depends on a delay moves time itself.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

interface Report {
  tags: Record<string, string>;
  release: string;
  breadcrumbs: { message: string; level: string; data?: unknown }[];
  exception: { values: { type: string; value: string; stacktrace: { frames: { filename: string }[] } }[] };
}

/**
 * Shared by all tests and not emptied between them, so a test has to take out every report that it
 * causes.
 */
const received: { address: string; event: Report }[] = [];
const collector = createServer(async (request, response) => {
  // The body is a text of separate lines; the event is the JSON on the third.
  const lines = (await request.toArray()).join('').split('\n');
  received.push({ address: request.url ?? '', event: JSON.parse(lines[2] ?? '') });
  response.end('{}');
});

/**
 * Port 0 lets the system pick a free port; a given port brings the server back at an address
 * already handed out.
 */
const listen = (port = 0) => new Promise<void>((resolve) => collector.listen(port, '127.0.0.1', resolve));
const close = () => new Promise((resolve) => collector.close(resolve));

async function nextReport() {
  // While timers are faked, `vi.waitFor` moves them on at every check, so short delays before
  // sending pass by themselves.
  await vi.waitFor(() => expect(received).not.toHaveLength(0));
  return received.shift() as (typeof received)[0];
}

/** The application begins anew: what it held in memory is gone, with all that it was about to do. */
async function start() {
  // Timers left by the previous module instance would otherwise still fire beside the new one.
  vi.clearAllTimers();
  // `isInitialised` and `loading` live at module level, so only a newly evaluated module starts
  // without them.
  vi.resetModules();
  const reporting = await import('./error-reporting');
  reporting.initObservability();
  return reporting;
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Belongs to one test but outlives `start`, as a device's storage outlives a restart.
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  });
  vi.stubGlobal('navigator', undefined);
  await listen();
  const { port } = collector.address() as AddressInfo;
  vi.stubEnv('EXPO_PUBLIC_ERROR_REPORT_URL', `http://abc123@127.0.0.1:${port}/errors/1`);
});

afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  await close();
});

it('gathers and sends nothing without a collector’s address', async () => {
  vi.stubEnv('EXPO_PUBLIC_ERROR_REPORT_URL', '');
  const send = vi.spyOn(globalThis, 'fetch');
  // An unchanged function afterwards shows that no wrapper was put around `console.warn`.
  const { warn } = console;
  const { addObservabilityBreadcrumb, captureObservabilityException } = await start();
  addObservabilityBreadcrumb({ category: 'sync', message: 'one' });
  captureObservabilityException(new Error('no'));
  // Gives an import that was begun after all the time to finish, so the checks below can't pass
  // merely by being early.
  await vi.dynamicImportSettled();
  expect(send).not.toHaveBeenCalled();
  expect(console.warn).toBe(warn);
});

it('reports an error with its trail and its own tags, cleaned of secrets', async () => {
  const reporting = await start();
  reporting.setObservabilityUserContext({ deviceId: 'd1' });
  // Gives only the second tag; the first must survive, because a value left out doesn't clear its
  // tag.
  reporting.setObservabilityUserContext({ storeId: 's1' });
  reporting.addObservabilityBreadcrumb({ category: 'sync', message: 'one', data: { a: 1, b: null } });
  reporting.addObservabilityBreadcrumb({ category: 'sync', message: 'two', level: 'warning', data: { b: null } });
  reporting.captureObservabilityException(new TypeError('refused /a?pin=1&access_token=abc'), { screen: 'till' });

  const { address, event } = await nextReport();
  // The address `/errors/1` with the user part `abc123` becomes the path `/errors/api/1/envelope/`
  // with `sentry_key=abc123`.
  expect(address).toMatch(/^\/errors\/api\/1\/envelope\/\?sentry_version=7&sentry_key=abc123/);
  expect(event).toMatchObject({
    release: expect.stringMatching(/^qivo-pos@./),
    tags: { runtime: 'native', deviceId: 'd1', storeId: 's1', screen: 'till' },
    breadcrumbs: [
      { message: 'one', level: 'info', data: { a: 1 } },
      { message: 'two', level: 'warning' },
    ],
    exception: { values: [{ type: 'TypeError', value: 'refused /a?pin=[removed]&access_token=[removed]' }] },
  });
  // `toMatchObject` ignores surplus properties, so the missing `data` needs a check of its own.
  expect(event.breadcrumbs[1]).not.toHaveProperty('data');
  expect(event.exception.values[0]?.stacktrace.frames.at(-1)?.filename).toContain('error-reporting.test');

  // Becomes part of the trail: the leading text and the error are kept, the record and the later
  // text are not.
  console.warn('[Import] No such row', { name: 'Ama Mensah' }, new Error('disk full'), 'Ama Mensah');
  for (let times = 0; times < 300; times += 1) reporting.captureObservabilityException('just text');
  const second = await nextReport();
  expect(second.event.tags).not.toHaveProperty('screen');
  expect(second.event.exception.values[0]?.value).toBe('just text');
  expect(JSON.stringify(second.event)).toContain('"[Import] No such row Error: disk full"');
  expect(JSON.stringify(second.event)).not.toContain('Mensah');
  // This must be the very next report in the queue, which proves that the 300 equal captures above
  // sent just one.
  reporting.captureObservabilityException(new Error('another'));
  expect((await nextReport()).event.exception.values[0]?.value).toBe('another');
});

it('keeps the last reports that couldn’t be sent until the next start', async () => {
  const { port } = collector.address() as AddressInfo;
  await close();
  const { captureObservabilityException } = await start();
  // One more than the 20 that are kept, so `no 1` has to give way.
  for (let number = 1; number <= 21; number += 1) captureObservabilityException(new Error(`no ${number}`));
  await vi.waitFor(() => expect(localStorage.getItem('unsent-error-reports')).toContain('no 21'));

  // The same port as before, since the stubbed address still names it.
  await listen(port);
  await start();
  const sent: (string | undefined)[] = [];
  while (sent.length < 20) {
    // Each turn moves the faked clock five seconds, then waits for one stored report.
    vi.advanceTimersByTime(5000);
    sent.push((await nextReport()).event.exception.values[0]?.value);
  }
  expect(sent).toEqual(Array.from({ length: 20 }, (_, at) => `no ${at + 2}`));
});

it('keeps the report of an error that ends the application where the line is slow', async () => {
  // Accepts connections but never answers, so a request to it stays open.
  const silent = createServer(() => {});
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve));
  const { port } = silent.address() as AddressInfo;
  vi.stubEnv('EXPO_PUBLIC_ERROR_REPORT_URL', `http://abc123@127.0.0.1:${port}/errors/1`);
  await start();
  await vi.dynamicImportSettled();
  const { captureUncaught } = await import('./error-collector');
  const isDone = captureUncaught(new Error('the end'), true);
  // No answer will come, so `isDone` can settle only through a time limit, which must lie within
  // these 1500 ms.
  await vi.advanceTimersByTimeAsync(1500);
  await isDone;
  expect(localStorage.getItem('unsent-error-reports')).toContain('the end');
  // The unanswered request still holds its connection, and `close` alone would wait for it.
  silent.closeAllConnections();
  silent.close();
});

it('reads the stacks of both kinds of engine', async () => {
  const { captureObservabilityException } = await start();
  const stack = [
    'Error: no',
    '    at sell (address at index.android.bundle:1:250)',
    'pay@https://app.example/main.js:3:9',
    '    at https://app.example/main.js:4:1',
  ];
  captureObservabilityException(Object.assign(new Error('no'), { stack: stack.join('\n') }));
  const { event } = await nextReport();
  // Frames run from the outermost call to the innermost, the reverse of the stack text. The
  // heading line gives no frame, and a call without a name gets `?`.
  expect(event.exception.values[0]?.stacktrace.frames).toMatchObject([
    { function: '?', filename: 'https://app.example/main.js', lineno: 4, colno: 1 },
    { function: 'pay', filename: 'https://app.example/main.js', lineno: 3, colno: 9 },
    { function: 'sell', filename: 'index.android.bundle', lineno: 1, colno: 250 },
  ]);
});
