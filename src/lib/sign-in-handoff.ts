/*
 * Takes sign-in values out of the address or the route parameters and keeps them for the screen
 * that goes on with the login. They arrive by three ways: a direct call, route parameters, or a
 * property that the page script leaves on the window before the application runs. All meet in one
 * module variable, where a value already held wins over a later one unless the direct call
 * replaces the whole login. Readers take in the window's property first, so the order in which
 * script and application start doesn't matter to them. The login stays until it is cleared or the
 * page reloads.
 */
import {
  AUTH_KEY_PATTERNS,
  authKeyKind,
  isSensitiveAuthQueryKey,
  MAX_SENSITIVE_KEY_LENGTH,
  scrubSensitiveSearch,
} from './redaction';

/**
 * Sign-in values on their way from an address or a screen to the outlet selection. They are held in memory only, so
 * that no passcode stays in the address, the browser's history or a stored state.
 */
export interface PendingStoreLogin {
  phone: string;
  passcode: string;
  offline: boolean;
  /** JSON of the outlets to choose from. */
  choices?: string;
}

export type RouteParams = Record<string, unknown>;

interface HandoffWindow {
  __pendingStoreLogin?: unknown;
}

/**
 * globalThis also exists where there is no window, so loading this module on a server doesn't
 * fail.
 */
const handoffWindow = globalThis as HandoffWindow;

let pending: PendingStoreLogin | null = null;

/**
 * Replaces the whole login, unlike merge, which only fills gaps.
 */
export function rememberPendingStoreLogin(value: PendingStoreLogin): void {
  pending = value;
}

export function readPendingStoreLogin(): PendingStoreLogin | null {
  adoptWindowHandoff();
  return pending;
}

export function clearPendingStoreLogin(): void {
  pending = null;
  // The window's copy must go too, or the next read would bring the cleared login back.
  takeWindowHandoff();
}

/** What is held already goes before what arrives. */
function merge(next: { phone?: string | null; passcode?: string | null; choices?: string | null; offline: boolean }) {
  const choices = pending?.choices || next.choices;
  // An empty text counts as a gap and gets filled. For offline only a missing login does, so a
  // held false isn't turned to true.
  const merged: PendingStoreLogin = {
    phone: pending?.phone || next.phone || '',
    passcode: pending?.passcode || next.passcode || '',
    offline: pending?.offline ?? next.offline,
    ...(choices && { choices }),
  };
  // The offline mark alone makes no login.
  if (merged.phone || merged.passcode || merged.choices) pending = merged;
}

function takeWindowHandoff(): unknown {
  const value = handoffWindow.__pendingStoreLogin;
  if (value === undefined) return undefined;
  // Reflect.deleteProperty returns false where the delete operator would throw in strict mode.
  // Undefined then counts as nothing left.
  if (!Reflect.deleteProperty(handoffWindow, '__pendingStoreLogin')) handoffWindow.__pendingStoreLogin = undefined;
  return value;
}

function adoptWindowHandoff(): void {
  // Taken before it is checked, so that a malformed value doesn't stay on the window either.
  const value = takeWindowHandoff();
  if (typeof value !== 'object' || value === null) return;
  const handoff = value as Record<string, unknown>;
  const text = (key: string) => (typeof handoff[key] === 'string' ? handoff[key] : '');
  merge({
    phone: text('phone'),
    passcode: text('passcode'),
    choices: text('choices'),
    offline: Boolean(handoff.offline),
  });
}

/**
 * Of a repeated parameter only the first value counts: ['', '1'] gives an empty text.
 */
function paramText(value: unknown): string {
  const first = Array.isArray(value) ? value[0] : value;
  return typeof first === 'string' ? first : '';
}

export function adoptPasscodeFromRouteParams(params: RouteParams): void {
  // Comes first so that the page script's values win over those of the route.
  adoptWindowHandoff();
  const taken: { passcode?: string; phone?: string; choices?: string } = {};
  for (const [key, param] of Object.entries(params)) {
    const kind = authKeyKind(key);
    // Several keys can be of one kind; the first that isn't empty is kept.
    if (kind) taken[kind] ||= paramText(param);
  }
  if (taken.passcode || taken.phone || taken.choices) {
    merge({ ...taken, offline: paramText(params.offline) === '1' });
  }
}

/**
 * Values that are neither text nor a list of texts are left out as well, but don't set "removed",
 * which tells only of sensitive keys.
 */
export function omitSensitiveAuthQueryParams(params: RouteParams): {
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
  // Without a browser there is no address to clean.
  if (typeof window === 'undefined' || !window.location || !window.history?.replaceState) return false;
  const { pathname, search, hash } = window.location;
  const scrubbed = scrubSensitiveSearch(search);
  if (scrubbed.search === search) return false;
  // A key with an empty value changes the address but leaves nothing to remember.
  if (scrubbed.passcode || scrubbed.phone || scrubbed.choices) {
    merge({ ...scrubbed, offline: new URLSearchParams(search).get('offline') === '1' });
  }
  // Replacing the entry keeps the old address out of the history, and passing on the present state
  // keeps what a router stored there.
  window.history.replaceState(window.history.state, '', pathname + scrubbed.search + hash);
  return true;
}

/**
 * The first script of the page head: cleans the address before anything else of the page can read or report it, and
 * leaves the values for `readPendingStoreLogin`. It runs as it stands, in whatever browser opens the page.
 */
export const LOGIN_PIN_QUERY_SCRUB_SCRIPT = `(function () {
  if (typeof window === 'undefined' || !window.location || !window.location.search) return;
  if (!window.history || !window.history.replaceState) return;
  var location = window.location, history = window.history;
  var query = new URLSearchParams(location.search), keys = [], taken = {};
  var patterns = {
    passcode: ${AUTH_KEY_PATTERNS.passcode},
    phone: ${AUTH_KEY_PATTERNS.phone},
    choices: ${AUTH_KEY_PATTERNS.choices}
  };
  var offline = query.get('offline') === '1';
  query.forEach(function (value, key) {
    var name = key.toLowerCase().replace(/[-_\\s]/g, '');
    if (!name || name.length > ${MAX_SENSITIVE_KEY_LENGTH}) return;
    for (var kind in patterns) {
      if (!patterns[kind].test(name)) continue;
      keys.push(key);
      if (value && !taken[kind]) taken[kind] = value;
      return;
    }
  });
  if (!keys.length) return;
  keys.forEach(function (key) { query.delete(key); });
  if (taken.passcode || taken.phone || taken.choices) {
    var handoff = { phone: taken.phone || '', passcode: taken.passcode || '', offline: offline };
    if (taken.choices) handoff.choices = taken.choices;
    window.__pendingStoreLogin = handoff;
  }
  var rest = query.toString();
  history.replaceState(history.state, '', location.pathname + (rest ? '?' + rest : '') + location.hash);
})();`;
