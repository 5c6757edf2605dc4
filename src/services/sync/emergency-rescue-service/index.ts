export { backupPendingUploadsAfterSyncCycle, backupPendingUploadsBeforeUpdate } from './back-up';
export { restorePendingUploadsBackupIfNeeded } from './restore';
