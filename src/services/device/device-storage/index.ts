export { clearSyncedQueueNow, type FreedSpace, freeUpDeviceSpace } from './free-up';
export {
  describeStoragePersistence,
  ensureStoragePersistence,
  getCachedStoragePersistence,
  getStoragePersistenceSnapshot,
  type StoragePersistence,
  type StoragePersistenceSnapshot,
} from './persistence';
export {
  type DeviceStorageSnapshot,
  formatBytes,
  formatCacheUsageLines,
  getDeviceStorageSnapshot,
  getDeviceStorageWarnings,
} from './snapshot';
