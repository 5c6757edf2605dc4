import { type NetworkSnapshot, netInfo } from '@/platform/net-info';
import { healthUrl, type ProbeAnswer, probeHealth, probeWith } from './probe';
import { currentStatus, FRESH_MS, isKnownOnline, isWithoutInternet, type NetworkStatus, nothingKnown } from './status';

export { type NetworkStatus, networkStateToStatus } from './status';

/**
 * Whether the server can be reached now: what the device says about its connection, joined with what the application
 * itself has lately seen of the server. One state for the whole process.
 */

/** How long screens hold a drop to offline before they show it. */
export const OFFLINE_CHROME_HOLD_MS = 3000;

const RECHECK_REACHED_MS = 20_000; // below the freshness, so a server that answers keeps the status online
const RECHECK_PAUSE_MS = 2000;
const RECHECK_BACKOFF_MS = [5000, 10_000, 20_000, 30_000];

export interface IsOnlineOptions {
  forceProbe?: boolean;
  /** Asked in place of the health endpoint; may answer `{reachable, status, serverDegraded}`. */
  verifyApi?: () => unknown;
}

type Listener = (status: NetworkStatus) => void;

let knowledge = nothingKnown();
let socketConnected = false;
let answersHeard = 0;
/** The device lost its network after the socket's last word, which may be half a minute behind. */
let isSocketDoubted = false;
let socketProvider: (() => boolean) | null = null;
let probeInFlight: Promise<boolean> | null = null;
let recheckTimer: ReturnType<typeof setTimeout> | null = null;
let recheckFailures = 0;
let askedDeviceAt = 0;
let lastSignature: string | null = null;
let endServiceSubscription: (() => void) | null = null;
const listeners = new Set<Listener>();

function isSocketConnected(): boolean {
  if (isSocketDoubted) return false;
  try {
    return socketProvider ? socketProvider() : socketConnected;
  } catch {
    return socketConnected;
  }
}

export function getCachedNetworkStatus(): NetworkStatus {
  return currentStatus(knowledge, isSocketConnected, Date.now());
}

/** How many answers of the server this process has had, by which somebody can tell whether it was silent meanwhile. */
export const serverAnswerCount = (): number => answersHeard;

export async function isOnline(options: IsOnlineOptions = {}): Promise<boolean> {
  try {
    applySnapshot(await netInfo.fetch());
  } catch (error) {
    console.warn('[network] Failed to fetch network status', error);
  }
  if (isKnownOnline(knowledge.known) && !knowledge.serverDegraded) return true;
  if (!options.forceProbe && getCachedNetworkStatus().isOnline) return true;
  if (probeInFlight) return probeInFlight;

  const { probedAt, probeReached, invalidatedAt } = knowledge;
  const isProbeFresh = probedAt > 0 && probedAt >= invalidatedAt && Date.now() - probedAt < FRESH_MS;
  if (!options.forceProbe && isProbeFresh) return probeReached;

  probeInFlight = runProbe(options.verifyApi ? probeWith(options.verifyApi) : probeHealth());
  return probeInFlight;
}

async function runProbe(probe: Promise<ProbeAnswer>): Promise<boolean> {
  const { reachable, degraded } = await probe;
  const now = Date.now();
  knowledge.probedAt = now;
  knowledge.probeReached = reachable;
  knowledge.serverReachedAt = reachable ? Math.max(knowledge.serverReachedAt, now) : 0;
  knowledge.serverDegraded = degraded;
  if (reachable) {
    isSocketDoubted = false;
    answersHeard++;
  }
  notify();
  probeInFlight = null;
  return reachable;
}

/** The server answered a request. `atMs` is when the answer arrived. */
export function reportApiResponseReached(
  status: number,
  { atMs = Date.now(), isHealthProbe = false }: { atMs?: number; isHealthProbe?: boolean } = {},
): void {
  // The clock was set back: until it is as late again, no answer would count.
  if (knowledge.invalidatedAt > Date.now()) knowledge.invalidatedAt = 0;
  if (!Number.isFinite(status) || status < 100 || atMs < knowledge.invalidatedAt) return;
  answersHeard++;
  knowledge.serverReachedAt = Math.max(knowledge.serverReachedAt, atMs);
  if (isHealthProbe) {
    knowledge.probedAt = Math.max(knowledge.probedAt, atMs);
    knowledge.probeReached = true;
    knowledge.serverDegraded = status >= 500;
  } else if (status >= 502 && status <= 504) {
    knowledge.serverDegraded = true;
  } else if (status < 500) {
    knowledge.serverDegraded = false;
  }
  notify();
}

/** A request ended without any answer. */
export function reportApiTransportFailure(atMs = Date.now()): void {
  forgetServerEvidence(atMs);
  knowledge.serverDegraded = false;
  askDeviceAgain();
  notify();
}

export function reportSocketReachability(connected: boolean): void {
  // A server that went away closes the socket at once, long before the device looks again by itself.
  if (socketConnected && !connected) askDeviceAgain();
  socketConnected = connected;
  isSocketDoubted = false;
  if (connected) knowledge.serverDegraded = false;
  notify();
}

/** The provider is asked each time the socket's state matters; null goes back to what was last reported. */
export function registerSocketReachabilityProvider(provider: (() => boolean) | null): void {
  socketProvider = provider;
  isSocketDoubted = false;
  if (provider && isSocketConnected()) {
    socketConnected = true;
    knowledge.serverDegraded = false;
  }
  notify();
}

/** Calls the listener on changes, not at once. */
export function subscribeToNetworkStatus(listener: Listener): () => void {
  listeners.add(listener);
  endServiceSubscription ??= netInfo.subscribe((snapshot) => {
    applySnapshot(snapshot);
    notify(true);
  });
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) stopService();
  };
}

function stopService(): void {
  endServiceSubscription?.();
  endServiceSubscription = null;
}

function applySnapshot(snapshot: NetworkSnapshot): void {
  const wasOnline = isKnownOnline(knowledge.received);
  knowledge.received = snapshot;
  if (snapshot.isConnected === null) return;
  if (wasOnline && !isKnownOnline(snapshot)) {
    if (snapshot.isConnected) scheduleRecheck(0);
    else loseConnection();
  }
  if (snapshot.isConnected) isSocketDoubted = false;
  knowledge.known = snapshot;
}

function loseConnection(): void {
  forgetServerEvidence(Date.now());
  if (!isSocketConnected()) return;
  isSocketDoubted = true;
  // A server on this very machine answers without any network.
  if (!probeInFlight) probeInFlight = runProbe(probeHealth());
}

/** Failures come in bursts; one look is enough for them. */
function askDeviceAgain(): void {
  if (!isKnownOnline(knowledge.known) || Date.now() - askedDeviceAt < RECHECK_PAUSE_MS) return;
  askedDeviceAt = Date.now();
  netInfo.recheck();
}

function forgetServerEvidence(atMs: number): void {
  knowledge.invalidatedAt = Math.max(knowledge.invalidatedAt, atMs);
  knowledge.serverReachedAt = 0;
  knowledge.probeReached = false;
}

function notify(isForced = false): void {
  const status = getCachedNetworkStatus();
  const { isConnected, isInternetReachable, type, serverDegraded = false } = status;
  const signature = [status.isOnline, isConnected, isInternetReachable, type, serverDegraded].join('|');
  if (!isForced && signature === lastSignature) return;
  lastSignature = signature;
  for (const listener of [...listeners]) {
    try {
      listener(status);
    } catch {
      // A subscriber's fault is its own; the others still hear of the change.
    }
  }
}

function scheduleRecheck(delayMs: number): void {
  recheckTimer ??= setTimeout(() => {
    recheckTimer = null;
    void recheck();
  }, delayMs);
}

/** Devices often report "no internet" on networks that do reach the server, so the server itself is asked. */
async function recheck(): Promise<void> {
  if (isWithoutInternet(knowledge.received)) {
    const reached = await isOnline({ forceProbe: true });
    if (isWithoutInternet(knowledge.received)) {
      scheduleRecheck(reached ? RECHECK_REACHED_MS : (RECHECK_BACKOFF_MS[recheckFailures] ?? 30_000));
      recheckFailures = reached ? 0 : recheckFailures + 1;
      return;
    }
  }
  recheckFailures = 0;
}

function configureService(): void {
  const url = healthUrl();
  try {
    netInfo.configure({
      url: /^https?:\/\//.test(url) ? url : null,
      isReached: (status) => status < 600,
      intervalWhileReachedMs: 60_000,
      intervalWhileNotReachedMs: 15_000,
      timeoutMs: 8000,
    });
  } catch {
    // The platform then judges by its own settings.
  }
}

/** Back to what is known at start. */
export function resetNetworkState(): void {
  if (recheckTimer) clearTimeout(recheckTimer);
  recheckTimer = null;
  recheckFailures = 0;
  stopService();
  listeners.clear();
  knowledge = nothingKnown();
  socketConnected = false;
  isSocketDoubted = false;
  askedDeviceAt = 0;
  socketProvider = null;
  probeInFlight = null;
  lastSignature = null;
  configureService();
}

configureService();
