import { decodeBase64UrlJson } from '@/lib/access/base64url-json';
import { serverClockOffsetMs } from '@/lib/api/server-clock';
import { isRecord } from '@/lib/values/guards';

/** A token that ends within this time is no longer used: the request it signs has to arrive first. */
const EXPIRY_MARGIN_MS = 60_000;

type Claims = Record<string, unknown>;

/** Reads the claims of a signed token. Its signature is the server's business. */
function readClaims(token: string | null | undefined): Claims | null {
  const encoded = token?.split('.')[1];
  if (encoded === undefined || typeof atob !== 'function') return null;
  try {
    return decodeBase64UrlJson(encoded);
  } catch (error) {
    console.warn('[SessionToken] Failed to decode token payload', error);
    return null;
  }
}

function secondsAsMs(claim: unknown): number | null {
  const seconds = typeof claim === 'number' || typeof claim === 'string' ? Number(claim) : Number.NaN;
  return Number.isFinite(seconds) && seconds > 0 ? seconds * 1000 : null;
}

const filledText = (claim: unknown): string | null => (typeof claim === 'string' && claim.trim()) || null;

export function getSessionTokenExpiryMs(token: string | null | undefined): number | null {
  return secondsAsMs(readClaims(token)?.exp);
}

export function getSessionTokenIssuedAtMs(token: string | null | undefined): number | null {
  return secondsAsMs(readClaims(token)?.iat);
}

export function getSessionTokenUserId(token: string | null | undefined): string | null {
  const claims = readClaims(token);
  return filledText(claims?.sub) ?? filledText(claims?.user_id) ?? filledText(claims?.id);
}

/** The outlet the token was issued for. */
export function getSessionTokenStoreId(token: string | null | undefined): string | null {
  const claims = readClaims(token);
  const context = isRecord(claims?.ctx) ? claims.ctx : null;
  return filledText(context?.store_id) ?? filledText(claims?.store_id);
}

export function isSessionTokenExpired(token: string | null | undefined): boolean {
  const expiry = getSessionTokenExpiryMs(token);
  // The server's clock made it and judges it. A till's may be hours off.
  return expiry === null || expiry <= Date.now() - (serverClockOffsetMs() ?? 0) + EXPIRY_MARGIN_MS;
}
