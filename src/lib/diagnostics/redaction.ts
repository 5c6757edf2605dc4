import { isRecord } from '@/lib/values/guards';

/** Kinds of sign-in values that can arrive in an address, matched on the normalised key. */
export const AUTH_KEY_PATTERNS = {
  passcode: /passcode|^pin$|(?:new|current|old|confirm|staff|login|offline|user|member|store|default|temp|raw)pin$/,
  phone: /^(?:phone|mobile|telephone|phonenumber|mobilenumber|loginphone|userphone|memberphone|offlinephone)$/,
  choices: /^(?:choices|loginchoices|stores|storelist|storechoices)$/,
} as const;

type AuthKeyKind = keyof typeof AUTH_KEY_PATTERNS;

const KINDS = Object.keys(AUTH_KEY_PATTERNS) as AuthKeyKind[];
export const MAX_SENSITIVE_KEY_LENGTH = 80;

const normalizeKey = (key: string) => key.toLowerCase().replace(/[-_\s]/g, '');

function authKeyKind(key: string): AuthKeyKind | null {
  const name = normalizeKey(key);
  if (!name || name.length > MAX_SENSITIVE_KEY_LENGTH) return null;
  return KINDS.find((kind) => AUTH_KEY_PATTERNS[kind].test(name)) ?? null;
}

export function isSensitiveAuthQueryKey(key: string): boolean {
  return authKeyKind(key) !== null;
}

export interface ScrubbedSearch {
  search: string;
  passcode: string | null;
  phone: string | null;
  choices: string | null;
}

/** Takes the sign-in values out of a query text; of each kind the first one that isn't empty is handed on. */
export function scrubSensitiveSearch(search: string): ScrubbedSearch {
  const taken: Record<AuthKeyKind, string | null> = { passcode: null, phone: null, choices: null };
  const query = new URLSearchParams(search);
  const sensitiveKeys = new Set<string>();
  for (const [key, value] of query) {
    const kind = authKeyKind(key);
    if (!kind) continue;
    sensitiveKeys.add(key);
    taken[kind] ||= value || null;
  }
  if (sensitiveKeys.size === 0) {
    return { search: search && !search.startsWith('?') ? `?${search}` : search, ...taken };
  }
  for (const key of sensitiveKeys) query.delete(key);
  const rest = query.toString();
  return { search: rest && `?${rest}`, ...taken };
}

/** Removes sign-in values from the query part of an address or of a text that ends with one. */
export function redactSensitiveQueryString(text: string): string {
  const queryStart = text.indexOf('?');
  if (queryStart < 0 || !text.includes('=')) return text;
  const fragmentStart = text.indexOf('#', queryStart);
  const queryEnd = fragmentStart < 0 ? text.length : fragmentStart;
  const query = text.slice(queryStart, queryEnd);
  const scrubbed = scrubSensitiveSearch(query).search;
  return scrubbed === query ? text : text.slice(0, queryStart) + scrubbed + text.slice(queryEnd);
}

const SECRET_NAME = /token|password|secret|authorization|cookie|credential|apikey|(?:hash|salt)$/;

/** A key whose value must never leave the device in a log line or a report. */
function isSecretKey(key: string): boolean {
  return SECRET_NAME.test(normalizeKey(key)) || authKeyKind(key) === 'passcode';
}

const REMOVED = '[removed]';
const BEARER = /\bBearer\s+[\w~+/.=-]+/gi;
const SIGNED_TOKEN = /\beyJ[\w-]+\.[\w-]+\.[\w-]*/g;
const QUERY_VALUE = /([?&]([^=&\s#]+)=)[^&\s#]*/g;
/** Here the engine quotes the text that it couldn't read, which may be anybody's record. */
const UNREAD_JSON = /".{0,60}"(?:\.{3})? is not valid JSON/gs;
const JSON_VALUE = /("([^"\\]+)"\s*:\s*)(?:"(?:[^"\\]|\\.)*"|[\d.]+)/g;

/** Masks tokens and secret values inside a text: an address, a header, a body that was put into a message. */
export function redactSecretText(text: string): string {
  const maskNamed = (mask: string) => (whole: string, head: string, key: string) =>
    isSecretKey(key) ? head + mask : whole;
  return text
    .replace(BEARER, `Bearer ${REMOVED}`)
    .replace(SIGNED_TOKEN, REMOVED)
    .replace(UNREAD_JSON, `${REMOVED} is not valid JSON`)
    .replace(QUERY_VALUE, maskNamed(REMOVED))
    .replace(JSON_VALUE, maskNamed(`"${REMOVED}"`));
}

/** A copy of any value as plain data that JSON can hold, without secrets at any depth. */
export function redactSecrets(value: unknown, within: readonly unknown[] = []): unknown {
  if (typeof value === 'string') return redactSecretText(value);
  if (typeof value === 'bigint') return String(value);
  if (typeof value === 'function' || typeof value === 'symbol') return undefined;
  if (typeof value !== 'object' || value === null) return value;
  if (within.includes(value)) return '[circular]';
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : value.toISOString();
  if (ArrayBuffer.isView(value)) return `[${value.byteLength} bytes]`;

  const inner = [...within, value];
  if (Array.isArray(value)) return value.map((entry) => redactSecrets(entry, inner));
  const members: [string, unknown][] =
    value instanceof Map ? [...value].map(([k, v]) => [String(k), v]) : Object.entries(value);
  if (value instanceof Error) members.unshift(['name', value.name], ['message', value.message]);
  return Object.fromEntries(
    members.filter(([key]) => !isSecretKey(key)).map(([key, member]) => [key, redactSecrets(member, inner)]),
  );
}

/** Drops sensitive keys of one record and cleans its texts; nested records are left to `redactSecrets`. */
function redactRecord(record: Record<string, unknown>): void {
  for (const [key, value] of Object.entries(record)) {
    if (isSensitiveAuthQueryKey(key)) delete record[key];
    else if (typeof value === 'string') record[key] = redactSensitiveQueryString(value);
  }
}

function dropSecrets(record: Record<string, unknown>): void {
  const clean = redactSecrets(record) as Record<string, unknown>;
  for (const key of Object.keys(record)) {
    if (key in clean) record[key] = clean[key];
    else delete record[key];
  }
}

/** As people write one. Times, ids and places in the code have signs within or beside them. */
const PHONE_NUMBER = /(^|[^\w.-])\+?\d(?: ?\d){8,14}(?![\w-])/g;

export const EMAIL = /[\w.+-]{1,64}@[\w-]+\.[\w.]+/g;

const withoutContacts = (text: string) => text.replace(EMAIL, REMOVED).replace(PHONE_NUMBER, `$1${REMOVED}`);

/** Cleans a breadcrumb in place, before it is recorded. */
export function redactObservabilityBreadcrumb<T>(breadcrumb: T): T {
  if (!isRecord(breadcrumb)) return breadcrumb;
  const crumb: Record<string, unknown> = breadcrumb;
  if (typeof crumb.message === 'string') {
    crumb.message = withoutContacts(redactSensitiveQueryString(crumb.message));
  }
  if (isRecord(crumb.data)) redactRecord(crumb.data);
  dropSecrets(crumb);
  return breadcrumb;
}

/** Cleans an error report in place, before it leaves the device. */
export function redactObservabilityEvent<T>(event: T): T {
  if (!isRecord(event)) return event;
  const report: Record<string, unknown> = event;
  const { request } = report;
  if (isRecord(request)) {
    if (typeof request.url === 'string') request.url = redactSensitiveQueryString(request.url);
    if (typeof request.query_string === 'string') {
      request.query_string = scrubSensitiveSearch(request.query_string).search.slice(1);
    }
    if (isRecord(request.headers)) redactRecord(request.headers);
  }
  if (typeof report.transaction === 'string') report.transaction = redactSensitiveQueryString(report.transaction);
  if (isRecord(report.extra)) redactRecord(report.extra);
  if (isRecord(report.tags)) redactRecord(report.tags);
  if (Array.isArray(report.breadcrumbs)) report.breadcrumbs.forEach(redactObservabilityBreadcrumb);
  dropSecrets(report);
  const { exception } = report;
  if (isRecord(exception) && Array.isArray(exception.values)) {
    for (const error of exception.values) if (error.value) error.value = withoutContacts(error.value);
  }
  return event;
}
