/*
 * Runs the real host and clients against SQLite over files in memory, with `World` in the place of
 * the browser. Each message takes a turn of `setImmediate`, so a worker or a tab can die while
 * calls and answers are under way. The files and clients belong to the world and outlive its
 * workers, which is how a new worker finds what the last one committed. Tests start from
 * `openWorld`, where the table `sales` exists, and fake only those clocks that the messages don't
 * need.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { FileVfs } from '../file-vfs';
import { loadModule, type MemoryFile, memoryStore } from '../node';
import { WasmConnection } from '../wasm-connection';
import { DbClient } from './client';
import { DatabaseHost } from './host';
import type { Answer, Call } from './protocol';

/** Workers that come and go over the same files, and clients whose messages take a while. */
class World {
  /** Set to hold messages back, as if the worker were asleep. */
  asleep: Promise<void> | null = null;
  readonly files = new Map<string, MemoryFile>();
  readonly clients = new Map<string, DbClient>();
  /**
   * Messages compare their host with this one on arrival, so replacing it loses all that was under
   * way.
   */
  #host: DatabaseHost | null = null;
  #started = 0;

  client(name: string): DbClient {
    const client = new DbClient(
      (call) => this.#toWorker(name, call),
      () => {},
    );
    this.clients.set(name, client);
    // Without a running worker nothing is joined here; `startWorker` joins all known clients
    // later.
    this.#host?.join(name, 'shop.db');
    return client;
  }

  async startWorker(): Promise<void> {
    const sqlite = await loadModule();
    const store = memoryStore(this.files);
    sqlite.vfs_register(new FileVfs(sqlite, store), true);
    const layer = {
      connect: (file: string) => new WasmConnection(sqlite, file, FileVfs.NAME),
      delete(file: string) {
        for (const suffix of ['', '-journal', '-wal']) store.delete(file + suffix);
      },
    };
    // Each worker needs a name of its own: a client ignores a `ready` from the name it already
    // knows, and would not send its open calls again.
    this.#started += 1;
    // The clients of this moment count as living. Were one left out, opening the file would delete
    // its tokens, and a committed call sent again could not be recognised.
    const host = new DatabaseHost(`worker-${this.#started}`, [...this.clients.keys()], layer, (name, answer) => {
      setImmediate(() => this.#toClient(host, name, answer));
    });
    this.#host = host;
    for (const name of this.clients.keys()) host.join(name, 'shop.db');
  }

  /** What it had written stays; what was on its way to or from it is lost. */
  killWorker(): void {
    // Nothing is closed or rolled back, so the next worker meets the files as a crash leaves them.
    this.#host = null;
  }

  /** The tab dies: its transaction is rolled back. */
  killClient(name: string): void {
    this.clients.delete(name);
    this.#host?.leave(name);
  }

  #toWorker(name: string, call: Call): void {
    // Taken when the call is sent, not when it arrives: a call to a dead worker must not reach its
    // successor.
    const host = this.#host;
    setImmediate(async () => {
      await this.asleep;
      // Copies as `postMessage` would, so the two sides share no objects.
      if (host && host === this.#host && this.clients.has(name)) host.receive(name, structuredClone(call));
    });
  }

  #toClient(host: DatabaseHost, name: string, answer: Answer): void {
    if (host !== this.#host || answer.kind === 'refused') return;
    this.clients.get(name)?.receive(structuredClone(answer));
  }
}

const exec = (client: DbClient, sql: string) => client.perform({ kind: 'exec', sql });
const insert = (client: DbClient, value: string) =>
  client.perform({ kind: 'run', sql: 'INSERT INTO sales (value) VALUES (?)', params: [value] });

async function values(client: DbClient): Promise<unknown[]> {
  const sql = 'SELECT value FROM sales ORDER BY value';
  const table = await client.perform({ kind: 'select', sql, params: [], limit: Number.POSITIVE_INFINITY });
  return table.values.flat();
}

async function openWorld(): Promise<World> {
  const world = new World();
  await world.startWorker();
  await exec(world.client('first'), 'CREATE TABLE sales (value TEXT)');
  return world;
}

afterEach(() => vi.useRealTimers());

test('workers die one after another, and every write is what it was reported to be, once', async () => {
  const world = await openWorld();
  const done: string[] = [];
  let writing = true;

  async function sell(client: DbClient, name: string): Promise<void> {
    for (let sale = 100; sale < 150; sale += 1) {
      // Sale 102 is a single insert without a transaction, sale 100 two rows between BEGIN and
      // COMMIT. Both ways of committing have to survive a dead worker.
      const isAlone = sale % 3 === 0;
      const rows = isAlone ? [`${name}-${sale}`] : [`${name}-${sale}-a`, `${name}-${sale}-b`];
      try {
        if (!isAlone) await exec(client, 'BEGIN');
        for (const row of rows) await insert(client, row);
        if (!isAlone) await exec(client, 'COMMIT');
        done.push(...rows);
      } catch {
        // After a lost transaction the client rejects every call until this one, which it then
        // answers itself.
        await exec(client, 'ROLLBACK');
      }
    }
  }

  async function killWorkers(): Promise<void> {
    for (let round = 1; writing; round += 1) {
      // Waits 12 turns in round 1, 17 in round 2, 11 in round 3, so that workers die at different
      // points of an exchange.
      for (let turn = 0; turn < 7 + ((round * 5) % 11); turn += 1) await new Promise(setImmediate);
      world.killWorker();
      await world.startWorker();
    }
  }

  const killing = killWorkers();
  await Promise.all(['anna', 'ben', 'cleo'].map((name) => sell(world.client(name), name)));
  writing = false;
  await killing;

  // With no failures there would be 252 rows, 84 from each seller. The bound keeps the comparison
  // below from passing on a nearly empty table.
  expect(done.length).toBeGreaterThan(100);
  // A missing row would be a lost write, an extra one a write reported as failed, a double one a
  // call carried out twice.
  expect(await values(world.client('reader'))).toEqual(done.sort());
});

test('a transaction keeps the others waiting, and a dead tab gives it back undone', async () => {
  const world = await openWorld();
  const [anna, ben] = [world.client('anna'), world.client('ben')];
  await exec(anna, 'BEGIN');
  await insert(anna, 'half a sale');
  // Not awaited yet, as it can't be answered while Anna's transaction is open.
  const seen = values(ben);
  expect(await values(anna)).toEqual(['half a sale']);
  world.killClient('anna');
  expect(await seen).toEqual([]);
});

test('who waits too long for a transaction of another tab is told that the database is locked', async () => {
  const world = await openWorld();
  const [anna, ben] = [world.client('anna'), world.client('ben')];
  await exec(anna, 'BEGIN');
  // `setImmediate` stays real, or no message would arrive. The fake timers must be in place before
  // the host sets the one for Ben's call.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const refused = expect(insert(ben, 'late')).rejects.toMatchObject({ code: 5, message: 'database is locked' });
  await new Promise(setImmediate);
  await new Promise(setImmediate);
  vi.advanceTimersByTime(10_000);
  await refused;
  await exec(anna, 'COMMIT');
  // The refused insert has also left the queue, so Anna's commit doesn't set it going.
  expect(await values(ben)).toEqual([]);
});

test('a worker that wakes up leaves alone what its tab has reported as failed', async () => {
  const world = await openWorld();
  const [anna, ben] = [world.client('anna'), world.client('ben')];
  let wake = () => {};
  world.asleep = new Promise((resolve) => {
    wake = resolve;
  });
  const given = insert(anna, 'given up');
  const wanted = insert(ben, 'still wanted');
  // After this turn both clients have heard `ready` and sent their calls, which now lie with the
  // sleeping worker.
  await new Promise(setImmediate);
  anna.disconnect(new Error('no answer'));
  await expect(given).rejects.toThrow('no answer');
  // Both calls are now over 5 seconds old, so the host answers `late` instead of running them.
  // Ben's client sends its call again; Anna's no longer knows hers.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 20_000 });
  wake();
  expect(await wanted).toBe(1);
  expect(await values(ben)).toEqual(['still wanted']);
});

test('the settings of a connection follow their client, to the next worker too', async () => {
  const world = await openWorld();
  const [anna, ben] = [world.client('anna'), world.client('ben')];
  const foreignKeys = async (client: DbClient) =>
    (await client.perform({ kind: 'select', sql: 'PRAGMA foreign_keys', params: [], limit: 1 })).values.flat()[0];
  await exec(anna, 'PRAGMA foreign_keys = ON');
  await exec(ben, 'PRAGMA foreign_keys = OFF');
  // Both share one connection, so the host has to switch the setting between these two reads.
  expect([await foreignKeys(anna), await foreignKeys(ben)]).toEqual([1, 0]);
  world.killWorker();
  await world.startWorker();
  expect([await foreignKeys(ben), await foreignKeys(anna)]).toEqual([0, 1]);
});

test('nobody writes on into a file that another tab has deleted', async () => {
  const world = await openWorld();
  const [anna, ben] = [world.client('anna'), world.client('ben')];
  // Ben's `file-deleted` is posted before Anna's result, so his client already refuses the insert
  // below by itself.
  await anna.perform({ kind: 'delete-file' });
  await expect(insert(ben, 'into the old file')).rejects.toMatchObject({ code: 5 });
  // Joining makes the host open the file afresh, and the new one has no tables.
  const later = world.client('ben, opened anew');
  await expect(values(later)).rejects.toThrow('no such table');
});
