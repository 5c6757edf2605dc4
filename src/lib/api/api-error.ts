/** The reasons that the REST client itself finds. A refused answer carries the server's own reason text instead. */
export const API_ERROR_REASON = {
  DEVICE_OFFLINE: 'device_offline',
  SERVER_UNREACHABLE: 'server_unreachable',
  NETWORK_TIMEOUT: 'network_timeout',
  RATE_LIMITED: 'rate_limited',
  REQUEST_ABORTED: 'request_aborted',
} as const;

/** The members of a refusal's body that rules read; the rest belongs to the endpoint. */
export interface ApiErrorPayload {
  error?: unknown;
  message?: unknown;
  code?: unknown;
  reason?: unknown;
  [member: string]: unknown;
}

/** Every failed call to the server. Its message is fit to show as it stands. */
export class ApiError extends Error {
  override name = 'ApiError';

  constructor(
    message: string,
    /** Absent when no answer arrived. */
    readonly statusCode?: number,
    readonly errors?: unknown,
    readonly payload?: ApiErrorPayload | null,
    readonly reason?: string,
    readonly retryAfterMs?: number,
  ) {
    super(message);
  }
}

/** It was done before, under the same key and with other content. `payload.answer` is what was said then. */
export const isAlreadyDone = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.payload?.code === 'already_done';

export const isNotFound = (error: unknown): boolean => error instanceof ApiError && error.statusCode === 404;

/** The server itself said so. A page that some network sends in its place has no payload, whatever its status. */
export const refusedWith = (error: unknown, ...statuses: number[]): error is ApiError =>
  error instanceof ApiError && Boolean(error.payload) && statuses.includes(error.statusCode ?? 0);

/**
 * No line, no session, too many requests, or some network's page: what was asked is as open as before, and the device
 * decides as it does without a line. A wrong passcode is a 401 as well, so who checks one never asks this.
 */
export const saysNothing = (error: unknown): boolean =>
  error instanceof ApiError && (!error.payload || [401, 429].includes(error.statusCode ?? 0));
