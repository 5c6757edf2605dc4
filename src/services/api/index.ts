import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { ApiRetryBudget, apiRetryDelayMs, waitForRetry } from '@/lib/api/api-retry-policy';
import { newId } from '@/lib/ids';
import { withoutQuery } from './rate-limits';
import { type ApiRequest, type ApiRequestOptions, type HttpMethod, sendOnce } from './request';
import { noteMembershipLoss, noteRefusal, tokenAfterUnauthorized } from './session-answers';

export { API_BASE_URL } from '@/constants/api';
export { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';
export { LOGIN_SUPPORT_CODE } from '@/lib/session/login-support-code';
export { getLoginFailureDetails, isServerUnreachableError, type LoginFailureDetails } from './login-failure';
export { getApiRateLimitWaitMs, isRateLimitExemptEndpoint } from './rate-limits';
export { type ApiRequestOptions, createRequestAbortedError } from './request';

type Headers = Readonly<Record<string, string>>;

const retryBudget = new ApiRetryBudget();

/** For a call that the server is to carry out once, however often it is pressed: the key of `useAttempt`. */
export const underKey = (key: string): Headers => ({ [KEY_HEADER]: key });

/** For a call that names its outlet in no other way: the session's may be another, or none. */
export const ofOutlet = (storeId: string | null | undefined): Headers | undefined =>
  storeId ? { 'X-Store-Id': storeId, 'X-Tenant-Id': storeId } : undefined;

const KEY_HEADER = 'Idempotency-Key';

/** A writing call has a key of its own, so that a repeat by this client or by the browser does nothing twice. */
function withKey(method: HttpMethod, path: string, headers: Headers): Headers {
  const hasKey = Object.keys(headers).some((name) => name.toLowerCase() === KEY_HEADER.toLowerCase());
  return method === 'GET' || hasKey || /^\/(auth|sync)\//.test(path) ? headers : { ...headers, ...underKey(newId()) };
}

/**
 * The one client of the REST server. Paths are relative to the API's base address. A call gives the parsed JSON body,
 * null for a 204 and undefined for any other empty one, and fails with an `ApiError` only.
 */
export const apiClient = {
  get: <T = unknown>(path: string, headers?: Headers, options?: ApiRequestOptions) =>
    request<T>('GET', path, undefined, headers, options),
  post: <T = unknown>(path: string, body?: unknown, headers?: Headers, options?: ApiRequestOptions) =>
    request<T>('POST', path, body, headers, options),
  put: <T = unknown>(path: string, body?: unknown, headers?: Headers, options?: ApiRequestOptions) =>
    request<T>('PUT', path, body, headers, options),
  patch: <T = unknown>(path: string, body?: unknown, headers?: Headers, options?: ApiRequestOptions) =>
    request<T>('PATCH', path, body, headers, options),
  delete: <T = unknown>(path: string, body?: unknown, headers?: Headers, options?: ApiRequestOptions) =>
    request<T>('DELETE', path, body, headers, options),
};

async function request<T>(
  method: HttpMethod,
  path: string,
  body: unknown,
  headers: Headers = {},
  options: ApiRequestOptions = {},
): Promise<T> {
  const call: ApiRequest = { method, path, body, headers: withKey(method, path, headers), options };
  const endpoint = withoutQuery(path);
  for (let attempt = 1; ; attempt++) {
    try {
      // The caller names what the endpoint answers; nothing here checks it.
      return (await sendWithSession(call)) as T;
    } catch (error) {
      const delayMs = apiRetryDelayMs({
        method,
        retry: options.retry,
        endpointPath: endpoint,
        attempt,
        error: error instanceof ApiError ? error : null,
        callerAborted: options.signal?.aborted ?? false,
      });
      if (delayMs === null || !retryBudget.tryTake()) throw error;
      console.warn('[ApiClient] No answer; trying again', { endpoint, method, attempt, delayMs });
      if (!(await waitForRetry(delayMs, options.signal))) throw error;
    }
  }
}

/** One try with the stored session, and once more when its token could be renewed. */
async function sendWithSession(call: ApiRequest): Promise<unknown> {
  const sessionToken = call.options.withoutSession ? null : await secureStorage.getAuthToken();
  const given = Object.entries(call.headers).find(([name]) => name.toLowerCase() === 'authorization')?.[1];
  const authorization = given ?? (sessionToken ? bearer(sessionToken) : undefined);

  let { refusal, body } = await sendOnce(call, withAuthorization(call.headers, authorization));
  if (refusal?.statusCode === 401 && sessionToken && authorization === bearer(sessionToken)) {
    const renewed = await tokenAfterUnauthorized(call, sessionToken, refusal);
    // Refused again with a fresh token, the answer is about the request and not about the session: it stands.
    if (renewed) ({ refusal, body } = await sendOnce(call, withAuthorization(call.headers, bearer(renewed))));
  }
  if (!refusal) return body;
  noteRefusal(call, refusal);
  await noteMembershipLoss(call, authorization?.replace('Bearer ', ''), refusal);
  throw refusal;
}

const bearer = (token: string) => `Bearer ${token}`;

function withAuthorization(headers: Headers, authorization: string | undefined): Headers {
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'authorization');
  return { ...Object.fromEntries(others), ...(authorization && { Authorization: authorization }) };
}
