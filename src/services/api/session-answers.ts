import {
  isInfrastructureForbidden,
  isMembershipLossReason,
  type MembershipLossReason,
  rbacDeniedNotice,
} from '@/lib/access/device-access';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { isSalesRepsOutletUnavailable } from '@/lib/permissions/sales-rep-outlet';
import { getSessionTokenStoreId, getSessionTokenUserId } from '@/lib/session/session-token';
import { isQvStaffSessionActive } from '@/lib/session/staff-embed';
import { showPermissionDenied } from '@/stores/permission-denied-store';
import { flagSalesRepsOutletUnavailableFromApi } from '@/stores/sales-reps-outlet-store';
import { withoutQuery } from './rate-limits';
import { type ApiRequest, unreachableError } from './request';
import { invalidateSessionAndPrompt } from './session-expiry';

export type SessionRefreshResult = 'refreshed' | 'unavailable' | 'missing';

let renewToken: (() => Promise<SessionRefreshResult>) | null = null;

/** The auth service lends its renewal: it calls the server through this client, so the client can't import it. */
export function provideTokenRenewal(renew: () => Promise<SessionRefreshResult>): void {
  renewToken = renew;
}

/**
 * A call made with the signed-in session was answered 401. Gives the token to try again with, or null when the answer
 * stands; a session that can't be renewed ends here, with a notice.
 */
export async function tokenAfterUnauthorized(
  { method, path, options }: ApiRequest,
  refusedToken: string,
  error: ApiError,
): Promise<string | null> {
  if (options.skipSessionInvalidation || isQvStaffSessionActive()) return null;
  // Whoever lost the membership first uploads what was sold before; that flow signs out itself.
  if (isMembershipLossReason(error.reason)) return null;
  // A wrong passcode. Sent again, it would count as a second guess.
  if (error.payload?.code === 'invalid_credentials') return null;

  const stored = await secureStorage.getAuthToken();
  if (stored === refusedToken) {
    const result = await (renewToken?.() ?? 'missing');
    if (result === 'missing') await endSession(path, method !== 'GET');
    // "Token expired." would tell the person nothing: it is the line that failed.
    if (result === 'unavailable')
      throw new ApiError(unreachableError().message, error.statusCode, error.errors, error.payload, error.reason);
    if (result !== 'refreshed') return null;
  }
  return currentTokenOfSameUser(refusedToken);
}

/** Nothing is sent in the name of somebody who signed in meanwhile. */
async function currentTokenOfSameUser(token: string): Promise<string | null> {
  const current = await secureStorage.getAuthToken();
  return current && getSessionTokenUserId(current) === getSessionTokenUserId(token) ? current : null;
}

async function endSession(path: string, isWaitedFor: boolean): Promise<void> {
  try {
    await invalidateSessionAndPrompt({ source: `api:${withoutQuery(path)}`, isWaitedFor });
  } catch (error) {
    console.error('[ApiClient] Failed to end the session:', error);
  }
}

type RecordMembershipLoss = (userId: string, storeId: string, reason: MembershipLossReason) => Promise<void>;

let recordMembershipLoss: RecordMembershipLoss | null = null;

export function provideMembershipRecord(record: RecordMembershipLoss): void {
  recordMembershipLoss = record;
}

let answerMembershipLoss: ((userId: string, storeId: string) => void) | null = null;

/** The session service lends what follows for the person. */
export function provideMembershipAnswer(answer: (userId: string, storeId: string) => void): void {
  answerMembershipLoss = answer;
}

/** Whichever call hears that its sender no longer belongs to the outlet, the device keeps that and acts on it. */
export async function noteMembershipLoss(
  call: ApiRequest,
  token: string | undefined,
  { reason }: ApiError,
): Promise<void> {
  if (!token || !isMembershipLossReason(reason)) return;
  const userId = getSessionTokenUserId(token);
  const storeId = outletOfCall(call, token);
  if (!userId || !storeId) return;
  await recordMembershipLoss?.(userId, storeId, reason);
  answerMembershipLoss?.(userId, storeId);
}

/** Null for a call about a record that may be any outlet's: its refusal says nothing of the open one. */
function outletOfCall({ path, headers }: ApiRequest, token: string): string | null {
  const inAddress = /^\/stores\/([\w-]+)|[?&]store(?:Id|_id)=([\w-]+)/.exec(path);
  const named = headers['X-Store-Id'] ?? inAddress?.[1] ?? inAddress?.[2];
  return named ?? (path.startsWith('/sync/') ? getSessionTokenStoreId(token) : null);
}

/** Tells the person, or the log, about a refusal that the caller did not ask to keep quiet. */
export function noteRefusal({ method, path, options }: ApiRequest, error: ApiError): void {
  if (error.statusCode === 404 && !options.suppressExpectedNotFoundLog) {
    console.error('[ApiClient] Not found:', method, withoutQuery(path));
  }
  if (isSalesRepsOutletUnavailable(error)) flagSalesRepsOutletUnavailableFromApi();
  if (
    error.statusCode === 403 &&
    !options.suppressPermissionDenied &&
    !isMembershipLossReason(error.reason) &&
    !isInfrastructureForbidden(path, error.payload)
  ) {
    showPermissionDenied(rbacDeniedNotice(error.payload));
  }
}
