import { getLocalDb } from '@/db';
import { type AuthUser, userFromPasscodeStoreChoice } from '@/lib/access/auth-user';
import { isMembershipLossReason } from '@/lib/access/device-access';
import {
  OfflinePasscodeError,
  type OfflinePasscodeRequest,
  type OfflinePasscodeResult,
} from '@/lib/access/offline-passcode';
import { clearPasscodeLocksFor } from '@/lib/access/passcode-lockout';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { isSlowServer, withinServerWait } from '@/lib/async/server-or-device';
import { storeChoicesOf } from '@/lib/session/store-choice';
import { messageOr } from '@/lib/values/error-message';
import { type AuthResponse, authService } from '@/services/access/auth';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { clearServerSession, revokeSession } from '@/services/access/auth/session-tokens';
import type { PasscodeLogin } from '@/services/access/auth/sign-in';
import { activeMemberSql, recordMembershipLoss } from '@/services/access/membership';
import {
  seedOfflineMembershipsForUser,
  seedOfflinePasscodeAfterLogin,
  verifyOfflinePasscode,
} from '@/services/access/offline-passcode';
import { findUserIdsOfSignIn } from '@/services/access/offline-passcode/verify';
import { leadToSignIn, logoutOrInvalidate } from '@/services/api/session-expiry';
import { withUnsentWork } from '@/services/api/unsent-here';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { type Registration, useAuthStore } from '@/stores/auth-store';
import { recordMeaningfulActivity } from '@/stores/last-activity';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { useOnlineReconnectStore } from '@/stores/online-reconnect-store';
import {
  actionStarted,
  NO_OUTLET,
  type OpenOutlet,
  registered,
  signedInOffline,
  signedInOnline,
  signInFailed,
  withOutletId,
} from '@/stores/session-state';
import { noteSignInPasscode } from '@/stores/weak-passcode-hint-store';
import { clearSessionStateForUserSwitch } from './cleanup';
import { scheduleSessionCriticalConvergence } from './convergence';
import { askAheadAboutDevice } from './device-access';
import { outletToSendFor } from './home-outlet';
import { migrateLegacyOfflinePasscodes } from './legacy-passcodes';
import { closeOpenOutlet, restoreStoreStateForUser } from './open-outlet';
import { markUncleanShutdown } from './shutdown-marks';
import { forgetAwaitingPasscode } from './sign-up/awaiting-passcode';

export async function login(phone: string, passcode: string, storeId?: string, signal?: AbortSignal): Promise<void> {
  useAuthStore.setState(actionStarted);
  try {
    const answer = await authService.login({ phone, passcode, storeId }, signal);
    const { user, store } = answer;
    if (store) askAheadAboutDevice(store.id);
    await forgetSignUp();
    await seedOfflineSignIn(answer, phone, passcode);
    await seedMemberships(user.id);
    const outlet = await outletAfterLogin(answer, storeId);
    const mustRotate = Boolean(answer.passcode?.requires_rotation);
    useAuthStore.setState(signedInOnline(user, mustRotate, outlet));
    if (!mustRotate) scheduleSessionCriticalConvergence(outlet.currentStoreId, 'login', user.id);
    migrateLegacyOfflinePasscodes({ username: user.username, userId: user.id }).catch((error) => {
      console.warn('[AuthStore] Legacy passcode migration failed', error);
    });
    noteSignInPasscode(passcode);
    void recordMeaningfulActivity();
    void markUncleanShutdown();
  } catch (error) {
    await keepRefusal(error, { phone, passcode, storeId });
    // A passcode that opens several outlets is no failure to show: the person chooses one.
    const isChoice = error instanceof ApiError && error.statusCode === 409;
    const shown = isChoice ? null : messageOr(error, 'Login failed');
    useAuthStore.setState(signInFailed(shown, userFromPasscodeStoreChoice(error)));
    throw error;
  }
}

/** A demo or a sign-up that was given up must not lend its passcode to this person's next store. */
async function forgetSignUp(): Promise<void> {
  useOnboardingStore.getState().reset();
  await forgetAwaitingPasscode();
}

/** By name and passcode. Gives the outlet, which is open only once it has been entered and the device checked for it. */
export async function loginAtSharedTill(memberId: string, passcode: string) {
  const answer = await authService.storeLogin(memberId, passcode).catch(async (error) => {
    await keepRefusalByName(error, memberId);
    throw error;
  });
  const { user, store } = answer;
  await closeOpenOutlet();
  if (!store) {
    await clearServerSession();
    throw new Error('The server did not say which store this is. Please try again.');
  }
  askAheadAboutDevice(store.id);
  await forgetSignUp();
  await seedOfflineSignIn(answer, user.phone, passcode);
  await seedMemberships(user.id);
  const mustRotate = Boolean(answer.passcode?.requires_rotation);
  const cachedStoreIds = await secureStorage.getStoreIdsForUser(user.id);
  useAuthStore.setState(signedInOnline(user, mustRotate, { ...NO_OUTLET, cachedStoreIds }));
  if (!mustRotate) noteSignInPasscode(passcode);
  void recordMeaningfulActivity();
  void markUncleanShutdown();
  return { storeId: store.id, mustRotate };
}

/** Whoever the server turns away as suspended or removed must not get in by cutting the network. */
async function keepRefusal(error: unknown, { phone, passcode, storeId }: PasscodeLogin): Promise<void> {
  if (!(error instanceof ApiError) || !isMembershipLossReason(error.reason)) return;
  for (const userId of await findUserIdsOfSignIn({ phone, passcode }).catch(() => [])) {
    await recordMembershipLoss(userId, storeId ?? null, error.reason);
  }
}

/** By name they were asked for one outlet: the others stay open to them. */
async function keepRefusalByName(error: unknown, memberId: string): Promise<void> {
  if (!(error instanceof ApiError) || !isMembershipLossReason(error.reason)) return;
  const find = 'SELECT user_id, store_id FROM store_members WHERE id = ?';
  const member = await getLocalDb()
    .then((db) => db.getFirstAsync<{ user_id: string; store_id: string }>(find, [memberId]))
    .catch(() => null);
  if (member) await recordMembershipLoss(member.user_id, member.store_id, error.reason);
}

/** Whom the server has let in, this device lets in without it, whatever was typed here before. */
async function seedOfflineSignIn(
  answer: AuthResponse,
  loginPhone: string,
  passcode: string,
  store = answer.store,
): Promise<void> {
  await seedOfflinePasscodeAfterLogin({
    user: answer.user,
    passcode,
    loginPhone,
    store,
    membershipId: answer.membershipId,
    passcodeMeta: answer.passcode,
  });
  await clearPasscodeLocksFor({ phone: loginPhone, username: answer.user.username });
}

/** The outlets that the person can sign in to without the server: as it lists them, else as this device knows them. */
async function seedMemberships(userId: string): Promise<void> {
  const listed = authService.getUserStores();
  try {
    await seedOfflineMembershipsForUser(userId, await withinServerWait(listed));
    return;
  } catch (error) {
    console.warn('[AuthStore] Failed to seed offline memberships after login', error);
    if (isSlowServer(error)) {
      void listed.then(
        (late) => seedOfflineMembershipsForUser(userId, late),
        () => {},
      );
    }
  }
  try {
    const db = await getLocalDb();
    const known = await db.getAllAsync<{ id: string; name: string; membershipId: string; role: string }>(
      `SELECT m.store_id AS id, COALESCE(s.name, 'Store') AS name, m.id AS membershipId, m.role
       FROM store_members m LEFT JOIN stores s ON s.id = m.store_id
       WHERE m.user_id = ? AND ${activeMemberSql('m')}`,
      [userId],
    );
    await seedOfflineMembershipsForUser(userId, known);
  } catch (error) {
    console.warn('[AuthStore] Failed to seed offline memberships from local cache', error);
  }
}

async function outletAfterLogin({ user, store }: AuthResponse, askedFor: string | undefined): Promise<OpenOutlet> {
  if (store) await rememberOpenStore(store.id);
  else if (!askedFor) await secureStorage.clearCurrentStoreId();
  if (!store && !askedFor) return { ...NO_OUTLET, cachedStoreIds: await secureStorage.getStoreIdsForUser(user.id) };

  const restored = await restoreStoreStateForUser(user.id);
  if (!store) return restored;
  return { ...restored, currentStoreId: store.id, cachedStoreIds: withOutletId(restored.cachedStoreIds, store.id) };
}

export async function loginWithOfflinePasscode(request: OfflinePasscodeRequest): Promise<OfflinePasscodeResult> {
  useAuthStore.setState(actionStarted);
  try {
    const verified = await verifyOfflinePasscode(request);
    const { user, store, passcode } = verified;
    await forgetSignUp();
    const previousUserId = await secureStorage.getUserId();
    if (!shouldPreserveOfflineServerSession({ previousUserId, nextUserId: user.id })) await clearServerSession();
    if (previousUserId && previousUserId !== user.id) await clearSessionStateForUserSwitch(previousUserId, user.id);
    await secureStorage.setUserId(user.id);
    await secureStorage.setUsername(user.username);
    await (store ? rememberOpenStore(store.id) : secureStorage.clearCurrentStoreId());

    const outlet: OpenOutlet = {
      currentStoreId: store?.id ?? null,
      selectedStore: store,
      cachedStoreIds: await secureStorage.getStoreIdsForUser(user.id),
    };
    useAuthStore.setState(signedInOffline(user, passcode.requires_rotation, outlet));
    noteSignInPasscode(request.passcode);
    void recordMeaningfulActivity();
    return verified;
  } catch (error) {
    useAuthStore.setState({ isLoading: false });
    throw error;
  }
}

/** The server's tokens stay only for the person they were given to. */
export function shouldPreserveOfflineServerSession(ids: {
  previousUserId: string | null | undefined;
  nextUserId: string | null | undefined;
}): boolean {
  const previous = ids.previousUserId?.trim();
  return Boolean(previous) && previous === ids.nextUserId?.trim();
}

export async function register(account: Registration): Promise<void> {
  useAuthStore.setState(actionStarted);
  try {
    const { otpVerificationToken, ...rest } = account;
    const { user } = await authService.register({ ...rest, otp_verification_token: otpVerificationToken });
    useAuthStore.setState(registered(user));
    void recordMeaningfulActivity();
  } catch (error) {
    useAuthStore.setState(signInFailed(messageOr(error, 'Registration failed')));
    throw error;
  }
}

export const WRONG_PASSCODE = 'Incorrect passcode.';

const openStoreId = (): string | null => {
  const { selectedStore, currentStoreId } = useAuthStore.getState();
  return selectedStore?.id ?? currentStoreId;
};

/** Checks the signed-in person's passcode against this device. */
export async function verifyOwnPasscode(passcode: string): Promise<void> {
  const { user } = useAuthStore.getState();
  if (!user) throw new Error('Nobody is signed in. Sign in again to continue.');
  const { phone, username } = user;
  try {
    const found = await verifyOfflinePasscode({ passcode, phone, username, storeId: openStoreId() });
    // Two people may share a number: only the one whose session it is opens it.
    if (found.user.id !== user.id) throw new OfflinePasscodeError(WRONG_PASSCODE, 'invalid');
  } catch (error) {
    // Without an open outlet the passcode fits several of them, which is no question here.
    const fitsSeveral = error instanceof OfflinePasscodeError && error.code === 'ambiguous';
    if (!fitsSeveral || !error.choices?.some((choice) => choice.user.id === user.id)) throw error;
  }
}

/** A till that sold on without the server goes online again once its cashier has entered the passcode. */
export async function reconnectOnlineWithPasscode(passcode: string): Promise<void> {
  const { user } = useAuthStore.getState();
  const phone = user?.phone.trim();
  if (!phone) throw new Error('This till does not have a saved phone number. Sign in from the login screen once.');
  if (!user?.id) throw new Error('Current cashier details are unavailable. Sign in from the login screen.');

  const refusal = await verifyOwnPasscode(passcode).then(
    () => null,
    (error: unknown) => (isOutdatedRefusal(error) ? error : Promise.reject(error)),
  );
  const answer = await requestReconnect({ phone, passcode, storeId: openStoreId() }, refusal);
  refuseOtherAccount(answer, user);

  await authService.storeAuthData(answer, { loginPhone: phone });
  // The person may have opened another outlet since they were asked.
  const { selectedStore } = useAuthStore.getState();
  const store = selectedStore && { id: selectedStore.id, name: selectedStore.name ?? '' };
  await seedOfflineSignIn(answer, phone, passcode, answer.store ?? store);
  await authService.switchStoreContext(openStoreId(), selectedStore?.merchant_id);
  // Nobody waits for this after an unlock: whoever has signed out since stays so.
  if (useAuthStore.getState().user?.id !== user.id) return;
  useAuthStore.setState({
    user: answer.user,
    isAuthenticated: true,
    authMode: 'online',
    error: null,
    offlineRecoveryMessage: null,
    requiresPasscodeRotation: Boolean(answer.passcode?.requires_rotation),
  });
  useOnlineReconnectStore.getState().dismiss();
  void seedMemberships(answer.user.id);
  triggerForegroundSync('manual').catch((error) => {
    console.warn('[AuthStore] Sync after online reconnect failed', error);
  });
}

/** The passcode may have been changed on another device, or the person let back in: the server knows. */
export const isOutdatedRefusal = (error: unknown): error is OfflinePasscodeError =>
  error instanceof OfflinePasscodeError && (error.code === 'invalid' || error.code === 'not-found');

async function requestReconnect(
  credentials: { phone: string; passcode: string; storeId: string | null },
  refusal: OfflinePasscodeError | null,
): Promise<AuthResponse> {
  try {
    return await authService.requestLogin(credentials);
  } catch (error) {
    const choice = await outletToSendFor(storeChoicesOf(error));
    if (choice && !credentials.storeId) return requestReconnect({ ...credentials, storeId: choice.storeId }, refusal);
    await keepRefusal(error, credentials);
    if (!(error instanceof ApiError)) throw error;
    if (isMembershipLossReason(error.reason)) await endSessionOfRemoved(error.message);
    // No line, or some network's own page.
    if (!error.payload) {
      if (refusal) throw refusal;
      throw new Error('Could not reach Vesk yet. Keep selling and try again in a moment.');
    }
    if (error.statusCode === 401) throw new Error(WRONG_PASSCODE);
    throw new Error(error.message || 'Could not sync this till. Try again.');
  }
}

/** This device had let them in before it heard. What they sold here goes out once the owner signs in. */
async function endSessionOfRemoved(message: string): Promise<void> {
  await logoutOrInvalidate('[AuthStore] Sign-out failed; ending the session on this device', message);
  leadToSignIn({ title: 'Access Ended', message: await withUnsentWork(message) });
}

/** For a device whose copy of the passcode is lost or outdated. False when the server couldn't be asked. */
export async function isOwnPasscodeAtServer(passcode: string): Promise<boolean> {
  const { user } = useAuthStore.getState();
  const phone = user?.phone.trim();
  if (!user || !phone) return false;
  const credentials = { phone, passcode, storeId: openStoreId() };
  try {
    const answer = await authService.requestLogin(credentials);
    refuseOtherAccount(answer, user);
    await seedOfflineSignIn(answer, phone, passcode);
    // The till's own session goes on.
    void revokeSession(answer.token, answer.refresh_token);
  } catch (error) {
    // It opens several outlets: whose it is has been said.
    if (userFromPasscodeStoreChoice(error)?.id === user.id) return true;
    await keepRefusal(error, credentials);
    if (!(error instanceof ApiError)) throw error;
    if (!error.payload) return false;
    throw error.statusCode === 401 ? new Error(WRONG_PASSCODE) : error;
  }
  return true;
}

/** Phones are shared. The session of somebody else is given back unused, and the till's own stays as it was. */
function refuseOtherAccount(answer: AuthResponse, user: AuthUser): void {
  if (answer.user.id === user.id && useAuthStore.getState().user?.id === user.id) return;
  void revokeSession(answer.token, answer.refresh_token);
  throw new Error('That passcode belongs to a different account. Ask that person to sign in.');
}
