/*
 * Finds out whether the server answers, and whether it does so with a failure of its own. Both the
 * timed health request and the caller's own check turn errors into an unreachable answer instead
 * of rejecting, so callers need no catch.
 */
import { API_BASE_URL } from '@/constants/api';
import { isRecord } from '@/lib/values/guards';

const PROBE_TIMEOUT_MS = 4000;

export interface ProbeAnswer {
  reachable: boolean;
  degraded: boolean;
}

const UNREACHABLE: ProbeAnswer = { reachable: false, degraded: false };

export function healthUrl(): string {
  return `${API_BASE_URL.replace(/\/$/, '')}/healthz`;
}

export async function probeHealth(): Promise<ProbeAnswer> {
  if (typeof fetch !== 'function') return UNREACHABLE;
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), PROBE_TIMEOUT_MS);
  try {
    const { status } = await fetch(healthUrl(), { cache: 'no-store', credentials: 'omit', signal: abort.signal });
    // A 404 still shows that the server was reached; 500 and above also marks it degraded.
    return { reachable: status >= 100, degraded: status >= 500 };
  } catch {
    return UNREACHABLE;
  } finally {
    clearTimeout(timer);
  }
}

/** Takes the place of the health probe with a check of the caller's. Whatever it answers counts as an answer. */
export async function probeWith(verifyApi: () => unknown): Promise<ProbeAnswer> {
  try {
    const answer = await verifyApi();
    if (!isRecord(answer) || !('reachable' in answer)) return { reachable: true, degraded: false };
    if (!answer.reachable) return UNREACHABLE;
    const { serverDegraded, status } = answer;
    // A boolean serverDegraded outranks the status: false together with 503 is not degraded.
    const degraded = typeof serverDegraded === 'boolean' ? serverDegraded : typeof status === 'number' && status >= 500;
    return { reachable: true, degraded };
  } catch {
    return UNREACHABLE;
  }
}
