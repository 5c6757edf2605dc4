import type { StoreRow } from '@/db/schema/rows';
import type { AuthUser } from '@/lib/access/auth-user';
import type { DeviceAuthStatus } from '@/lib/access/device-access';
import type { StoreAudience } from '@/lib/settings/store-audience';

/**
 * How a session is backed: by the server, by the local passcode copy only, or by the local copy until the cashier
 * enters the passcode once more to go online.
 */
export type AuthMode = 'online' | 'offline' | 'reauth_required';

/**
 * The open outlet: its local `stores` row with the audiences as a list and the flag as a boolean. After an offline
 * sign-in only the outlet's identity, money and contact fields are there.
 */
export interface SelectedStore extends Partial<Omit<StoreRow, 'id' | 'target' | 'is_active'>> {
  id: string;
  is_active: boolean;
  target?: StoreAudience[];
  /** The user's role in the outlet, where the record came from an answer that names it. */
  role?: string | null;
  member_role?: string | null;
}

/** Who is signed in, how, and which outlet is open on this device. */
export interface SessionState {
  user: AuthUser | null;
  /** A session is open and may use the till; false while the passcode has to be changed first. */
  isAuthenticated: boolean;
  authMode: AuthMode | null;
  /** An action or the start-up check is running. */
  isLoading: boolean;
  isSigningOut: boolean;
  /** The last failure, for the sign-in screens. */
  error: string | null;
  currentStoreId: string | null;
  selectedStore: SelectedStore | null;
  /** This device's standing at the open outlet. */
  deviceAuthStatus: DeviceAuthStatus | null;
  /** The outlets that this user has opened on this device. */
  cachedStoreIds: string[];
  /** A notice shown while signed in: a passcode to change, a sync that has not finished, back online. */
  offlineRecoveryMessage: string | null;
  requiresPasscodeRotation: boolean;
  lastCriticalConvergenceAt: string | null;
  criticalConvergenceWarning: string | null;
}

export const INITIAL_SESSION: SessionState = {
  user: null,
  isAuthenticated: false,
  authMode: null,
  isLoading: true,
  isSigningOut: false,
  error: null,
  currentStoreId: null,
  selectedStore: null,
  deviceAuthStatus: null,
  cachedStoreIds: [],
  offlineRecoveryMessage: null,
  requiresPasscodeRotation: false,
  lastCriticalConvergenceAt: null,
  criticalConvergenceWarning: null,
};

/** Where a session stands: the open outlet and the outlets that the user may go back to. */
export type OpenOutlet = Pick<SessionState, 'currentStoreId' | 'selectedStore' | 'cachedStoreIds'>;

export const NO_OUTLET: OpenOutlet = { currentStoreId: null, selectedStore: null, cachedStoreIds: [] };

const NO_CONVERGENCE = { lastCriticalConvergenceAt: null, criticalConvergenceWarning: null };

const NOBODY = { user: null, isAuthenticated: false, authMode: null } as const;

type Change = Partial<SessionState>;

export const withOutletId = (ids: string[], id: string | null): string[] =>
  id === null || ids.includes(id) ? ids : [...ids, id];

export const actionStarted: Change = { isLoading: true, error: null };

export function signedInOnline(user: AuthUser, requiresPasscodeRotation: boolean, outlet: OpenOutlet): Change {
  return {
    user,
    isAuthenticated: !requiresPasscodeRotation,
    authMode: 'online',
    isLoading: false,
    error: null,
    ...outlet,
    offlineRecoveryMessage: null,
    requiresPasscodeRotation,
    ...NO_CONVERGENCE,
  };
}

/** A sign-in that only waits for the choice of an outlet keeps the account and shows no error. */
export function signInFailed(error: string | null, accountToChooseFor: AuthUser | null = null): Change {
  return {
    ...NOBODY,
    user: accountToChooseFor,
    isLoading: false,
    error,
    ...NO_OUTLET,
    offlineRecoveryMessage: null,
    ...NO_CONVERGENCE,
  };
}

export function signedInOffline(user: AuthUser, requiresPasscodeRotation: boolean, outlet: OpenOutlet): Change {
  return {
    ...signedInOnline(user, requiresPasscodeRotation, outlet),
    authMode: 'offline',
    deviceAuthStatus: null,
    offlineRecoveryMessage: requiresPasscodeRotation
      ? 'Passcode rotation required soon. Ask an owner to rotate when you are back online.'
      : null,
  };
}

export function registered(user: AuthUser): Change {
  return {
    user,
    isAuthenticated: true,
    authMode: 'online',
    isLoading: false,
    error: null,
    ...NO_OUTLET,
    offlineRecoveryMessage: null,
    ...NO_CONVERGENCE,
  };
}

export const signedOut: Change = {
  ...NOBODY,
  isLoading: false,
  error: null,
  ...NO_OUTLET,
  deviceAuthStatus: null,
  offlineRecoveryMessage: null,
};

/** The outlet's id stays for the next sign-in on this till. */
export function invalidated(state: SessionState, reason: string): Change {
  return {
    ...NOBODY,
    isLoading: false,
    error: reason,
    currentStoreId: openStoreIdOf(state),
    selectedStore: null,
    deviceAuthStatus: null,
    offlineRecoveryMessage: null,
    requiresPasscodeRotation: false,
    ...NO_CONVERGENCE,
  };
}

export const openStoreIdOf = ({ currentStoreId, selectedStore }: SessionState): string | null =>
  currentStoreId ?? selectedStore?.id ?? null;

export function storeIdChosen(state: SessionState, storeId: string | null): Change {
  return {
    currentStoreId: storeId,
    cachedStoreIds: withOutletId(state.cachedStoreIds, storeId),
    offlineRecoveryMessage: null,
    ...NO_CONVERGENCE,
  };
}

export function storeChosen(state: SessionState, store: SelectedStore | null): Change {
  return {
    selectedStore: store,
    currentStoreId: store?.id ?? null,
    cachedStoreIds: withOutletId(state.cachedStoreIds, store?.id ?? null),
    offlineRecoveryMessage: null,
  };
}
