/*
 * Exercises a `LoggingService` of its own on the real log file path and reads the result back
 * through `getLogs`. The file is cleared before each test, and the console is silenced and its
 * recorded calls forgotten. The cases cover the form of an entry, the order of concurrent writes,
 * the size limit and failures.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { textFile } from '@/platform/files/files';
import { LOG_FILE_LIMIT_BYTES, LoggingService } from './logger';

const file = textFile('documents', 'app_logs.txt');
const service = new LoggingService();
const RULE = '-------------------';
/**
 * Every entry ends with a line break, so the split leaves an empty text as the last element.
 */
const lines = async () => (await service.getLogs()).replaceAll(/\d{4}-\d\d-\d\dT[\d:.]+Z/g, 'TIME').split('\n');

beforeEach(async () => {
  for (const level of ['error', 'info', 'warn'] as const) vi.spyOn(console, level).mockClear().mockReturnValue();
  await service.clearLogs();
});

it('writes errors with stack and data, and no secret in any of them', async () => {
  const error = Object.assign(new Error('refused {"pin":"1234"}'), {
    stack: 'Error: refused\n    at /a?access_token=abc',
  });
  await service.logError(error, 'Printer:E1', { printer: 'p1', session: { refreshToken: 'abc' } });
  // A plain object has no stack and there is no extra data, so this entry is just its heading and
  // the rule.
  await service.logError({ code: 7, password: 'abc' });
  await service.logInfo('hello');
  expect(await lines()).toEqual([
    '[TIME] [ERROR] [Printer:E1] refused {"pin":"[removed]"}',
    'Error: refused',
    '    at /a?access_token=[removed]',
    '{"printer":"p1","session":{}}',
    RULE,
    '[TIME] [ERROR] [General] {"code":7}',
    RULE,
    '[TIME] [INFO] [General] hello',
    '',
  ]);
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toMatch(/abc|1234/);
});

it('keeps every entry whole when many are written at once', async () => {
  await Promise.all(Array.from({ length: 50 }, (_, entry) => service.logInfo(`entry ${entry}`)));
  expect(await lines()).toEqual([
    ...Array.from({ length: 50 }, (_, entry) => `[TIME] [INFO] [General] entry ${entry}`),
    '',
  ]);
});

it('leaves no entry behind that comes just as a write ends', async () => {
  for (let turns = 0; turns < 20; turns += 1) {
    void service.appendLog('first ');
    // Lets 0 to 19 microtask turns pass, so the second entry arrives at a different point of the
    // first write in each round.
    for (let turn = 0; turn < turns; turn += 1) await Promise.resolve();
    await service.appendLog(`after ${turns} turns`);
    expect(await service.getLogs()).toMatch(`after ${turns} turns`);
  }
});

it('begins a new file only past the limit', async () => {
  // `é` takes two bytes in UTF-8, so half the limit in characters fills the file exactly. That
  // isn't past the limit yet, so `a` is still appended.
  await file.write('é'.repeat(LOG_FILE_LIMIT_BYTES / 2));
  await service.appendLog('a');
  expect(await file.size()).toBe(LOG_FILE_LIMIT_BYTES + 1);
  await service.appendLog('next');
  expect(await lines()).toEqual(['[TIME] [SYSTEM] Log rotated due to size limit', 'next']);
});

it('never lets its own failure reach the caller', async () => {
  const broken = {
    get code() {
      throw new Error('unreadable');
    },
  };
  // The getter throws while the data is being cleaned, before anything is appended, so the log
  // stays empty.
  await service.logError(new Error('no'), 'Test', broken);
  await service.shareLogs();
  expect(await service.getLogs()).toBe('');
});
