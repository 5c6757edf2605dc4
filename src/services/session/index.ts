import { provideUserSwitchCleanup } from '@/services/access/auth/sign-in';
import { provideSessionActions } from '@/stores/auth-store';
import { clearSessionStateForUserSwitch } from './cleanup';
import { authorizeDevice, checkDeviceAuth } from './device-access';
import { setCurrentStore, setSelectedStore } from './open-outlet';
import { login, loginWithOfflinePasscode, reconnectOnlineWithPasscode, register } from './sign-in';
import { invalidateSession, logout } from './sign-out';
import { checkAuth } from './start-up';

/**
 * Loading this module makes the session work: it gives `useAuthStore` the actions that reach the server, the key store
 * and the database. The application loads it first.
 */
provideSessionActions({
  login,
  loginWithOfflinePasscode,
  register,
  logout,
  invalidateSession,
  checkAuth,
  checkDeviceAuth,
  authorizeDevice,
  setCurrentStore,
  setSelectedStore,
  reconnectOnlineWithPasscode,
});
provideUserSwitchCleanup(clearSessionStateForUserSwitch);

export { ensureStoredSessionIsActive, invalidateSessionAndPrompt } from '@/services/api/session-expiry';
export { closeForbiddenOutlet, closeOpenOutlet } from './open-outlet';
