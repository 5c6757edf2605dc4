import type { MemoryDriver } from '@/db/driver/node';
import { type Computer, DB_FILE } from './computer';
import type { Device } from './device';
import type { Timeline } from './timeline';

/** A tab, as long as its page lives. */
export interface Page {
  readonly isAlive: boolean;
  /** The page loads anew. */
  reload(): void;
}

interface Channel {
  readonly page: Page;
  readonly name: string;
  hear(data: unknown): void;
}

type Grant = (lock: object | null) => unknown;

interface LockRequest {
  page: Page;
  isShared: boolean;
  grant: () => void;
}

/** An entry of the storage that another tab has written. */
interface StorageChange {
  key: string;
  oldValue: string | null;
  newValue: string | null;
}

type StorageListener = (change: StorageChange) => void;

const SOON_MS = 1;

/** What the tabs of one browser share besides the storage: messages, locks, and the file that one of them has the turn for. */
export class Browser {
  readonly tabs: Device[] = [];

  private readonly channels = new Set<Channel>();
  private readonly listeners = new Map<Page, Set<StorageListener>>();
  private readonly held = new Map<string, LockRequest[]>();
  private readonly queues = new Map<string, LockRequest[]>();

  private turn: Page | null = null;
  private underWay = 0;
  private begun = 0;
  private waiting: (() => void)[] = [];

  constructor(
    readonly computer: Computer,
    private readonly timeline: Timeline,
    private readonly disk: MemoryDriver,
  ) {}

  /** What a page finds as globals, besides those of every process. */
  globalsOf(page: Page): object {
    const browser = this;
    const on = (type: string, listener: StorageListener) => {
      if (type !== 'storage') return;
      const own = this.listeners.get(page) ?? new Set();
      this.listeners.set(page, own.add(listener));
    };
    const off = (_: string, listener: StorageListener) => this.listeners.get(page)?.delete(listener);
    const events = { addEventListener: on, removeEventListener: off };
    const location = { reload: () => page.reload(), href: 'http://till/', search: '', hash: '' };
    return {
      ...events,
      location,
      document: { visibilityState: 'visible', addEventListener() {}, removeEventListener() {} },
      BroadcastChannel: class implements Channel {
        readonly page = page;
        onmessage: ((event: { data: unknown }) => void) | null = null;
        private readonly heard = new Set<(event: { data: unknown }) => void>();

        constructor(readonly name: string) {
          browser.channels.add(this);
        }

        postMessage = (data: unknown) => browser.post(this, structuredClone(data));
        addEventListener = (_: string, listener: (event: { data: unknown }) => void) => void this.heard.add(listener);
        close = () => void browser.channels.delete(this);

        hear(data: unknown): void {
          this.onmessage?.({ data });
          for (const listener of this.heard) listener({ data });
        }
      },
    };
  }

  private post(from: Channel, data: unknown): void {
    if (!from.page.isAlive) return;
    this.timeline.after(SOON_MS, () => {
      for (const channel of [...this.channels])
        if (channel !== from && channel.name === from.name && channel.page.isAlive) channel.hear(data);
    });
  }

  /** Every other tab hears of it. */
  tellStored(by: Page, change: StorageChange): void {
    this.timeline.after(SOON_MS, () => {
      for (const [page, listeners] of this.listeners) {
        if (page !== by && page.isAlive) for (const listener of [...listeners]) listener(change);
      }
    });
  }

  locksOf(page: Page) {
    return {
      request: (
        name: string,
        ...rest: [Grant] | [{ mode?: string; ifAvailable?: boolean }, Grant]
      ): Promise<unknown> => {
        const [options, work] = rest.length === 1 ? [{}, rest[0]] : rest;
        // What a closed tab still had in mind would keep the lock for good.
        if (!page.isAlive) return new Promise(() => {});
        return new Promise((resolve, reject) => {
          const request: LockRequest = {
            page,
            isShared: options.mode === 'shared',
            grant: () => {
              const done = () => this.release(name, request);
              const result = Promise.resolve().then(() => work({ name }));
              result.then(done, done);
              result.then(resolve, reject);
            },
          };
          const queue = this.queues.get(name) ?? [];
          this.queues.set(name, queue);
          if (options.ifAvailable && !this.isFree(name, request))
            return void Promise.resolve(work(null)).then(resolve, reject);
          queue.push(request);
          this.grantNext(name);
        });
      },
    };
  }

  private isFree(name: string, { isShared }: LockRequest): boolean {
    const held = this.held.get(name) ?? [];
    return held.length === 0 || (isShared && held.every((other) => other.isShared));
  }

  private grantNext(name: string): void {
    const queue = this.queues.get(name) ?? [];
    for (let next = queue[0]; next && this.isFree(name, next); next = queue[0]) {
      queue.shift();
      this.held.set(name, [...(this.held.get(name) ?? []), next]);
      next.grant();
    }
  }

  private release(name: string, request: LockRequest): void {
    const held = this.held.get(name) ?? [];
    if (!held.includes(request)) return;
    this.held.set(
      name,
      held.filter((other) => other !== request),
    );
    this.grantNext(name);
  }

  /** A call to the database. While another tab is in a transaction it waits. */
  async inTurn<T>(page: Page, call: () => Promise<T>): Promise<T> {
    while (this.turn !== null && this.turn !== page) await new Promise<void>((wake) => this.waiting.push(wake));
    // Whoever closed the tab meanwhile wants nothing any more.
    if (!page.isAlive) return new Promise(() => {});
    this.turn = page;
    this.underWay += 1;
    this.begun += 1;
    try {
      return await call();
    } finally {
      // A tab that died has given the turn back already.
      if (this.turn === page) {
        this.underWay -= 1;
        await this.passUnlessBusy();
      }
    }
  }

  private async passUnlessBusy(): Promise<void> {
    const { begun } = this;
    // A computer that goes down closes the file, and has passed the turn on by then.
    const isInTransaction = () =>
      this.isInTransaction().catch((error) => {
        if (begun === this.begun) throw error;
        return true;
      });
    const isBusy = this.underWay > 0 || (await isInTransaction());
    // Whoever has the turn may have gone on meanwhile, and sees to it then.
    if (!isBusy && begun === this.begun) this.pass();
  }

  private async isInTransaction(): Promise<boolean> {
    const db = await this.disk.open(DB_FILE);
    const isIn = await db.isInTransactionAsync();
    await db.closeAsync();
    return isIn;
  }

  private pass(): void {
    this.begun += 1;
    this.turn = null;
    for (const wake of this.waiting.splice(0)) wake();
  }

  /** The whole computer went down, and all tabs with it. */
  restart(): void {
    for (const shared of [this.channels, this.listeners, this.held, this.queues]) shared.clear();
    this.underWay = 0;
    this.pass();
  }

  /** A tab that dies gives back its locks, and its transaction is rolled back. */
  async leave(page: Page): Promise<void> {
    this.listeners.delete(page);
    for (const channel of [...this.channels]) if (channel.page === page) this.channels.delete(channel);
    for (const [name, queue] of this.queues) {
      const others = queue.filter((request) => request.page !== page);
      queue.splice(0, queue.length, ...others);
      for (const request of this.held.get(name) ?? []) if (request.page === page) this.release(name, request);
    }
    if (this.turn !== page) return;
    // Nobody has the turn before all is as it was.
    const nobody: Page = { isAlive: false, reload() {} };
    this.turn = nobody;
    const db = await this.disk.open(DB_FILE);
    const isLeftOpen = await db.isInTransactionAsync();
    if (this.turn !== nobody) return;
    if (isLeftOpen) await db.execAsync('ROLLBACK');
    await db.closeAsync();
    this.underWay = 0;
    this.pass();
  }
}
