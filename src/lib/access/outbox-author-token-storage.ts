import { normalizeId } from '../ids/normalize-id';
import { decodeOutboxAuthorTokenClaims } from '../sync/outbox/row-author';
import { secureStorage } from './secure-storage';

// The server signs a token for each user and outlet. A queued change carries its author's token, so that it can still
// be told who made it when somebody else's sign-in on this till sends it.

const tokenKey = (storeId: string, userId: string) => `outbox_author_token:${storeId}:${userId}`;

export async function saveOutboxAuthorToken(
  storeId: string | null | undefined,
  userId: string | null | undefined,
  token: string | null | undefined,
): Promise<void> {
  if (!storeId || !userId || !token) return;
  await secureStorage.setItem(tokenKey(storeId, userId), token);
}

export async function getOutboxAuthorToken(
  storeId: string | null | undefined,
  userId: string | null | undefined,
): Promise<string | null> {
  if (!storeId || !userId) return null;
  return secureStorage.getItem(tokenKey(storeId, userId));
}

/** For the places where the server hands a token out. On a slow line it may come once somebody else has signed in. */
export async function rememberOutboxAuthorFromHandshake(
  storeId: string | null | undefined,
  userId: string | null | undefined,
  token: string | null | undefined,
): Promise<void> {
  const author = decodeOutboxAuthorTokenClaims(token).userId;
  if (author === null || author === normalizeId(userId)) await saveOutboxAuthorToken(storeId, userId, token);
}
