import { isAnswered } from './net-reach';

/** One report of the platform about the device's connection; null where it can't tell. */
export interface NetworkSnapshot {
  isConnected: boolean | null;
  isInternetReachable: boolean | null;
  /** "wifi", "cellular", "none", …; "unknown" when not told. */
  type: string;
}

/** How the platform finds out whether a connection leads anywhere. Some platforms know without asking. */
export interface ReachabilitySettings {
  /** Without an address the platform's own is used, or none. */
  url: string | null;
  isReached(status: number): boolean;
  intervalWhileReachedMs: number;
  intervalWhileNotReachedMs: number;
  timeoutMs: number;
}

export interface NetInfoService {
  configure(settings: ReachabilitySettings): void;
  fetch(): Promise<NetworkSnapshot>;
  /** Finds out now whether the connection still leads anywhere, as something has just failed. */
  recheck(): void;
  /** Reports every change until the returned function is called. */
  subscribe(listener: (snapshot: NetworkSnapshot) => void): () => void;
}

interface ConnectionFacts extends Partial<EventTarget> {
  type?: string;
}

const facts = () => (globalThis.navigator ?? {}) as { onLine?: boolean; connection?: ConnectionFacts };

/**
 * Browsers only know whether there is a network at all: a Wi-Fi whose internet is down still counts as "on line". So
 * while somebody listens, the given address is asked from time to time.
 */
export function createBrowserNetInfo(page: Pick<EventTarget, 'addEventListener' | 'removeEventListener'> | null) {
  const listeners = new Set<(snapshot: NetworkSnapshot) => void>();
  let settings: ReachabilitySettings | null = null;
  let isInternetReachable: boolean | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Tells the check that is current from one that was overtaken by a change of the network. */
  let round = 0;

  function snapshot(): NetworkSnapshot {
    const { onLine, connection } = facts();
    if (onLine === undefined) return { isConnected: null, isInternetReachable: null, type: 'unknown' };
    if (!onLine) return { isConnected: false, isInternetReachable: false, type: 'none' };
    return { isConnected: true, isInternetReachable, type: connection?.type ?? 'unknown' };
  }

  function report(): void {
    const current = snapshot();
    for (const listener of [...listeners]) listener(current);
  }

  async function check(): Promise<void> {
    if (!settings?.url || !facts().onLine) return;
    const current = round;
    const reached = await isAnswered(settings);
    if (current !== round) return;
    const changed = reached !== isInternetReachable;
    isInternetReachable = reached;
    timer = setTimeout(check, reached ? settings.intervalWhileReachedMs : settings.intervalWhileNotReachedMs);
    if (changed) report();
  }

  function stopChecks(): void {
    round += 1;
    clearTimeout(timer);
    isInternetReachable = null;
  }

  function onNetworkChange(): void {
    stopChecks();
    report();
    void check();
  }

  const service: NetInfoService = {
    configure(next) {
      settings = next;
    },
    fetch: async () => snapshot(),
    recheck() {
      if (listeners.size === 0) return;
      round += 1;
      clearTimeout(timer);
      void check();
    },
    subscribe(listener) {
      if (listeners.size === 0) {
        page?.addEventListener('online', onNetworkChange);
        page?.addEventListener('offline', onNetworkChange);
        void check();
      }
      listeners.add(listener);
      return () => {
        if (!listeners.delete(listener) || listeners.size > 0) return;
        page?.removeEventListener('online', onNetworkChange);
        page?.removeEventListener('offline', onNetworkChange);
        stopChecks();
      };
    },
  };
  return service;
}

export const netInfo = createBrowserNetInfo(typeof window === 'undefined' ? null : window);
