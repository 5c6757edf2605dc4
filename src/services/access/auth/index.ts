import * as account from './account-calls';
import { authorizeDevice, checkDeviceAuthorization, getKnownDeviceAuthorization } from './device-authorization';
import * as profile from './profile';
import * as tokens from './session-tokens';
import * as signIn from './sign-in';
import { fetchUserStoresFromApi, getUserStores, refreshUserStores } from './user-stores';

export type { AuthResponse } from './sign-in';
export { invalidateUserStoresCache, peekCachedUserStores, type UserStore } from './user-stores';

/** The account at the server: signing in and out, the session's tokens, the profile and the user's outlets. */
export const authService = {
  requestLogin: signIn.requestLogin,
  login: signIn.login,
  register: signIn.register,
  storeLogin: signIn.storeLogin,
  storeAuthData: signIn.storeAuthData,

  isAuthenticated: tokens.isAuthenticated,
  ensureActiveServerSession: tokens.ensureActiveServerSession,
  refreshSession: tokens.refreshSession,
  rotateRefreshToken: tokens.rotateRefreshToken,
  serverHeardOfSignOut: tokens.serverHeardOfSignOut,
  switchStoreContext: tokens.switchStoreContext,
  moveSessionTo: tokens.moveSessionTo,
  logout: tokens.logout,

  getCurrentUser: profile.getCurrentUser,
  refreshProfileFromServer: profile.refreshProfileFromServer,
  updateProfile: profile.updateProfile,

  loginWithPassword: account.loginWithPassword,
  setPassword: account.setPassword,
  requestPasswordReset: account.requestPasswordReset,
  verifyPasswordReset: account.verifyPasswordReset,
  resetPassword: account.resetPassword,
  requestPasscodeReset: account.requestPasscodeReset,
  verifyPasscodeReset: account.verifyPasscodeReset,
  resetPasscode: account.resetPasscode,
  completeOnboarding: account.completeOnboarding,
  updatePassword: account.updatePassword,
  updatePasscode: account.updatePasscode,
  getStoreMembers: account.getStoreMembers,
  deleteStore: account.deleteStore,

  getUserStores,
  refreshUserStores,
  fetchUserStoresFromApi,

  checkDeviceAuthorization,
  getKnownDeviceAuthorization,
  authorizeDevice,
};
