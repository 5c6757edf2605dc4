export { clearSyncedQueueNow, freeUpDeviceSpace } from './free-up';
export {
  describeStoragePersistence,
  ensureStoragePersistence,
  getCachedStoragePersistence,
  getStoragePersistenceSnapshot,
  type StoragePersistenceSnapshot,
} from './persistence';
export {
  type DeviceStorageSnapshot,
  formatBytes,
  formatCacheUsageLines,
  getDeviceStorageSnapshot,
  getDeviceStorageWarnings,
} from './snapshot';
