/*
 * Tests the local database, its locks between tabs and its text files in a real browser. Tests
 * open tabs on a bare page, run code there through the globals it provides, and crash, freeze or
 * kill what they need to. Pages send word back through an exposed function that fills one list in
 * the test process, and the helpers at the end wait on that list. Each database file is named by
 * its test, and tabs that open the same name share it.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { BrowserContext, Page } from '@playwright/test';
import { BARE_PAGE, buildBarePage, startBareBrowser } from './bare-page';
import { expect, test } from './fixtures';

/** The database of the browser in a real one, where tabs and the browser itself are killed while they write. */

test.describe.configure({ mode: 'parallel' });

let folder: string;
/**
 * The test that kills the browser puts a new one here, so helpers must read this at each call and
 * not keep a copy.
 */
let context: BrowserContext;

// In parallel mode Playwright can spread these tests over several worker processes. Each runs this
// hook for itself and so has its own folder, browser and list of reports.
test.beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'pos-database-'));
  await buildBarePage('e2e/database-page.ts', folder);
  context = await startBrowser();
});

// A closed page gives up its locks, which matters because two tests use the same file name and the
// same exclusive lock.
test.afterEach(async () => {
  const tabs = context.pages().filter((page) => page.url().startsWith('http'));
  await Promise.all(tabs.map((tab) => tab.close()));
});

test.afterAll(async () => {
  await context.close();
  rmSync(folder, { recursive: true, force: true });
});

test('three tabs sell while one after another dies, and every reported sale is there once', async () => {
  const tabs = await Promise.all([openTab('sales'), openTab('sales'), openTab('sales')]);
  await tabs[0]?.evaluate(() => db.execAsync('CREATE TABLE sales (value TEXT, part TEXT)'));
  const selling = tabs.map(startSelling);

  for (const victim of ['the owner', 'another tab', 'the owner']) {
    await moreReports(30);
    // Picks the tab with the worker, or else the first one without.
    const index = tabs.findIndex((tab) => isOwner(tab) === (victim === 'the owner'));
    const [dying] = tabs.splice(index, 1);
    if (!dying) throw new Error(`${victim} is missing`);
    await crash(dying);
    const diedAt = Date.now();
    await moreReports(1);
    console.log(`  the next sale came ${Date.now() - diedAt} ms after ${victim} died`);
    // A fresh tab takes the place of the dead one, so three are selling again before the next
    // dies.
    const next = await openTab('sales');
    selling.push(startSelling(next));
    tabs.push(next);
  }
  // The flag ends each loop after its current sale, and waiting for the loops makes sure that
  // nothing is still being written when the rows are read.
  await Promise.all(tabs.map((tab) => tab.evaluate(stopSelling)));
  await Promise.all(selling);

  // Joins the parts of each sale in sorted order. A full sale gives "line,payment", a torn one
  // just "line", and one written twice "whole,whole", so two allowed texts cover both completeness
  // and duplicates.
  const rows = await tabs[0]?.evaluate(() =>
    db.getAllAsync<{ value: string; parts: string }>(
      'SELECT value, group_concat(part) AS parts FROM (SELECT * FROM sales ORDER BY part) GROUP BY value',
    ),
  );
  const kept = new Map(rows?.map(({ value, parts }) => [value, parts]));
  expect([...new Set(kept.values())].sort()).toEqual(['line,payment', 'whole']);
  // Checked in one direction only: a tab may die after its commit but before its report, which
  // leaves a kept sale that nobody reported.
  expect(reported.filter((value) => !kept.has(value))).toEqual([]);
});

test('a tab that dies inside a transaction leaves nothing of it, and the others go on', async () => {
  let other = await openTab('half');
  for (const victim of ['the owner', 'another tab']) {
    let dying = await openTab('half');
    // Swaps the two when the new tab has the wrong role. Either way the survivor ends up in
    // "other" for the next round.
    if (isOwner(dying) !== (victim === 'the owner')) [dying, other] = [other, dying];
    await dying.evaluate(async () => {
      await db.execAsync('CREATE TABLE IF NOT EXISTS half (value TEXT)');
      await db.execAsync('BEGIN');
      await db.runAsync('INSERT INTO half VALUES (?)', ['never committed']);
    });
    // Asked while the transaction is still open and awaited after the crash, so the two seconds
    // include any time it spends waiting for the dead tab.
    const count = other.evaluate(() => db.getFirstAsync('SELECT count(*) AS n FROM half'));
    const diedAt = Date.now();
    await crash(dying);
    expect(await count).toEqual({ n: 0 });
    expect(Date.now() - diedAt).toBeLessThan(2000);
  }
});

test('the browser is killed while it writes, and keeps all of a transaction or nothing', async () => {
  let tab = await openTab('import');
  await tab.evaluate(() => db.execAsync('CREATE TABLE items (batch TEXT, number INTEGER)'));
  for (const rowsBeforeKill of [4000, 20_000]) {
    const batch = `killed after ${rowsBeforeKill}`;
    const written = reportOf(`${batch}: ${rowsBeforeKill}`);
    // Not awaited, since the browser is to die in the middle of it; the error this causes is
    // expected.
    tab.evaluate(importItems, batch).catch(() => {});
    await written;
    await killBrowser();
    context = await startBrowser();
    tab = await openTab('import');
    expect(await tab.evaluate(() => db.getFirstAsync('PRAGMA integrity_check'))).toEqual({ integrity_check: 'ok' });
    const count = await tab.evaluate(
      (name) => db.getFirstAsync<{ n: number }>('SELECT count(*) AS n FROM items WHERE batch = ?', [name]),
      batch,
    );
    console.log(`  ${batch} of 20000 rows: ${count?.n} kept`);
    // The first kill comes when at least 4000 rows are in, the second when all are but the commit
    // may or may not be through. Hence both counts are right, and anything between them would be
    // half a transaction.
    expect([0, 20_000]).toContain(count?.n);
  }
});

test('a worker that ends while its page lives is replaced', async () => {
  const tab = await openTab('restart');
  await tab.evaluate(() => db.execAsync('CREATE TABLE visits (number INTEGER)'));
  const [worker] = tab.workers();
  // The worker ends itself, so the call into it may fail instead of returning.
  await worker?.evaluate(() => self.close()).catch(() => {});
  expect(await tab.evaluate(() => db.runAsync('INSERT INTO visits VALUES (1)'))).toEqual({ changes: 1 });
});

test('a full disk refuses the write, says so, and harms nothing', async () => {
  const tab = await openTab('full');
  await tab.evaluate(() => db.execAsync('CREATE TABLE photos (bytes BLOB)'));
  const session = await context.newCDPSession(tab);
  // Called without a size, it lifts the override again.
  const limit = (quotaSize?: number) =>
    session.send('Storage.overrideQuotaForOrigin', { origin: 'http://localhost', quotaSize });
  const add = () =>
    tab.evaluate(() =>
      db.runAsync('INSERT INTO photos VALUES (zeroblob(8000000))').then(
        () => 'written',
        (error) => `${error.code} ${error.message}`,
      ),
    );
  // One million bytes cannot hold the blob of eight million.
  await limit(1_000_000);
  expect(await add()).toMatch(/^13 This device has no room left.*\(quota exceeded\)$/);
  await limit();
  expect(await add()).toBe('written');
  expect(await tab.evaluate(() => db.getFirstAsync('PRAGMA integrity_check'))).toEqual({ integrity_check: 'ok' });
});

test('an owner that sleeps is named as the reason, and serves again when it wakes', async () => {
  const owner = await openTab('sleep');
  const other = await openTab('sleep');
  await other.evaluate(async () => {
    const wait = window.setTimeout;
    // Timers in this tab run out twenty times sooner: a wait of ten seconds takes half a second,
    // and so can end while the owner sleeps for one and a half.
    Object.assign(window, { setTimeout: (work: () => void, ms: number) => wait(work, ms / 20) });
    db = await driver.open('sleep.db');
  });
  const isAsleep = reportOf('asleep');
  void owner.evaluate(sleep);
  await isAsleep;
  // Turns success and failure alike into text. An answer of one row reads "[object Object]", which
  // is what the poll below waits for.
  const read = () => other.evaluate(() => db.getAllAsync('SELECT 1').then(String, (error: Error) => error.message));
  expect(await read()).toContain('Another Vesk POS window keeps the local data and does not answer.');
  await expect.poll(read).toBe('[object Object]');
});

test('a frozen tab leaves file and turn to the others, and serves again only when it wakes up', async () => {
  const frozen = await openTab('frozen');
  let other = await openTab('frozen');
  const count = () => db.getFirstAsync<{ n: number }>('SELECT count(*) AS n FROM sales').then((row) => row?.n);
  await frozen.evaluate(async () => {
    await db.execAsync('CREATE TABLE sales (value TEXT)');
    await db.runAsync('INSERT INTO sales VALUES (?)', ['whole']);
  });
  await frozen.evaluate(tell, 'freeze');
  // The other tab can read the row and has become the owner, so the first gave up the file on
  // freezing.
  expect(await other.evaluate(count)).toBe(1);
  expect(isOwner(other)).toBe(true);

  await frozen.evaluate(async () => {
    await db.execAsync('BEGIN');
    await db.runAsync('INSERT INTO sales VALUES (?)', ['half']);
  });
  await frozen.evaluate(tell, 'freeze');
  // Still one row: the open transaction was dropped with the freeze, and did not keep the other
  // tab waiting.
  expect(await other.evaluate(count)).toBe(1);
  // The commit must fail, as its transaction is gone. The rollback then clears the state in this
  // tab before the message is returned.
  const rest = () => db.execAsync('COMMIT').catch((error) => db.execAsync('ROLLBACK').then(() => error.message));
  expect(await frozen.evaluate(rest)).toContain('nothing of it was saved');

  await crash(other);
  // What another tab says still reaches it.
  const reading = frozen.evaluate(count);
  // With the owner dead, the frozen tab does not step in; its pending read is answered by this new
  // tab.
  other = await openTab('frozen');
  expect([isOwner(other), await reading]).toEqual([true, 1]);
  await other.close();
  await frozen.evaluate(tell, 'resume');
  expect([await frozen.evaluate(count), isOwner(frozen)]).toEqual([1, true]);
});

test('a tab that holds the file keeps the others out until it dies', async () => {
  const holder = await openTab('hold');
  const other = await openTab('hold');
  await other.waitForFunction(() => crossTab.fileHeldElsewhere() === null);
  // The call gives back a function that releases the file. It is dropped here, so only the death
  // of the tab ends the hold.
  await holder.evaluate(async () => void (await crossTab.holdFileAcrossTabs()));
  await other.waitForFunction(() => crossTab.fileHeldElsewhere() !== null);
  expect(await holder.evaluate(() => crossTab.fileHeldElsewhere())).toBe(null);
  // While the file is held the result is a promise that settles on release. It is taken before the
  // crash, and asked once more after it settles.
  const isFree = other.evaluate(() => crossTab.fileHeldElsewhere()?.then(() => crossTab.fileHeldElsewhere()));
  await crash(holder);
  expect(await isFree).toBe(null);
});

test('a frozen tab doesn’t ask for the lock of a held file, which it would keep', async () => {
  const frozen = await openTab('hold');
  const holder = await openTab('hold');
  await frozen.waitForFunction(() => crossTab.fileHeldElsewhere() === null);
  await frozen.evaluate(tell, 'freeze');
  // Holds the file and releases it at once. The frozen tab goes on seeing it as held, because it
  // would have to ask for the lock to learn otherwise.
  await holder.evaluate(async () => (await crossTab.holdFileAcrossTabs())());
  await frozen.waitForFunction(() => crossTab.fileHeldElsewhere() !== null);
  const asked = () => holder.evaluate(locksNamed, 'pos-db-exclusive');
  expect(await asked()).toEqual([]);
  await frozen.evaluate(tell, 'resume');
  await frozen.waitForFunction(() => crossTab.fileHeldElsewhere() === null);

  // It may also have asked before it froze.
  await holder.evaluate(async () => void (await crossTab.holdFileAcrossTabs()));
  await frozen.waitForFunction(() => crossTab.fileHeldElsewhere() !== null);
  await frozen.evaluate(tell, 'freeze');
  // Only the holder's lock is left, so the freeze also withdrew a request that was already
  // waiting.
  await expect.poll(asked).toEqual(['exclusive']);
  await frozen.evaluate(tell, 'resume');
  // Awake again, the tab queues for a shared lock behind the exclusive one.
  await expect.poll(asked).toEqual(['exclusive', 'shared']);
  await crash(holder);
  await frozen.waitForFunction(() => crossTab.fileHeldElsewhere() === null);
});

test('a frozen tab keeps no other from a list that they share', async () => {
  const frozen = await openTab('list');
  const other = await openTab('list');
  await frozen.evaluate(async () => {
    keys.onKeysChangedElsewhere(['list'], () => {
      document.title = 'heard';
      void keys.withSharedKeys('list', async () => {});
    });
    // The browser stops its timers amid the moment for which the lock outlasts a change.
    Object.assign(window, { setTimeout: () => 0 });
    await keys.withSharedKeys('list', async () => {});
  });
  const asked = () => other.evaluate(locksNamed, 'list');
  // With its timer disabled the tab still has the lock after its change; only the freeze makes it
  // let go.
  expect(await asked()).toEqual(['exclusive']);
  await frozen.evaluate(tell, 'freeze');
  await expect.poll(asked).toEqual([]);
  await other.evaluate(() => {
    const change = async () => {
      localStorage.setItem('list', 'changed');
      // Never settles, so this tab keeps the lock for the rest of the test.
      await new Promise(() => {});
    };
    void keys.withSharedKeys('list', change);
  });
  await frozen.waitForFunction(() => document.title === 'heard');
  // The frozen tab heard of the change and wanted the list too, but only the other tab's lock
  // exists. Its own request shows up after it resumes.
  expect(await asked()).toEqual(['exclusive']);
  await frozen.evaluate(tell, 'resume');
  await expect.poll(asked).toEqual(['exclusive', 'exclusive']);
});

test('texts from before the browser let pages write files are still there after its update', async () => {
  const tab = await openTab('texts');
  const read = await tab.evaluate(async () => {
    const [photo, backup, log] = ['photo', 'backup', 'log'].map((name) => files.textFile('documents', name));
    const file = FileSystemFileHandle.prototype;
    const update = { createWritable: file.createWritable };
    // Without this method the texts must be written in another way, as in a browser that lacks it.
    // It is put back before the same files are read, replaced and extended.
    Reflect.deleteProperty(file, 'createWritable');
    for (const name of ['photo', 'backup', 'log']) await files.textFile('documents', name).write(`old ${name}`);
    Object.assign(file, update);
    await backup?.write('new backup');
    await log?.append(', new line');
    const kept = [await photo?.read(), await photo?.size(), await backup?.read(), await log?.read()];
    await photo?.remove();
    return [...kept, await photo?.read()];
  });
  expect(read).toEqual(['old photo', 9, 'new backup', 'old log, new line', null]);
});

test('one row is written within milliseconds', async () => {
  const tab = await openTab('speed');
  const times = await tab.evaluate(async () => {
    await db.execAsync('CREATE TABLE lines (number INTEGER)');
    const all: number[] = [];
    for (let line = 0; line < 100; line += 1) {
      const start = performance.now();
      await db.runAsync('INSERT INTO lines VALUES (?)', [line]);
      all.push(performance.now() - start);
    }
    // Needs the comparison by number, as the default order is by text and puts 10 before 9.
    return all.sort((a, b) => a - b);
  });
  console.log(
    `  half of the writes took less than ${times[50]?.toFixed(1)} ms, all less than ${times[99]?.toFixed(1)} ms`,
  );
  // Bounds the middle of a hundred sorted times, so a few slow writes do not fail the test.
  expect(times[50]).toBeLessThan(50);
});

/**
 * Sends the event alone: the page's code keeps running, so a "frozen" tab can still be questioned.
 * Like the other functions passed to evaluate, it travels as source text and can use only its
 * argument and what the page has.
 */
const tell = (event: string) => document.dispatchEvent(new Event(event));

/** How all tabs hold such a lock, and then how they wait for it. */
async function locksNamed(wanted: string): Promise<(LockMode | undefined)[]> {
  const { held = [], pending = [] } = await navigator.locks.query();
  return [...held, ...pending].flatMap(({ name, mode }) => (name === wanted ? [mode] : []));
}

/** Twenty thousand rows in one transaction, with word of each lot. */
async function importItems(batch: string): Promise<void> {
  await db.execAsync('BEGIN');
  for (let start = 0; start < 20_000; start += 1000) {
    const rows = Array.from({ length: 1000 }, (_, index) => [batch, start + index]);
    await db.runRowsAsync('INSERT INTO items (batch, number) VALUES (?, ?)', rows);
    // Not awaited, so writing goes on while the word travels, and more rows may be in by the time
    // it is heard.
    void report(`${batch}: ${start + 1000}`);
  }
  await db.execAsync('COMMIT');
}

/** Neither the worker nor its page answers for a while, as when the browser puts the tab to sleep. */
async function sleep(): Promise<void> {
  // Keeps the worker busy with a long count; it is not awaited, because the page has to block as
  // well.
  void db.getAllAsync(
    'WITH RECURSIVE steps(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM steps LIMIT 7000000) SELECT max(n) FROM steps',
  );
  // Must get out before the loop, which stops everything else on the page.
  await report('asleep');
  const end = Date.now() + 1500;
  while (Date.now() < end);
}

/** Settles when the tab has stopped, or died. */
function startSelling(tab: Page): Promise<void> {
  return tab.evaluate(sell).catch(() => {});
}

async function sell(): Promise<void> {
  const add = (value: string, part: string) =>
    db.runAsync('INSERT INTO sales (value, part) VALUES (?, ?)', [value, part]);
  for (let sale = 0; !globalThis.closing; sale += 1) {
    const value = crypto.randomUUID();
    try {
      // Even sales, the first included, are two rows in a transaction; odd ones are a single row
      // without one.
      if (sale % 2) {
        await add(value, 'whole');
      } else {
        await db.execAsync('BEGIN');
        await add(value, 'line');
        await add(value, 'payment');
        await db.execAsync('COMMIT');
      }
      // Reported only after the write has succeeded, so every value in the list must be found in
      // the table.
      await report(value);
    } catch {
      // Fails harmlessly when no transaction is open. The sale is not tried again; the next one
      // gets a new id, so this loop never writes a value twice.
      await db.execAsync('ROLLBACK').catch(() => {});
    }
  }
}

function stopSelling(): void {
  globalThis.closing = true;
}

/**
 * Grows for as long as the process lives and is shared by its tests, so a text waited for by name
 * must be unique to its test.
 */
const reported: string[] = [];
/**
 * Holds one listener: a new wait replaces the one before, so waits must follow each other and not
 * overlap.
 */
let onReport = () => {};

/** Settles after so many more sales have been reported as done. */
function moreReports(count: number): Promise<void> {
  // Counts from now: with 12 reported and 30 asked for, it settles at 42.
  const wanted = reported.length + count;
  return new Promise((resolve) => {
    onReport = () => {
      if (reported.length >= wanted) resolve();
    };
  });
}

async function reportOf(value: string): Promise<void> {
  // Looks at the list first, so a report that came before the call counts too.
  while (!reported.includes(value)) await moreReports(1);
}

async function startBrowser(): Promise<BrowserContext> {
  // The same folder is used each time, which is how a browser started after the kill finds the
  // data of the last one.
  const started = await startBareBrowser(folder);
  await started.exposeFunction('report', (value: string) => {
    reported.push(value);
    onReport();
  });
  return started;
}

async function openTab(file: string): Promise<Page> {
  const tab = await context.newPage();
  await tab.goto(BARE_PAGE);
  await tab.evaluate(async (name) => {
    globalThis.db = await driver.open(`${name}.db`);
  }, file);
  return tab;
}

/** The tab that runs the one worker. */
const isOwner = (tab: Page) => tab.workers().length > 0;

async function crash(tab: Page): Promise<void> {
  // Set up before the tab is sent to its death, so that the crash cannot be missed; the navigation
  // itself never completes and its error is ignored.
  const crashed = tab.waitForEvent('crash');
  tab.goto('chrome://kill').catch(() => {});
  await crashed;
}

/** The end that a power cut or the task manager gives it. */
async function killBrowser(): Promise<void> {
  const session = await context.browser()?.newBrowserCDPSession();
  const processes = (await session?.send('SystemInfo.getProcessInfo'))?.processInfo ?? [];
  const main = processes.find(({ type }) => type === 'browser');
  if (!main) throw new Error('the process of the browser is not known');
  const closed = context.waitForEvent('close');
  // This signal cannot be caught, so the browser gets no chance to finish or flush its writes.
  // Waiting for the close keeps the caller from starting the next one too early.
  process.kill(main.id, 'SIGKILL');
  await closed;
}
