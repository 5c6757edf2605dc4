import type { NetworkSnapshot } from '@/platform/net-info';

export interface NetworkStatus extends NetworkSnapshot {
  isOnline: boolean;
  /** The server answers, but with a failure of its own. Present only while that holds. */
  serverDegraded?: true;
}

/** How long a sign of life from the server counts. */
export const FRESH_MS = 30_000;

/** Everything the process knows about its connection. Times are in milliseconds since the epoch, 0 for never. */
export interface NetworkKnowledge {
  /** The last snapshot that could tell whether the device is connected. */
  known: NetworkSnapshot | null;
  /** The last snapshot at all. */
  received: NetworkSnapshot | null;
  serverReachedAt: number;
  probedAt: number;
  probeReached: boolean;
  /** The newest transport failure or loss of connection: evidence from before it no longer counts. */
  invalidatedAt: number;
  serverDegraded: boolean;
}

export const nothingKnown = (): NetworkKnowledge => ({
  known: null,
  received: null,
  serverReachedAt: 0,
  probedAt: 0,
  probeReached: false,
  invalidatedAt: 0,
  serverDegraded: false,
});

/** The status by one snapshot alone. A device that can't tell yet counts as online, so that nothing waits for it. */
export function networkStateToStatus(
  snapshot: Partial<NetworkSnapshot> | null | undefined,
  previous?: NetworkStatus | null,
): NetworkStatus {
  const isConnected = snapshot?.isConnected ?? null;
  const isInternetReachable = snapshot?.isInternetReachable ?? null;
  const type = snapshot?.type ?? 'unknown';
  if (isConnected === null) {
    if (previous && previous.isConnected !== null) return previous;
    return { isOnline: true, isConnected, isInternetReachable, type };
  }
  return { isOnline: isConnected && isInternetReachable !== false, isConnected, isInternetReachable, type };
}

export const isKnownOnline = (snapshot: NetworkSnapshot | null): boolean =>
  typeof snapshot?.isConnected === 'boolean' && networkStateToStatus(snapshot).isOnline;

export const isWithoutInternet = (snapshot: NetworkSnapshot | null): boolean =>
  snapshot?.isConnected === true && snapshot.isInternetReachable === false;

function hasFreshServerEvidence(knowledge: NetworkKnowledge, now: number): boolean {
  const { serverReachedAt, probeReached, probedAt, invalidatedAt } = knowledge;
  const newest = Math.max(serverReachedAt, probeReached ? probedAt : 0);
  return newest > 0 && newest >= invalidatedAt && now - newest < FRESH_MS;
}

/** A server that answers outweighs a device that says it is offline. */
export function currentStatus(knowledge: NetworkKnowledge, socketConnected: () => boolean, now: number): NetworkStatus {
  const status = networkStateToStatus(knowledge.known);
  return {
    ...status,
    isOnline: status.isOnline || socketConnected() || hasFreshServerEvidence(knowledge, now),
    ...(knowledge.serverDegraded && { serverDegraded: true }),
  };
}
