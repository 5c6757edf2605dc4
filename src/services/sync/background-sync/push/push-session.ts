import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { normalizeId } from '@/lib/ids/normalize-id';
import { getSessionTokenStoreId, getSessionTokenUserId } from '@/lib/session/session-token';
import { currentSyncStoreId } from '@/services/sync/outbox';

export const storeSessionChanged = () =>
  new ApiError('Store session changed; waiting for the correct session before uploading.');

/**
 * The sign-in under which a push began. Somebody else may sign in, or open another outlet, between two of its requests:
 * what is left must not go out under their name.
 */
export class PushSession {
  /** Some tokens don't name their user: then only the very token counts, or the one that replaced it. */
  #expectedToken: string;

  private constructor(
    readonly storeId: string,
    readonly userId: string | null,
    readonly startToken: string,
  ) {
    this.#expectedToken = startToken;
  }

  static async begin(): Promise<PushSession> {
    const token = await secureStorage.getAuthToken();
    if (!token) throw new ApiError('Session expired. Please sign in again to continue syncing changes.', 401);
    return new PushSession((await currentSyncStoreId()) ?? '', await secureStorage.getUserId(), token);
  }

  /** The token for the next request; fails when it isn't this sign-in's any more. */
  async verifyChunkSessionIdentity(): Promise<string> {
    return this.#verify(await secureStorage.getAuthToken());
  }

  /** Takes over the token that the session was given in place of an expired one. */
  async renewedToken(token: string): Promise<string> {
    if (!getSessionTokenUserId(this.startToken)) this.#expectedToken = token;
    return this.#verify(token);
  }

  async #verify(token: string | null): Promise<string> {
    const syncStoreId = await currentSyncStoreId();
    const userId = await secureStorage.getUserId();
    const isOtherUser = userId !== null && this.userId !== null && userId !== this.userId;
    const isOutletOpen = syncStoreId !== null && syncStoreId === normalizeId(this.storeId);
    if (!token || !isOutletOpen || isOtherUser || !this.#isSameSignIn(token, syncStoreId)) throw storeSessionChanged();
    return token;
  }

  #isSameSignIn(token: string, syncStoreId: string): boolean {
    const userId = getSessionTokenUserId(this.startToken);
    if (!userId) return token === this.#expectedToken;
    const startStoreId = getSessionTokenStoreId(this.startToken) ?? this.storeId;
    const storeId = getSessionTokenStoreId(token) ?? syncStoreId;
    return getSessionTokenUserId(token) === userId && normalizeId(storeId) === normalizeId(startStoreId);
  }
}
