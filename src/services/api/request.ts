import { API_BASE_URL } from '@/constants/api';
import { API_ERROR_REASON, ApiError, type ApiErrorPayload } from '@/lib/api/api-error';
import type { RetryOption } from '@/lib/api/api-retry-policy';
import { noteServerDate } from '@/lib/api/server-clock';
import { getCachedNetworkStatus, reportApiResponseReached, reportApiTransportFailure } from '@/lib/network';
import { recordHttpExchange } from '@/lib/network/network-usage';
import { isRecord } from '@/lib/values/guards';
import { isNative } from '@/platform/app/runtime';
import {
  getApiRateLimitWaitMs,
  parseRetryAfterMs,
  rateLimitedApiError,
  resolveApiRateLimitGroup,
  startCooldown,
  withoutQuery,
} from './rate-limits';

const DEFAULT_TIMEOUT_MS = 30_000;

export type HttpMethod = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

export interface ApiRequestOptions {
  /** The caller deals with a 401 answer itself: nobody is signed out and no token is renewed because of it. */
  skipSessionInvalidation?: boolean;
  /** A refusal (403) shows no access notice. For reads that nobody asked for. */
  suppressPermissionDenied?: boolean;
  suppressExpectedNotFoundLog?: boolean;
  /** Sent without the stored token, so that its answer says nothing about the session. For signing in. */
  withoutSession?: boolean;
  signal?: AbortSignal;
  timeoutMs?: number;
  retry?: RetryOption;
}

export interface ApiRequest {
  method: HttpMethod;
  /** Below the API's base address, with its query. */
  path: string;
  body?: unknown;
  headers: Readonly<Record<string, string>>;
  options: ApiRequestOptions;
}

/** The server's own answer: a refusal, or else the parsed body (null for a 204, undefined for any other empty one). */
export interface ApiAnswer {
  refusal?: ApiError;
  body?: unknown;
}

/** Sends a request once. Fails with an `ApiError` when no answer came, or none that the server wrote itself. */
export async function sendOnce(request: ApiRequest, headers: Readonly<Record<string, string>>): Promise<ApiAnswer> {
  const group = resolveApiRateLimitGroup(request.path);
  const waitMs = group ? getApiRateLimitWaitMs(group) : 0;
  if (waitMs > 0) throw rateLimitedApiError(waitMs, false);

  const { response, text, body } = await exchange(request, headers);
  if (response.status === 429) {
    const cooldownMs = parseRetryAfterMs(response.headers);
    if (group) startCooldown(group, cooldownMs);
    throw rateLimitedApiError(cooldownMs, true);
  }
  // Whoever asks for a route that the server doesn't have gets a page; the wording tells that case apart.
  if (text !== '' && body === undefined)
    throw new ApiError(`The server sent a non-JSON response (${response.status}).`, response.status);
  if (!response.ok) return { refusal: refusalError(response.status, body) };
  return { body: response.status === 204 ? null : body };
}

async function exchange(
  { method, path, body, options }: ApiRequest,
  headers: Readonly<Record<string, string>>,
): Promise<{ response: Response; text: string; body: unknown }> {
  const { signal, timeoutMs = DEFAULT_TIMEOUT_MS } = options;
  if (signal?.aborted) throw createRequestAbortedError();

  const sent = body === undefined || body === null ? undefined : JSON.stringify(body);
  const abort = new AbortController();
  const onCallerAbort = () => abort.abort();
  signal?.addEventListener('abort', onCallerAbort, { once: true });
  let timedOut = false;
  const timer = setTimeout(() => {
    timedOut = true;
    abort.abort();
  }, timeoutMs);

  try {
    const sentAt = Date.now();
    const response = await fetch(API_BASE_URL + path, {
      method,
      headers: {
        Accept: 'application/json',
        ...(sent !== undefined && { 'Content-Type': 'application/json' }),
        ...headers,
      },
      body: sent,
      signal: abort.signal,
    });
    // A network's own sign-in page tells the time of some router.
    if (!response.headers.get('content-type')?.startsWith('text/html'))
      noteServerDate(response.headers.get('date'), sentAt);
    const text = await response.text();
    const answer = parseJson(text);
    if (abort.signal.aborted || (answer === undefined && isBrokenOff(response)))
      throw new Error('The answer broke off.');
    reportApiResponseReached(response.status);
    recordHttpExchange({
      endpoint: withoutQuery(path),
      uploadBytes: sent?.length ?? 0,
      downloadBytes: text.length,
    });
    return { response, text, body: answer };
  } catch {
    if (signal?.aborted) throw createRequestAbortedError();
    const failure = timedOut ? timeoutError() : unreachableError();
    reportApiTransportFailure();
    throw failure;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', onCallerAbort);
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** On a device, a read that breaks off ends like a whole one: JSON was promised, and a part or nothing came. */
function isBrokenOff({ status, headers }: Response): boolean {
  const isEmpty = status === 204 || headers.get('content-length') === '0';
  return isNative() && !isEmpty && /\bjson\b/i.test(headers.get('content-type') ?? '');
}

const textOrNone = (value: unknown) => (typeof value === 'string' && value.trim() !== '' ? value : undefined);

function refusalError(status: number, body: unknown): ApiError {
  const payload: ApiErrorPayload | undefined = isRecord(body) ? body : undefined;
  const message = textOrNone(payload?.error) ?? textOrNone(payload?.message) ?? `The server refused this (${status}).`;
  return new ApiError(message, status, payload?.errors, payload, textOrNone(payload?.reason));
}

/** Named like every other abort, so that checks by name recognise it. */
export function createRequestAbortedError(): ApiError {
  const error = new ApiError('Request aborted.', undefined, undefined, undefined, API_ERROR_REASON.REQUEST_ABORTED);
  error.name = 'AbortError';
  return error;
}

export const timeoutError = () =>
  failure('The request timed out. Check your connection and try again.', API_ERROR_REASON.NETWORK_TIMEOUT);

export function unreachableError(): ApiError {
  return getCachedNetworkStatus().isConnected === false
    ? failure('This device is offline. Check Wi‑Fi or mobile data.', API_ERROR_REASON.DEVICE_OFFLINE)
    : failure('Could not reach Vesk. Check your connection and try again.', API_ERROR_REASON.SERVER_UNREACHABLE);
}

const failure = (message: string, reason: string) => new ApiError(message, undefined, undefined, undefined, reason);
