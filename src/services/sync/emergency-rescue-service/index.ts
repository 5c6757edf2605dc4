export { type BackupResult, backupPendingUploadsAfterSyncCycle, backupPendingUploadsBeforeUpdate } from './back-up';
export { type RestoreResult, restorePendingUploadsBackupIfNeeded } from './restore';
