import { create } from 'zustand';
import type { AuthUser } from '@/lib/access/auth-user';
import type { DeviceAuthStatus } from '@/lib/access/device-access';
import type { OfflinePasscodeRequest, OfflinePasscodeResult } from '@/lib/access/offline-passcode';
import { groupAsMoney } from '@/lib/text/grouping';
import { type AuthMode, INITIAL_SESSION, type SelectedStore, type SessionState } from './session-state';

export type { AuthMode } from './session-state';

export interface Registration {
  username: string;
  password: string;
  phone: string;
  email: string;
  otpVerificationToken: string;
}

/** The actions that need the server, the key store or the local database: `services/session` brings them. */
export interface SessionActions {
  /** The signal calls the sign-in off until the server has accepted it. */
  login(phone: string, passcode: string, storeId?: string, signal?: AbortSignal): Promise<void>;
  loginWithOfflinePasscode(request: OfflinePasscodeRequest): Promise<OfflinePasscodeResult>;
  register(account: Registration): Promise<void>;
  logout(): Promise<void>;
  /** Ends the session on this device without asking the server. */
  invalidateSession(reason?: string): Promise<void>;
  /** Takes up the last session at start-up, or ends signed out. Never fails. */
  checkAuth(): Promise<void>;
  checkDeviceAuth(storeId: string): Promise<DeviceAuthStatus>;
  authorizeDevice(storeId: string, code: string): Promise<void>;
  setCurrentStore(storeId: string | null): void;
  setSelectedStore(store: SelectedStore | null): void;
  reconnectOnlineWithPasscode(passcode: string): Promise<void>;
}

interface PlainActions {
  /** The passcode was changed as demanded: the session opens. */
  completeLoginAfterRotation(): void;
  setUser(user: AuthUser): void;
  setAuthMode(mode: AuthMode | null): void;
  requireOnlineLogin(message?: string): void;
  setOfflineRecoveryMessage(message: string | null): void;
  clearError(): void;
}

export type AuthStore = SessionState & PlainActions & SessionActions;

const notLoaded = (): never => {
  throw new Error('The session service is not loaded');
};

/** Who is signed in and which outlet is open, for the whole process. Lives in memory only. */
export const useAuthStore = create<AuthStore>()((set) => ({
  ...INITIAL_SESSION,

  // The session may have ended while the person chose the new passcode.
  completeLoginAfterRotation: () =>
    set(({ user }) => ({ isAuthenticated: user !== null, requiresPasscodeRotation: false })),
  setUser: (user) => set({ user }),
  setAuthMode: (authMode) => set({ authMode }),
  requireOnlineLogin: (message = 'You are back online. Enter your passcode to sync.') =>
    set({ authMode: 'reauth_required', error: null, offlineRecoveryMessage: message }),
  setOfflineRecoveryMessage: (offlineRecoveryMessage) => set({ offlineRecoveryMessage }),
  clearError: () => set({ error: null }),

  login: notLoaded,
  loginWithOfflinePasscode: notLoaded,
  register: notLoaded,
  logout: notLoaded,
  invalidateSession: notLoaded,
  checkAuth: notLoaded,
  checkDeviceAuth: notLoaded,
  authorizeDevice: notLoaded,
  setCurrentStore: notLoaded,
  setSelectedStore: notLoaded,
  reconnectOnlineWithPasscode: notLoaded,
}));

useAuthStore.subscribe(({ selectedStore }, before) => {
  if (selectedStore !== before.selectedStore) groupAsMoney(selectedStore?.currency_code);
});

export function provideSessionActions(actions: SessionActions): void {
  useAuthStore.setState(actions);
}
