import type { Script } from 'node:vm';
import type { MemoryDriver } from '@/db/driver/node';
import type { LocalDb, SqliteDriver, SqlRow } from '@/db/driver/types';
import { createGlobals, type Outside } from './surroundings';

export type Till = typeof import('./till');

export interface DeviceOptions extends Omit<Outside, 'isAlive' | 'now' | 'hasNetwork' | 'settings'> {
  name: string;
  application: Script;
  disk: MemoryDriver;
}

const DB_FILE = 'qivo_pos.db';

/** The device's process ended in the middle of something. */
export class Crashed extends Error {
  override name = 'Crashed';
}

interface Process {
  till: Till;
  ended: Promise<never>;
  end: () => void;
}

/**
 * One device of the outlet. Its database and its settings last; the application runs in a process that may end at any
 * moment, and the next one begins with nothing in memory.
 */
export class Device {
  readonly name: string;
  /** How far its clock is ahead of the true time. */
  clockOffsetMs = 0;
  /** What the device says of its network. */
  hasNetwork = true;

  private process: Process | null = null;
  /** The process ends at so many more calls to the database or the network. */
  private callsLeft = Number.POSITIVE_INFINITY;
  private readonly settings = new Map<string, string>();

  constructor(private readonly options: DeviceOptions) {
    this.name = options.name;
  }

  get isOn(): boolean {
    return this.process !== null;
  }

  /** Starts the application: its own code, in surroundings made here. */
  async start(): Promise<void> {
    let end = () => {};
    const ended = new Promise<never>((_, fail) => {
      end = () => fail(new Crashed(`${this.name} crashed`));
    });
    ended.catch(() => {});
    let process: Process | null = null;
    const isAlive = () => process === null || process === this.process;
    const files = this.openDisk(isAlive);
    process = { till: this.load(isAlive), ended, end };
    this.process = process;
    await this.run((till) => till.start(files));
  }

  private load(isAlive: () => boolean): Till {
    const { options, settings } = this;
    const globals = createGlobals({
      ...options,
      isAlive,
      settings,
      now: () => options.timeline.now + this.clockOffsetMs,
      hasNetwork: () => this.hasNetwork,
      fetch: (url, init) => this.whileAlive(isAlive, () => options.fetch(url, init)),
    });
    const module = { exports: {} };
    options.application.runInThisContext()(module, module.exports, globals);
    return module.exports as Till;
  }

  /** Does something at the till. Fails when the process ends meanwhile. */
  run<T>(work: (till: Till) => Promise<T>): Promise<T> {
    const { process } = this;
    if (!process) return Promise.reject(new Crashed(`${this.name} is off`));
    return Promise.race([work(process.till), process.ended]);
  }

  crashAfter(calls: number): void {
    this.callsLeft = calls;
  }

  /** Nothing that the process still had in mind happens. Its open transaction stays in the files as a crash leaves it. */
  crash(): void {
    const { process, options } = this;
    if (!process) return;
    this.process = null;
    this.callsLeft = Number.POSITIVE_INFINITY;
    options.disk.replaceFiles(options.disk.copyFiles());
    options.log('crashes');
    process.end();
  }

  async read(sql: string): Promise<SqlRow[]> {
    const db = await this.options.disk.open(DB_FILE);
    const rows = await db.getAllAsync(sql);
    await db.closeAsync();
    return rows;
  }

  /** A call to the outside. What it does is done, but a process that has ended meanwhile gets no answer. */
  private whileAlive<T>(isAlive: () => boolean, call: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      if (!isAlive()) return;
      call().then(
        (answer) => isAlive() && resolve(answer),
        (error) => isAlive() && reject(error),
      );
      this.callsLeft -= 1;
      if (this.callsLeft <= 0) this.crash();
    });
  }

  private openDisk(isAlive: () => boolean): SqliteDriver {
    const { disk } = this.options;
    const guard = <T>(call: () => Promise<T>) => this.whileAlive(isAlive, call);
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
