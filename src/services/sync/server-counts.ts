import { isRecord } from '@/lib/values/guards';
import { apiClient } from '@/services/api';

/** The server's row counts, sums and digests for an outlet, by which drift of the local copy is noticed. */
export type ServerCounts = Readonly<Record<string, unknown>> & { readonly products: number };

const MAX_AGE_MS = 5 * 60 * 1000;
const DEFAULT_KEY = '__default__';

const lastPulls = new Map<string, { counts: unknown; at: number }>();
let lastPullStoreId: string | null = null;

/** The outlet whose counts are meant where none is named. */
export function setLastPullServerStoreId(storeId: string | null | undefined): void {
  lastPullStoreId = storeId?.trim() || null;
}

export function setLastPullServerCounts(counts: unknown, storeId: string | null | undefined = lastPullStoreId): void {
  if (counts) lastPulls.set(keyOf(storeId), { counts, at: Date.now() });
}

export function getLastPullServerCounts({
  storeId = lastPullStoreId,
  maxAgeMs = MAX_AGE_MS,
}: {
  storeId?: string | null;
  maxAgeMs?: number;
} = {}): unknown {
  const pull = lastPulls.get(keyOf(storeId));
  return pull && Date.now() - pull.at <= maxAgeMs ? pull.counts : undefined;
}

/** Forgets the outlet's counts; without an outlet everything. */
export function clearLastPullServerCounts(storeId?: string | null): void {
  if (storeId !== undefined) {
    lastPulls.delete(keyOf(storeId));
    return;
  }
  lastPulls.clear();
  lastPullStoreId = null;
}

const keyOf = (storeId: string | null | undefined): string => storeId?.trim() || DEFAULT_KEY;

export function isServerCounts(value: unknown): value is ServerCounts {
  return isRecord(value) && typeof value.products === 'number';
}

/** Asks the server now. Undefined when its answer can't be used. */
export async function fetchAnomalyServerCounts(
  options: { signal?: AbortSignal; timeoutMs?: number } = {},
): Promise<ServerCounts | undefined> {
  const answer = await apiClient.get('/sync/counts', undefined, options);
  const counts = isRecord(answer) && answer.server_counts ? answer.server_counts : answer;
  return isServerCounts(counts) ? counts : undefined;
}
