import { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';

const GROUPS = ['sync', 'payments', 'reports', 'default'] as const;
export type RateLimitGroup = (typeof GROUPS)[number];

const MIN_COOLDOWN_MS = 1000;
/** Short on purpose: one busy route holds back its whole group, and a till can't stand still for a quarter of an hour. */
const MAX_COOLDOWN_MS = 60_000;
const DEFAULT_COOLDOWN_MS = 15_000;

/** Guesses at a secret have limits for each person; those must not hold back the till, nor the till's the next sign-in. */
const EXEMPT_PATHS: readonly string[] = [
  '/auth/login-passcode',
  '/auth/login-password',
  '/auth/store/store-login',
  '/auth/refresh',
  '/auth/logout',
  '/auth/request-passcode-reset',
  '/auth/verify-passcode-reset',
  '/auth/request-password-reset',
  '/auth/verify-password-reset',
  '/auth/change-passcode',
  '/auth/change-password',
  '/auth/set-password',
  '/auth/profile',
  '/stores/join',
];

export const withoutQuery = (path: string): string => path.split('?', 1)[0] ?? '';
const withoutLeadingSlashes = (path: string) => path.replace(/^\/+/, '');

/** Someone waits at the counter for the answer of these, so they never wait themselves. */
export function isRateLimitExemptEndpoint(path: string): boolean {
  const route = withoutQuery(path);
  return (
    EXEMPT_PATHS.includes(route) ||
    /^(healthz$|payments\/verify(\/|$)|payments\/orders\/[^/]+\/status(\/|$))/.test(withoutLeadingSlashes(route))
  );
}

export function resolveApiRateLimitGroup(path: string): RateLimitGroup | null {
  if (isRateLimitExemptEndpoint(path)) return null;
  const route = withoutLeadingSlashes(withoutQuery(path));
  if (/^sync(\/|$)/.test(route)) return 'sync';
  if (/^payments(\/|$)/.test(route)) return 'payments';
  if (/(^|\/)reports(\/|$)/.test(route)) return 'reports';
  return 'default';
}

/** When each group may be asked again. */
const cooldownEnds: Record<RateLimitGroup, number> = { sync: 0, payments: 0, reports: 0, default: 0 };

export function startCooldown(group: RateLimitGroup, waitMs: number): void {
  cooldownEnds[group] = Date.now() + waitMs;
}

export function resetCooldownsForTests(): void {
  for (const group of GROUPS) cooldownEnds[group] = 0;
}

const isGroup = (text: string): text is RateLimitGroup => GROUPS.some((group) => group === text);

/** Milliseconds until a path or group may be asked again; without one, until all of them may. */
export function getApiRateLimitWaitMs(pathOrGroup?: string): number {
  if (pathOrGroup === undefined) return Math.max(...GROUPS.map(waitMsOf));
  const group = isGroup(pathOrGroup) ? pathOrGroup : resolveApiRateLimitGroup(pathOrGroup);
  return group ? waitMsOf(group) : 0;
}

function waitMsOf(group: RateLimitGroup): number {
  const waitMs = cooldownEnds[group] - Date.now();
  // No cooldown is longer: the clock was set back since, and the till would stand still for hours.
  return waitMs > 0 && waitMs <= MAX_COOLDOWN_MS ? waitMs : 0;
}

/** How long a 429 answer asks us to wait, within bounds. */
export function parseRetryAfterMs(headers: Pick<Headers, 'get'>, now = Date.now()): number {
  const bounded = (waitMs: number) =>
    waitMs > 0 ? Math.min(Math.max(waitMs, MIN_COOLDOWN_MS), MAX_COOLDOWN_MS) : DEFAULT_COOLDOWN_MS;

  const retryAfter = headers.get('retry-after')?.trim();
  if (retryAfter) {
    const seconds = Number(retryAfter);
    if (seconds >= 0) return bounded(seconds * 1000);
    const date = Date.parse(retryAfter);
    if (Number.isNaN(seconds) && !Number.isNaN(date)) return bounded(date - now);
  }

  const reset = headers.get('ratelimit-reset')?.trim();
  if (reset) {
    const seconds = Number(reset);
    if (seconds > 1_000_000_000) return bounded(seconds * 1000 - now);
    if (seconds >= 0) return bounded(seconds * 1000);
  }
  return DEFAULT_COOLDOWN_MS;
}

export function rateLimitedApiError(waitMs: number, fromServer: boolean): ApiError {
  const seconds = Math.max(1, Math.ceil(waitMs / 1000));
  const message = fromServer
    ? `Too many requests. Please wait about ${seconds}s and try again.`
    : `API rate limit cooldown active (~${seconds}s). Skipping request.`;
  const payload = { retry_after_ms: waitMs };
  return new ApiError(message, 429, undefined, payload, API_ERROR_REASON.RATE_LIMITED, waitMs);
}
