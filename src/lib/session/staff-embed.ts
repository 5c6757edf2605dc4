import { STAFF_CONSOLE_ORIGINS } from '@/constants/deployment';
import { parseUrl } from '@/lib/api/parse-url';
import { isRecord } from '@/lib/values/guards';

/**
 * The maker's staff console can show the merchant area in a frame of its own. The framed page doesn't sign in: the
 * console hands it a session by a window message. The session lives in memory only, so a reload waits for it again.
 */
export const QV_MERCHANT_DESK_MESSAGE = 'vesk-qv-merchant-desk';
export const QV_MERCHANT_DESK_STATUS_MESSAGE = 'vesk-qv-merchant-desk-status';

const MIN_TOKEN_LENGTH = 20;
const READ_ONLY_ACTIONS = new Set([
  'read',
  'export',
  'view',
  'view_sales',
  'view_inventory',
  'view_financial',
  'view_staff',
]);

export interface QvStaffSession {
  token: string;
  merchantId: string;
  canWrite: boolean;
  owner: { id: string; username: string | null; phone: string | null; email: string | null; role: string };
}

let session: QvStaffSession | null = null;
let listening = false;
const listeners = new Set<() => void>();

const hasPage = () => typeof window !== 'undefined' && typeof window.location?.search === 'string';
const isFramed = () => window.parent !== window;
const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

/** As the frame was opened: the router drops these parameters with the first step inside, and a reload would lose them. */
function readOpenedWith(): string {
  if (!hasPage()) return '';
  const { search } = window.location;
  const isNamed = new URLSearchParams(search).has('qvStaff');
  try {
    if (isNamed) window.sessionStorage.setItem(QV_MERCHANT_DESK_MESSAGE, search);
    else if (isFramed()) return window.sessionStorage.getItem(QV_MERCHANT_DESK_MESSAGE) ?? search;
  } catch {
    // A browser may give a frame no storage.
  }
  return search;
}

const openedWith = readOpenedWith();
const isEmbedRequest = new URLSearchParams(openedWith).get('qvStaff') === '1';

export const isQvStaffEmbedRequest = (): boolean => isEmbedRequest;

export function readQvStaffAllowedOrigin(search: string): string | null {
  const url = parseUrl(new URLSearchParams(search).get('qvOrigin'));
  return url && /^https?:$/.test(url.protocol) ? url.origin : null;
}

export function isTrustedQvStaffOrigin(origin: string): boolean {
  return STAFF_CONSOLE_ORIGINS.includes(origin);
}

export function applyQvStaffMessage(data: unknown, origin: string): QvStaffSession | null {
  if (!isTrustedQvStaffOrigin(origin) || !isRecord(data) || data.type !== QV_MERCHANT_DESK_MESSAGE) return null;
  const { token, merchantId, owner } = data;
  if (typeof token !== 'string' || token.length < MIN_TOKEN_LENGTH) return null;
  if (typeof merchantId !== 'string' || !merchantId) return null;
  if (!isRecord(owner) || typeof owner.id !== 'string') return null;

  if (session?.token === token && session.merchantId === merchantId) return session;
  session = {
    token,
    merchantId,
    canWrite: data.canWrite === true,
    owner: {
      id: owner.id,
      username: textOrNull(owner.username),
      phone: textOrNull(owner.phone),
      email: textOrNull(owner.email),
      role: textOrNull(owner.role) || 'owner',
    },
  };
  for (const listener of [...listeners]) listener();
  return session;
}

/** Tells the console how far this page is. Only an origin on the allow-list ever hears from us. */
function postStatus(state: 'waiting' | 'ready'): void {
  const origin = readQvStaffAllowedOrigin(openedWith);
  if (!isFramed() || !origin || !isTrustedQvStaffOrigin(origin)) return;
  const status = { type: QV_MERCHANT_DESK_STATUS_MESSAGE, state, merchantId: session?.merchantId ?? null };
  window.parent.postMessage(status, origin);
}

export function installQvStaffSessionListener(): void {
  if (listening || !isQvStaffEmbedRequest()) return;
  listening = true;
  window.addEventListener('message', (event) => {
    if (!isFramed() || event.source !== window.parent) return;
    if (applyQvStaffMessage(event.data, event.origin)) postStatus('ready');
  });
  postStatus('waiting');
}

export function getQvStaffSession(): QvStaffSession | null {
  return session;
}

export function getQvStaffToken(): string | null {
  return session?.token ?? null;
}

export function isQvStaffSessionActive(): boolean {
  return session !== null;
}

export function qvStaffCanWrite(): boolean {
  return session?.canWrite ?? false;
}

export function qvStaffAllowsAction(canWrite: boolean, action: string): boolean {
  return canWrite || READ_ONLY_ACTIONS.has(action);
}

/** Calls the listener for every new session, and at once when there is one. */
export function subscribeQvStaffSession(listener: () => void): () => void {
  listeners.add(listener);
  if (session) listener();
  return () => {
    listeners.delete(listener);
  };
}

installQvStaffSessionListener();
