import { AsyncLocalStorage } from 'node:async_hooks';
import type { Script } from 'node:vm';
import type { MemoryDriver } from '@/db/driver/node';
import type { LocalDb, SqliteDriver, SqlRow } from '@/db/driver/types';
import type { Browser } from './browser';
import { type Computer, DB_FILE } from './computer';
import type { Fetch } from './network';
import type { Random } from './random';
import { createGlobals } from './surroundings';
import type { Timeline } from './timeline';

export type Till = typeof import('./till');

export interface DeviceOptions {
  name: string;
  computer: Computer;
  application: Script;
  disk: MemoryDriver;
  timeline: Timeline;
  random: Random;
  fetch: Fetch;
  log: (text: string) => void;
  /** For a tab: what it shares with the others, who have the same computer and files. */
  browser?: Browser;
}

/** The device's process ended in the middle of something. */
export class Crashed extends Error {
  override name = 'Crashed';
}

/** SQL's own "now" asks `Date.now`. Here it gets the clock of the device that runs the statement. */
const clocks = new AsyncLocalStorage<() => number>();
const machineNow = Date.now;
Date.now = () => clocks.getStore()?.() ?? machineNow();

/** One run of the application, from its start to the crash that ends it. */
class Process {
  isAlive = true;
  end = (): void => {};

  constructor(readonly reload: () => void) {
    this.ended.catch(() => {});
  }

  readonly ended = new Promise<never>((_, fail) => {
    this.end = () => {
      this.isAlive = false;
      fail(new Crashed('The device crashed.'));
    };
  });
}

/**
 * One device of the outlet. Its database and its settings last; the application runs in a process that may end at any
 * moment, and the next one begins with nothing in memory.
 */
export class Device {
  readonly name: string;
  readonly computer: Computer;

  private running: { process: Process; till: Till } | null = null;
  /** The process ends with so many more calls to the database or the network. */
  private callsLeft = Number.POSITIVE_INFINITY;

  constructor(private readonly options: DeviceOptions) {
    this.name = options.name;
    this.computer = options.computer;
    options.browser?.tabs.push(this);
  }

  get isOn(): boolean {
    return this.running !== null;
  }

  /** Starts the application: its own code, in surroundings made here. */
  async start(): Promise<void> {
    const process: Process = new Process(() => process === this.running?.process && this.crash({ isTabOnly: true }));
    this.running = { process, till: this.load(process) };
    await this.run((till) => till.start(this.openDisk(process)));
  }

  private load(process: Process): Till {
    const { application, timeline, random, fetch, log, browser } = this.options;
    const { computer } = this;
    const globals = createGlobals({
      timeline,
      random,
      log,
      settings: computer.settings,
      isAlive: () => process.isAlive,
      now: () => timeline.now + computer.clockOffsetMs,
      hasNetwork: () => computer.line !== 'no-network',
      page: browser && { browser, process },
      fetch: (url, init) =>
        this.callOutside(process, () => {
          const answer = fetch(url, init);
          this.countCall();
          return answer;
        }),
    });
    const module = { exports: {} };
    application.runInThisContext()(module, module.exports, globals);
    return module.exports as Till;
  }

  /** Does something at the till. Fails when the process ends meanwhile. */
  run<T>(work: (till: Till) => Promise<T>): Promise<T> {
    if (!this.running) return Promise.reject(new Crashed('The device is off.'));
    const { process, till } = this.running;
    return Promise.race([work(till), process.ended]);
  }

  crashAfter(calls: number): void {
    this.callsLeft = calls;
  }

  /**
   * Nothing that the process still had in mind happens. Its open transaction stays in the files as a crash leaves it.
   * A tab may also go alone.
   */
  crash({ isTabOnly = false } = {}): void {
    const { disk, browser } = this.options;
    if (!this.running) return;
    if (isTabOnly && browser) {
      const { process } = this.running;
      this.end('closes');
      void browser.leave(process);
      return;
    }
    disk.replaceFiles(disk.copyFiles());
    for (const tab of browser?.tabs ?? [this]) tab.end('crashes');
    browser?.restart();
  }

  private end(what: string): void {
    const { running } = this;
    if (!running) return;
    this.running = null;
    this.callsLeft = Number.POSITIVE_INFINITY;
    this.options.log(what);
    running.process.end();
  }

  async read(sql: string): Promise<SqlRow[]> {
    const { running, options } = this;
    const read = async () => {
      try {
        const db = await options.disk.open(DB_FILE);
        const rows = await db.getAllAsync(sql);
        await db.closeAsync();
        return rows;
      } catch (error) {
        // A crash closes every handle, this one too.
        throw running === this.running ? error : new Crashed('The device crashed.');
      }
    };
    return options.browser && running ? options.browser.inTurn(running.process, read) : read();
  }

  /** What the call does is done, but a process that has ended meanwhile gets no answer. */
  private callOutside<T>(process: Process, call: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      if (!process.isAlive) return;
      call().then(
        (answer) => process.isAlive && resolve(answer),
        (error) => process.isAlive && reject(error),
      );
    });
  }

  private countCall(): void {
    this.callsLeft -= 1;
    if (this.callsLeft <= 0) this.crash({ isTabOnly: this.options.random.chance(0.7) });
  }

  private openDisk(process: Process): SqliteDriver {
    const { disk, browser } = this.options;
    const now = () => this.options.timeline.now + this.computer.clockOffsetMs;
    const guard = <T>(call: () => Promise<T>) =>
      this.callOutside(process, async () => {
        const run = () => clocks.run(now, call);
        try {
          return await (browser ? browser.inTurn(process, run) : run());
        } finally {
          if (process.isAlive) this.countCall();
        }
      });
    const guarded = (db: LocalDb): LocalDb => ({
      execAsync: (sql) => guard(() => db.execAsync(sql)),
      runAsync: (sql, params) => guard(() => db.runAsync(sql, params)),
      getFirstAsync: (sql, params) => guard(() => db.getFirstAsync(sql, params)),
      getAllAsync: (sql, params) => guard(() => db.getAllAsync(sql, params)),
      runManyAsync: (statements) => guard(() => db.runManyAsync(statements)),
      runRowsAsync: (sql, rows) => guard(() => db.runRowsAsync(sql, rows)),
      isInTransactionAsync: () => guard(() => db.isInTransactionAsync()),
      closeAsync: () => guard(() => db.closeAsync()),
    });
    return {
      open: (name) => guard(async () => guarded(await disk.open(name))),
      deleteFile: (name) => guard(() => disk.deleteFile(name)),
    };
  }
}
