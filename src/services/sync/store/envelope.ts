import { API_BASE_URL } from '@/constants/api';
import { rememberOutboxAuthorFromHandshake } from '@/lib/access/outbox-author-token-storage';
import { secureStorage } from '@/lib/access/secure-storage';
import { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';
import { delayWithAbort, isAbortError, runFetchWithAbortTimeout, throwIfAborted } from '@/lib/async/abort';
import { recordHttpExchange } from '@/lib/network/network-usage';
import { isRecord } from '@/lib/values/guards';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import type { BootstrapPayload } from './bootstrap-payload';
import { normalizeBootstrapPayload } from './normalize-payload';
import { readLines, TooLongError } from './read-lines';
import { outletPath, snapshotAccess, withQuery } from './server-access';

const ATTEMPT_TIMEOUT_MS = 45_000;
const RETRY_DELAYS_MS = [1000, 2000, 4000];
const TIMEOUT_MESSAGE = 'The bootstrap request timed out. Please check your connection and try again.';
const CONNECTION_LOST_MESSAGE =
  'The connection was lost during the download. Nothing on this device was changed. Check it and try again.';
/** What a server packs is about an eighth as long on the line. */
const PACKED = 1 / 8;
/** The server knows who asks and says no: asking again changes nothing. */
const ACCESS_LOST = ['suspended', 'revoked', 'not_member'];
/** These refusals say in `message` what the person has to do. */
const SAYS_WHAT_TO_DO = ['stock_authority_update_required', 'store_protocol_update_required'];

/** One answer to the request for a snapshot. */
export interface BootstrapEnvelope {
  /** Absent when nothing has changed since the version that was named. */
  payload?: ServerRow;
  notModified: boolean;
  version: string | null;
  generatedAt: string | null;
  counts?: unknown;
}

interface FetchOptions {
  signal?: AbortSignal;
  timeoutMs?: number;
  /** A piece of the answer has come. */
  onPiece?: () => void;
}

export async function fetchBootstrapEnvelope(
  storeId: string,
  { signal, timeoutMs, onPiece }: FetchOptions = {},
): Promise<BootstrapEnvelope> {
  throwIfAborted(signal);
  const ask = await snapshotRequest(storeId, { signal, timeoutMs, onPiece });
  return withMoreChances(ask, signal);
}

/** One attempt goes on for as long as pieces arrive: on a slow line a large outlet takes minutes. */
async function snapshotRequest(
  storeId: string,
  { signal, timeoutMs, onPiece, lists }: FetchOptions & { lists?: readonly string[] } = {},
): Promise<() => Promise<BootstrapEnvelope>> {
  const { headers, deviceId } = await snapshotAccess();
  const limitMs = timeoutMs && timeoutMs > 0 ? timeoutMs : ATTEMPT_TIMEOUT_MS;
  const url =
    API_BASE_URL +
    withQuery(outletPath(storeId, '/bootstrap'), {
      device_id: deviceId,
      lists: lists?.join(),
    });
  const exchange = async (exchangeSignal: AbortSignal, goOn: () => void) =>
    parseBootstrapResponse(await fetch(url, { headers, signal: exchangeSignal }), storeId, {
      onPiece() {
        goOn();
        onPiece?.();
      },
    });
  return () => runFetchWithAbortTimeout(limitMs, signal, TIMEOUT_MESSAGE, exchange);
}

/** A bad connection is given three more chances, a refusal of access none. */
export async function withMoreChances<T>(ask: () => Promise<T>, signal?: AbortSignal): Promise<T> {
  for (let attempt = 0; ; attempt += 1) {
    throwIfAborted(signal);
    try {
      return await ask();
    } catch (error) {
      if (isFinal(error)) throw error;
      const delayMs = RETRY_DELAYS_MS[attempt];
      if (delayMs === undefined) throw exhaustedError(error);
      const what =
        error instanceof ApiError && (error.statusCode ?? 0) >= 500
          ? `Server error ${error.statusCode}`
          : 'Network error';
      console.warn(
        `[StoreService] ${what}, retrying in ${delayMs}ms (attempt ${attempt + 1}/${RETRY_DELAYS_MS.length})`,
      );
      await delayWithAbort(delayMs, signal);
    }
  }
}

function isFinal(error: unknown): boolean {
  if (isAbortError(error) || error instanceof TooLongError) return true;
  if (!(error instanceof ApiError)) return false;
  if (error.reason === API_ERROR_REASON.NETWORK_TIMEOUT) return true;
  if (error.statusCode !== 403 && !ACCESS_LOST.includes(error.reason ?? '')) return false;
  console.warn(`[StoreService] Access denied (${error.reason ?? 403}) - not retrying`);
  return true;
}

function exhaustedError(error: unknown): ApiError {
  console.error('[StoreService] Network error while fetching bootstrap payload (all retries exhausted)', error);
  if (error instanceof ApiError && error.message) return new ApiError(error.message);
  // What the platform calls a lost connection ("terminated", "Failed to fetch") tells a person nothing.
  const { SERVER_UNREACHABLE } = API_ERROR_REASON;
  return new ApiError(CONNECTION_LOST_MESSAGE, undefined, undefined, undefined, SERVER_UNREACHABLE);
}

export async function parseBootstrapResponse(
  response: Response,
  storeId: string,
  { ifNoneMatch = null, onPiece }: { ifNoneMatch?: string | null; onPiece?: () => void } = {},
): Promise<BootstrapEnvelope> {
  if (response.status === 304) return { notModified: true, version: ifNoneMatch, generatedAt: null };
  const answer = await readLines(response, onPiece);
  const downloadBytes = answer.length * PACKED;
  recordHttpExchange({ endpoint: outletPath(storeId, '/bootstrap'), uploadBytes: 0, downloadBytes });
  const body = answer.length === 0 ? {} : answer.body;
  if (!isRecord(body)) {
    // A download that was cut off, or a page of something between here and the server.
    console.error('[StoreService] Failed to parse bootstrap payload JSON');
    throw new ApiError(`Invalid bootstrap response (${response.status}).`, response.status);
  }
  if (!response.ok) throw refusal(response.status, body);
  await rememberAuthorToken(storeId, body);
  return {
    payload: body,
    notModified: false,
    version: filledText(body.version) ?? filledText(body.etag),
    generatedAt: filledText(body.generatedAt) ?? filledText(body.generated_at),
    counts: body.counts,
  };
}

export function refusal(status: number, body: ServerRow): ApiError {
  if (status === 401) console.warn('[StoreService] Bootstrap 401 — keeping local session');
  const reason = typeof body.reason === 'string' ? body.reason : undefined;
  const instruction = SAYS_WHAT_TO_DO.includes(reason ?? '') && typeof body.message === 'string' ? body.message : null;
  const message = instruction ?? (typeof body.error === 'string' ? body.error : `HTTP error ${status}`);
  return new ApiError(message, status, undefined, body, reason);
}

async function rememberAuthorToken(storeId: string, body: ServerRow): Promise<void> {
  try {
    const userId = await secureStorage.getUserId();
    await rememberOutboxAuthorFromHandshake(storeId, userId, filledText(body.outbox_author_token));
  } catch (error) {
    console.warn('[StoreService] Failed to persist outbox author token', error);
  }
}

/**
 * Reads an outlet's snapshot without writing it. An outlet that the server doesn't know gives an empty one. Of other lists
 * than those in `only` it then says nothing.
 */
export async function getBootstrapData(storeId: string, only?: readonly string[]): Promise<BootstrapPayload> {
  try {
    const ask = await snapshotRequest(storeId, { lists: only });
    const { payload = {} } = await ask();
    // An older server sends all lists.
    const wanted = Object.entries(payload).filter(([key]) => !only || only.includes(key));
    return normalizeBootstrapPayload(Object.fromEntries(wanted));
  } catch (error) {
    console.error('Failed to get bootstrap data:', error);
    if (error instanceof ApiError && error.statusCode === 404) return normalizeBootstrapPayload({});
    throw error;
  }
}
