/*
 * Elects the tab that leads and moves the leadership when tabs are hidden, shown, closed or crash.
 * `initialize` tries for the lock once, then opens the message channel, watches visibility and
 * starts the heartbeat; from then on these three lead to `tryBecomePrimary` or `yieldLeadership`.
 * Overlapping calls share the promise of the work that is under way. The lock is held as long as
 * the callback in `requestLock` is pending, and `releaseLock` ends that callback. `setStatus`
 * writes the record and tells the listeners. Work that waits compares `life` afterwards, because
 * `destroy` may have come in between.
 */
import { currentAppState, subscribeToAppState } from '../app/app-state';
import { letProcessEnd } from '../app/let-process-end';

/**
 * All tabs of a browser profile share one local database, and exactly one of them, the primary, talks to the server's
 * sync. The Web Lock decides who that is. The stored record and the messages only tell a tab when to try for it; both
 * are spoken by tabs of other versions too, so their names and forms are fixed.
 */
const LOCK_NAME = 'qivo-pos-primary-instance';
const CHANNEL_NAME = 'qivo-pos-instance-manager';
const RECORD_KEY = 'qivo-pos-primary-tab';

const HEARTBEAT_MS = 5000;
/**
 * Three beats. A record of exactly 15 000 ms still counts as alive, so a tab whose beats keep step
 * with the last write tries at 20 000 ms.
 */
const DEAD_AFTER_MS = 15_000;

export type TabStatus = 'checking' | 'primary' | 'secondary';

export interface LeadershipChange {
  status: TabStatus;
  previousStatus: TabStatus;
  /** This tab took over from another; the first election is no promotion. */
  promoted: boolean;
}

type MessageType = 'ping' | 'primary-alive' | 'leadership-released' | 'request-primary' | 'close-secondary';

interface InstanceMessage {
  type: MessageType;
  tabId: string;
  timestamp: number;
}

/** What a tab needs of its page. */
export interface TabPage {
  isHidden(): boolean;
  onVisibilityChange(listener: () => void): () => void;
  locks: Pick<LockManager, 'request'> | undefined;
  storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> | undefined;
}

/** Browsers that block a site's data refuse even the look at its storage. */
function pageStorage(): Storage | undefined {
  try {
    return globalThis.localStorage;
  } catch {
    return undefined;
  }
}

const openPage: TabPage = {
  isHidden: () => currentAppState() !== 'active',
  onVisibilityChange: subscribeToAppState,
  locks: globalThis.navigator?.locks,
  storage: pageStorage(),
};

export class SingleInstanceManager {
  private status: TabStatus = 'checking';
  /**
   * Tells this tab's own record and messages from those of others. The random part, up to nine
   * characters, parts tabs that open in the same millisecond.
   */
  private readonly tabId = `tab-${Date.now()}-${Math.random().toString(36).slice(2, 11)}`;

  private channel: BroadcastChannel | null = null;
  private heartbeat: ReturnType<typeof setInterval> | null = null;
  private stopWatchingPage: (() => void) | null = null;

  /** Ends the lock's callback, which frees the lock. Present while this tab holds it. */
  private releaseLock: (() => void) | null = null;
  /** Settles when the lock is free again, or was refused. */
  private lockRequest: Promise<void> | null = null;
  /**
   * Shared by all who ask meanwhile: a second request would find the lock held by this very tab
   * and be refused.
   */
  private acquiring: Promise<boolean> | null = null;
  private yielding: Promise<void> | null = null;
  private initializing: Promise<TabStatus> | null = null;
  /** Work that began before `destroy` must not take the lock or start a timer after it. */
  private life = 0;

  private readonly statusListeners = new Set<(status: TabStatus) => void>();
  private readonly leadershipListeners = new Set<(change: LeadershipChange) => void>();
  private readonly beforeYieldHandlers = new Set<() => Promise<unknown>>();

  constructor(private readonly page: TabPage = openPage) {
    console.info('[SingleInstance] Tab ID:', this.tabId);
  }

  getStatus(): TabStatus {
    return this.status;
  }

  isPrimary(): boolean {
    return this.status === 'primary';
  }

  addListener(listener: (status: TabStatus) => void): void {
    this.statusListeners.add(listener);
  }

  removeListener(listener: (status: TabStatus) => void): void {
    this.statusListeners.delete(listener);
  }

  onLeadershipChange(listener: (change: LeadershipChange) => void): () => void {
    this.leadershipListeners.add(listener);
    return () => {
      this.leadershipListeners.delete(listener);
    };
  }

  /** Handlers finish what only the primary may do before a hidden tab gives up its leadership. */
  registerBeforeYieldHandler(handler: () => Promise<unknown>): () => void {
    this.beforeYieldHandlers.add(handler);
    return () => {
      this.beforeYieldHandlers.delete(handler);
    };
  }

  /** The first election. Later calls give the status as it is. */
  initialize(): Promise<TabStatus> {
    if (this.status !== 'checking') return Promise.resolve(this.status);
    this.initializing ??= this.electFirst().finally(() => {
      this.initializing = null;
    });
    return this.initializing;
  }

  private async electFirst(): Promise<TabStatus> {
    console.info('[SingleInstance] Initializing...');
    const { life } = this;
    const hasLock = await this.tryAcquireLock();
    if (life !== this.life) return this.status;
    // Before the channel opens, so that no message meets a tab that is still `checking`.
    this.setStatus(hasLock ? 'primary' : 'secondary');
    this.openChannel();
    this.stopWatchingPage ??= this.page.onVisibilityChange(() => void this.onVisibilityChange());
    this.startHeartbeat();
    return this.status;
  }

  async tryBecomePrimary(): Promise<boolean> {
    if (this.status === 'checking') return (await this.initialize()) === 'primary';
    if (this.isPrimary()) {
      if (this.page.isHidden()) await this.yieldLeadership('visibility-hidden');
      return this.isPrimary();
    }
    const { life } = this;
    // The wait comes first, as `life` has to be compared after it. A lock that was won before
    // `destroy` has been freed there.
    if (!(await this.tryAcquireLock()) || life !== this.life) return false;
    // The tab may have hidden after the grant. `onHidden` leaves the lock alone as long as the
    // status is not `primary`, so it is freed here.
    if (this.page.isHidden()) {
      await this.yieldLeadership('hidden-during-acquire');
      return false;
    }
    this.setStatus('primary');
    return true;
  }

  private tryAcquireLock(): Promise<boolean> {
    if (this.page.isHidden()) return Promise.resolve(false);
    this.acquiring ??= this.requestLock().finally(() => {
      this.acquiring = null;
    });
    return this.acquiring;
  }

  private requestLock(): Promise<boolean> {
    const { locks } = this.page;
    if (!locks) {
      console.warn('[SingleInstance] Web Locks API not supported');
      // Without locks nothing can refuse, so each visible tab leads.
      return Promise.resolve(true);
    }
    const { life } = this;
    // One request gives two promises: this one answers at the grant, so that the election can go
    // on, while `lockRequest` stays open for as long as the lock is held.
    return new Promise((answer) => {
      const holdLock = async (lock: Lock | null) => {
        if (!lock) {
          console.info('[SingleInstance] Could not acquire lock immediately');
          return answer(false);
        }
        if (this.page.isHidden() || life !== this.life) {
          console.info('[SingleInstance] Tab hid before lock acquired — releasing lock');
          return answer(false);
        }
        console.info('[SingleInstance] Lock acquired - This is PRIMARY tab');
        const released = new Promise<void>((release) => {
          this.releaseLock = release;
        });
        // Only now, when `releaseLock` is set: whoever waited for the answer may want to free the
        // lock at once.
        answer(true);
        await released;
        console.info('[SingleInstance] Lock released');
      };
      // Asks without queuing: if another tab has the lock, the callback gets null, and a later
      // message, visibility change or heartbeat brings the next try.
      const request = locks
        .request(LOCK_NAME, { ifAvailable: true }, holdLock)
        .catch((error: unknown) => {
          console.warn('[SingleInstance] Lock acquisition error:', error);
          answer(false);
        })
        .then(() => {
          if (this.lockRequest === request) this.lockRequest = null;
        });
      this.lockRequest = request;
    });
  }

  /** Frees the lock, then lets the other tabs know. */
  yieldLeadership(reason = 'yield'): Promise<void> {
    // The lock is looked at besides the status, because a tab can hold or await it before it is
    // `primary`.
    if (!this.isPrimary() && !this.releaseLock && !this.lockRequest) return this.yielding ?? Promise.resolve();
    this.yielding ??= this.giveUpLeadership(reason).finally(() => {
      this.yielding = null;
    });
    return this.yielding;
  }

  private async giveUpLeadership(reason: string): Promise<void> {
    console.info('[SingleInstance] Yielding primary leadership:', reason);
    // Kept from before the change of status: a tab that did not lead has no leadership to
    // announce.
    const wasPrimary = this.isPrimary();
    // A lock that is being granted right now has its release handle only afterwards.
    await this.acquiring;
    this.dropLock();
    // The others ask without queuing, so a message sent before the lock is really free would get
    // them refused, and they would wait for a heartbeat.
    await this.lockRequest;
    this.removeOwnRecord();
    this.setStatus('secondary');
    if (wasPrimary) this.post('leadership-released');
  }

  private dropLock(): void {
    this.releaseLock?.();
    this.releaseLock = null;
  }

  requestCloseSecondaryTabs(): void {
    if (this.isPrimary()) this.post('close-secondary');
    else console.warn('[SingleInstance] Only primary tab can request close');
  }

  private setStatus(status: 'primary' | 'secondary'): void {
    const previousStatus = this.status;
    this.status = status;
    if (status === 'primary') this.writeRecord();
    // Two callers that shared one request can both arrive here. The second renews the record, but
    // the listeners hear of the change once.
    if (status === previousStatus) return;
    console.info(`[SingleInstance] ${status === 'primary' ? '✅ This tab is PRIMARY' : 'This tab is secondary'}`);
    for (const listener of [...this.statusListeners]) listener(status);
    // From `checking` to `primary` gives false, from `secondary` to `primary` true, also for a tab
    // that led before and was hidden.
    const change = { status, previousStatus, promoted: previousStatus === 'secondary' && status === 'primary' };
    for (const listener of [...this.leadershipListeners]) listener(change);
  }

  private openChannel(): void {
    if (this.channel) return;
    if (typeof BroadcastChannel === 'undefined') {
      console.warn('[SingleInstance] BroadcastChannel not supported');
      return;
    }
    this.channel = new BroadcastChannel(CHANNEL_NAME);
    this.channel.onmessage = (event: MessageEvent<InstanceMessage>) => this.onMessage(event.data);
    this.post('ping');
  }

  private post(type: MessageType): void {
    const message: InstanceMessage = { type, tabId: this.tabId, timestamp: Date.now() };
    try {
      this.channel?.postMessage(message);
    } catch (error) {
      console.warn('[SingleInstance] Could not post a message:', error);
    }
  }

  private onMessage({ type, tabId }: InstanceMessage): void {
    if (tabId === this.tabId) return;
    if (type === 'ping') {
      if (this.isPrimary() && !this.page.isHidden()) this.post('primary-alive');
      return;
    }
    // Nothing another tab says makes a primary step down; where there are no locks, several go on
    // leading side by side.
    if (this.isPrimary()) return;
    if (type === 'leadership-released' || type === 'request-primary') {
      // Several visible tabs may hear this at once. The lock goes to one of them, and the others
      // stay secondary.
      if (!this.page.isHidden()) void this.tryBecomePrimary();
      return;
    }
    if (type === 'close-secondary') {
      console.info('[SingleInstance] Primary asked this tab to stand down — keeping it open as secondary');
    }
    this.setStatus('secondary');
  }

  private startHeartbeat(): void {
    if (this.heartbeat) return;
    this.heartbeat = setInterval(() => void this.beat(), HEARTBEAT_MS);
    letProcessEnd(this.heartbeat);
  }

  private async beat(): Promise<void> {
    if (this.page.isHidden()) {
      // A primary can be hidden here if it hid before its visibility was watched.
      if (this.isPrimary()) await this.onHidden();
    } else if (this.isPrimary()) {
      this.post('primary-alive');
      this.writeRecord();
    } else {
      await this.checkPrimaryAlive();
    }
  }

  /** A tab that crashed leaves its record behind and its lock free. */
  private async checkPrimaryAlive(): Promise<void> {
    try {
      const record = this.readRecord();
      // The record only spares needless tries: even when it is too old, a lock that is still held
      // refuses this tab.
      if (record && Date.now() - record.timestamp <= DEAD_AFTER_MS) return;
      console.info(
        record
          ? '[SingleInstance] Primary tab appears dead, attempting takeover'
          : '[SingleInstance] No primary tab found, attempting to become primary',
      );
      await this.tryBecomePrimary();
    } catch (error) {
      console.warn('[SingleInstance] Error checking primary tab:', error);
    }
  }

  private async onVisibilityChange(): Promise<void> {
    if (this.page.isHidden()) await this.onHidden();
    else if (this.status === 'secondary') await this.tryBecomePrimary();
  }

  private async onHidden(): Promise<void> {
    for (const handler of [...this.beforeYieldHandlers]) {
      try {
        // One at a time, and before a primary gives up its lock, so that no other tab takes it
        // while they work.
        await handler();
      } catch (error) {
        console.warn('[SingleInstance] beforeYield handler failed', error);
      }
    }
    // Asked again, since the tab may have been shown while the handlers ran; then it goes on
    // leading.
    if (this.page.isHidden() && this.isPrimary()) await this.yieldLeadership('visibility-hidden');
  }

  private readRecord(): { tabId: string; timestamp: number } | null {
    // A missing record or storage reads as null. Text that can't be parsed throws, which both
    // callers catch.
    return JSON.parse(this.page.storage?.getItem(RECORD_KEY) ?? 'null');
  }

  private writeRecord(): void {
    try {
      this.page.storage?.setItem(RECORD_KEY, JSON.stringify({ tabId: this.tabId, timestamp: Date.now() }));
    } catch (error) {
      console.warn('[SingleInstance] Could not store primary tab ID', error);
    }
  }

  private removeOwnRecord(): void {
    try {
      // Another tab may have written its own since; without it the rest would take their primary
      // for gone.
      if (this.readRecord()?.tabId === this.tabId) this.page.storage?.removeItem(RECORD_KEY);
    } catch (error) {
      console.warn('[SingleInstance] Error clearing primary tab', error);
    }
  }

  /** Stops everything. A visible tab takes over at its next heartbeat. */
  destroy(): void {
    this.life += 1;
    if (this.heartbeat) clearInterval(this.heartbeat);
    this.heartbeat = null;
    this.stopWatchingPage?.();
    this.stopWatchingPage = null;
    this.channel?.close();
    this.channel = null;
    this.dropLock();
    this.lockRequest = null;
    this.acquiring = null;
    this.yielding = null;
    this.initializing = null;
    // Before the status is reset, which `isPrimary` reads. With the record gone, other tabs
    // needn't wait until it is too old.
    if (this.isPrimary()) this.removeOwnRecord();
    this.status = 'checking';
    this.statusListeners.clear();
    this.leadershipListeners.clear();
    this.beforeYieldHandlers.clear();
  }
}

let manager: SingleInstanceManager | null = null;

export function getSingleInstanceManager(): SingleInstanceManager {
  manager ??= new SingleInstanceManager();
  return manager;
}

export function initializeSingleInstance(): Promise<TabStatus> {
  return getSingleInstanceManager().initialize();
}

export function resetSingleInstanceManager(): void {
  manager?.destroy();
  // The next call makes a new manager with a new ID; listeners of the old one are not carried
  // over.
  manager = null;
}
