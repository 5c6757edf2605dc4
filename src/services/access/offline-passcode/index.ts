export {
  OfflinePasscodeError,
  type OfflinePasscodeRequest,
  type OfflinePasscodeResult,
} from '@/lib/access/offline-passcode';
export { changePasscodeAndSyncLocal, resetForgottenPasscode } from './change-passcode';
export {
  reinforceAllOfflineLoginPhones,
  reinforceOfflineLoginPhone,
  resolveOfflineUserIdByPhone,
} from './login-phones';
export { upsertLocalStoreMemberRow, upsertLocalUserRow } from './people-rows';
export { seedOfflineMembershipsForUser, seedOfflinePasscodeAfterLogin } from './seed';
export { verifyOfflinePasscode } from './verify';
