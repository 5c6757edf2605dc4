import {
  AUTH_KEY_PATTERNS,
  isSensitiveAuthQueryKey,
  MAX_SENSITIVE_KEY_LENGTH,
  scrubSensitiveSearch,
} from '@/lib/diagnostics/redaction';

/**
 * A passcode that opens several outlets, on its way from the sign-in screen to the outlet selection. It is held in memory
 * only. Nothing else fills it: sign-in values in an address are thrown away, or a link could sign a till in as somebody
 * else.
 */
export interface PendingStoreLogin {
  phone: string;
  passcode: string;
  offline: boolean;
  /** JSON of the outlets to choose from. */
  choices?: string;
}

let pending: PendingStoreLogin | null = null;

export function rememberPendingStoreLogin(value: PendingStoreLogin): void {
  pending = value;
}

export function readPendingStoreLogin(): PendingStoreLogin | null {
  return pending;
}

export function clearPendingStoreLogin(): void {
  pending = null;
}

export function omitSensitiveAuthQueryParams(params: Record<string, unknown>): {
  next: Record<string, string | string[]>;
  removed: boolean;
} {
  const next: Record<string, string | string[]> = {};
  let removed = false;
  for (const [key, value] of Object.entries(params)) {
    if (isSensitiveAuthQueryKey(key)) removed = true;
    else if (typeof value === 'string' || isTextList(value)) next[key] = value;
  }
  return { next, removed };
}

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string');

/** Cleans the address of the open page; true when it had to. */
export function scrubPinFromBrowserLocation(): boolean {
  if (typeof window === 'undefined' || !window.location || !window.history?.replaceState) return false;
  const { pathname, search, hash } = window.location;
  const scrubbed = scrubSensitiveSearch(search).search;
  if (scrubbed === search) return false;
  window.history.replaceState(window.history.state, '', pathname + scrubbed + hash);
  return true;
}

/**
 * The first script of the page head: cleans the address before anything else of the page can read or report it. It runs
 * as it stands, in whatever browser opens the page.
 */
export const LOGIN_PIN_QUERY_SCRUB_SCRIPT = `(function () {
  if (typeof window === 'undefined' || !window.location || !window.location.search) return;
  if (!window.history || !window.history.replaceState) return;
  var location = window.location, history = window.history;
  var query = new URLSearchParams(location.search), keys = [];
  var patterns = [
    ${AUTH_KEY_PATTERNS.passcode},
    ${AUTH_KEY_PATTERNS.phone},
    ${AUTH_KEY_PATTERNS.choices}
  ];
  query.forEach(function (value, key) {
    var name = key.toLowerCase().replace(/[-_\\s]/g, '');
    var isSensitive = name.length <= ${MAX_SENSITIVE_KEY_LENGTH} && patterns.some(function (pattern) { return pattern.test(name); });
    if (isSensitive) keys.push(key);
  });
  if (!keys.length) return;
  keys.forEach(function (key) { query.delete(key); });
  var rest = query.toString();
  history.replaceState(history.state, '', location.pathname + (rest ? '?' + rest : '') + location.hash);
})();`;
