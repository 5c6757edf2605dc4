/*
 * Checks what a server keeps in its data folder when it is stopped, killed, cut off from power or
 * started on a damaged folder. The tests start real servers on a temporary folder, change rows, do
 * the harm and start again on the same folder or a copy. A folder takes one server at a time, so a
 * test has to stop the first before it starts the next.
 */
import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { signIn } from '../test-client';
import { startTestServer, type TestServer, TINY } from '../testing';
import { MerchantFile } from './merchant-file';

let folder: string;
const running: TestServer[] = [];

beforeEach(() => {
  // The data sits one level below the temporary folder, which leaves room for a copy beside it.
  // The clean-up removes the parent and so takes both.
  folder = join(mkdtempSync(join(tmpdir(), 'server-')), 'data');
});
afterEach(async () => {
  for (const server of running.splice(0)) await server.stop();
  rmSync(join(folder, '..'), { recursive: true });
});

async function start(dataFolder = folder): Promise<TestServer> {
  const server = await startTestServer({ dataFolder });
  running.push(server);
  return server;
}

async function stop(server: TestServer): Promise<void> {
  // Taken off the list first, so that the clean-up doesn't stop the same server again.
  running.splice(running.indexOf(server), 1);
  await server.stop();
}

const rename = (server: TestServer, name: string) =>
  server.store.change({ deviceId: 'till-1' }, (write) => write.put('customers', { id: TINY.customerId, name }));
const nameIn = (server: TestServer) => server.store.get('customers', TINY.customerId)?.name;

it('brings back rows, sessions and the feed, also after the feed was cut', async () => {
  const first = await start();
  const owner = await signIn(first, TINY.owner);
  for (const name of ['Esi', 'Efua', 'Adwoa']) rename(first, name);
  // Keeps the last two changes: Esi drops out of the feed, Efua and Adwoa stay, and Abena is added
  // after the cut.
  first.store.compact(2);
  rename(first, 'Abena');
  const { head, feedStart } = first.store;
  const feed = first.store.changesAfter(feedStart, TINY.storeId, 9);
  await stop(first);

  const second = await start();
  expect(second.store.head).toBe(head);
  expect(second.store.changesAfter(feedStart, TINY.storeId, 9)).toEqual(feed);
  expect(feed.map(({ row }) => row.name)).toEqual(['Efua', 'Adwoa', 'Abena']);
  const { phone } = TINY.owner;
  // The headers come from the sign-in at the first server, so an answer from the second shows that
  // the session was kept on disk.
  const profile = await fetch(`${second.url}/auth/profile`, { headers: owner.headers });
  expect(await profile.json()).toMatchObject({ user: { phone } });
});

it.each([
  ['cut', (path: string, from: number) => truncateSync(path, from)],
  ['zeroed', (path: string, from: number) => writeFileSync(path, readFileSync(path).fill(0, from))],
])('starts when the end of its last change was %s in a power cut', async (_, harm) => {
  const server = await start();
  rename(server, 'Esi');
  // The size of the log after Esi marks where the next change begins. Harm from 100 bytes past it
  // hits Efua's change alone, so Esi has to survive.
  const { size } = statSync(join(folder, 'merchant.db-wal'));
  rename(server, 'Efua');
  // Nothing is written while this runs.
  const copy = join(folder, '../copy');
  cpSync(folder, copy, { recursive: true });
  harm(join(copy, 'merchant.db-wal'), size + 100);
  expect(nameIn(await start(copy))).toBe('Esi');
});

it('undoes a change that it cannot write', async () => {
  const server = await start();
  rename(server, 'Esi');
  const { head } = server.store;
  // Closing the store makes the next write fail. The name and the head must both go back, or
  // memory would be ahead of the disk.
  server.store.close();
  expect(() => rename(server, 'Efua')).toThrow();
  expect([nameIn(server), server.store.head]).toEqual(['Esi', head]);
});

it.runIf(existsSync('/dev/full'))('says so when the disk is full, and lets go of the folder', async () => {
  mkdirSync(folder);
  // Writes to /dev/full fail for lack of space, which stands in for a full disk.
  symlinkSync('/dev/full', join(folder, 'merchant.db'));
  await expect(start()).rejects.toThrow('is full');
  rmSync(join(folder, 'merchant.db'));
  // This start would be refused if the failed one had kept its hold on the folder.
  await start();
});

it('refuses a second server on its folder, and no later one', async () => {
  const first = await start();
  await expect(start()).rejects.toThrow('Another server works with');
  await stop(first);
  await start();
});

it('gives back the newest state of a table that has left the feed since', async () => {
  const server = await start();
  const { head } = server.store;
  const put = (status: string) =>
    server.store.change({}, (write) => write.put('sync_operations', { id: 'op', status }));
  put('new');
  await stop(server);
  const file = await MerchantFile.open(join(folder, 'merchant.db'));
  const old = { id: 'op', status: 'old' };
  // Puts an entry for this table into the file by hand, as if it were still part of the feed.
  file.write([{ position: head + 1, table: 'sync_operations', key: 'op', row: old, time: '2026-01-01' }]);
  file.close();
  // The first start has to find the hand-written entry, the second the state put during the first
  // round, so the old entry must not win again.
  for (const status of ['old', 'newer']) {
    const again = await start();
    expect(again.store.get('sync_operations', 'op')?.status).toBe(status);
    again.store.change({}, (write) => write.put('sync_operations', { id: 'op', status: 'newer' }));
    await stop(again);
  }
});

describe('a folder without its data', () => {
  it.each(['', 'no database, and longer than a hundred bytes '.repeat(4)])('makes no new merchant', async (content) => {
    const first = await start();
    rename(first, 'Esi');
    await stop(first);
    writeFileSync(join(folder, 'merchant.db'), content);
    // The log left beside the database shows that there was data. Starting afresh would hide its
    // loss, so the server refuses and names that file.
    await expect(start()).rejects.toThrow('merchant.db-wal');
  });
});

it('keeps every change that it answered when its process is killed', async () => {
  const script = `import { startTestServer } from ${JSON.stringify(new URL('../testing.ts', import.meta.url).href)};
    console.log((await startTestServer({ dataFolder: ${JSON.stringify(folder)} })).url);`;
  // The server needs a process of its own, since SIGKILL would otherwise end the test too.
  const child = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '--eval', script]);
  const gone = new Promise((resolve) => child.on('close', resolve));
  const url = await new Promise<string>((resolve) => child.stdout.once('data', (line) => resolve(String(line).trim())));
  const till = await signIn({ url }, TINY.cashier);
  const answered: string[] = [];
  const add = async (): Promise<void> => {
    const id = randomUUID();
    const payload = { name: `Customer ${id}`, store_id: TINY.storeId };
    const { success } = await till.push({ id, entity_type: 'customers', entity_id: id, operation: 'create', payload });
    if (success) answered.push(id);
    if (answered.length === 40) child.kill('SIGKILL');
    // Each chain goes on until a push fails, which happens once the server is dead. That is why
    // the caller waits with allSettled.
    return add();
  };
  await Promise.allSettled([add(), add(), add()]);
  await gone;
  const { store } = await start();
  // Other chains may still get an answer after the fortieth, so the count can exceed 40. Customers
  // whose push went unanswered are left out, as they may or may not be there.
  expect(answered.length).toBeGreaterThanOrEqual(40);
  expect(answered.filter((id) => !store.get('customers', id))).toEqual([]);
});
