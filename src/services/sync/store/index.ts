import * as convergence from './convergence';
import { catchUpStore, downloadAndBootstrapStore } from './download';
import * as envelope from './envelope';
import * as freshness from './freshness';
import * as local from './local-outlets';
import { repairPlaceholderMerchantIfNeeded } from './merchant-repair';
import * as outlets from './outlets';
import { isBootstrapInProgress, resolveBootstrapUserContext } from './run-download';
import * as stamps from './stamps';

export type { BootstrapPayload } from './bootstrap-payload';
export {
  type CriticalConvergenceResult,
  getCriticalConvergenceKey,
  getCriticalConvergenceWarning,
} from './convergence';
export type { BootstrapEnvelope } from './envelope';
export type { BootstrapStatus } from './freshness';
export type { CachedStore, LocalStoreStatus } from './local-outlets';
export { normalizeBootstrapPayload } from './normalize-payload';
export type { NewOutlet } from './outlets';
export { BOOTSTRAP_STAGE_MESSAGES, type BootstrapDownloadOptions, type BootstrapDownloadResult } from './run-download';
export { type BootstrapMetadata, getBootstrapMetadataKey } from './stamps';

/** Outlets: their snapshots on this device, how recent they are, and what the server does with outlets themselves. */
export const storeService = {
  downloadAndBootstrapStore,
  isBootstrapInProgress,
  getBootstrapData: envelope.getBootstrapData,
  fetchBootstrapEnvelope: envelope.fetchBootstrapEnvelope,
  parseBootstrapResponse: envelope.parseBootstrapResponse,
  resolveBootstrapUserContext,

  getBootstrapMetadata: stamps.getBootstrapMetadata,
  saveBootstrapMetadata: stamps.saveBootstrapMetadata,
  clearBootstrapMetadata: stamps.clearBootstrapMetadata,
  getLastBootstrapTime: stamps.getLastBootstrapTime,
  setLastBootstrapTime: stamps.setLastBootstrapTime,
  stampLastSuccessfulSyncAt: stamps.stampLastSuccessfulSyncAt,

  getBootstrapInterval: freshness.getBootstrapInterval,
  isBootstrapFresh: freshness.isBootstrapFresh,
  owesSnapshot: freshness.owesSnapshot,
  wasSyncedLately: freshness.wasSyncedLately,
  fetchBootstrapStatus: freshness.fetchBootstrapStatus,
  returnLostWork: freshness.returnLostWork,
  catchUpStore,
  ensureCriticalConvergence: convergence.ensureCriticalConvergence,
  getLastCriticalConvergenceAt: convergence.getLastCriticalConvergenceAt,
  setLastCriticalConvergenceAt: convergence.setLastCriticalConvergenceAt,

  createStore: outlets.createStore,
  joinStoreByCode: outlets.joinStoreByCode,
  getStore: outlets.getStore,
  seedSampleData: outlets.seedSampleData,

  getLocalStore: local.getLocalStore,
  listCachedStores: local.listCachedStores,
  getLocalStoreStatus: local.getLocalStoreStatus,
  getStoreOwner: local.getStoreOwner,
  repairPlaceholderMerchantIfNeeded,
};
