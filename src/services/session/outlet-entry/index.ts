export { withUnbrickRetry as openOutletSnapshotWithVfsRecovery } from '@/db/faults/unbrick-local-sqlite';
export { catchUpAfterOutletLaunch } from './catch-up';
export { type EntryRouter, enterOutletAndNavigate } from './enter-and-navigate';
export { assertLeavingStoreSynced, convergeWithServer, enterOutlet } from './enter-outlet';
export { OUTLET_OPEN_BUSY_HINT, outletOpenFailure, shouldForceOutletDownload } from './failure';
export { HUB_LOCAL_STATUS_TIMEOUT_MS, hydrateHubOutlets } from './hub-outlets';
export { outletLeftFor, sendChangesOf } from './leaving';
export { loadMembershipStores, loadMerchantChromeHints, resolveActiveMerchantId } from './membership-list';
export {
  destinationHref,
  loadMerchantMemberships,
  navigateAfterMemberships,
  OFFLINE_OUTLET_DOWNLOAD_MESSAGE,
  toStoreMembershipSummaries,
} from './memberships';
export { enterOnlyOutlet } from './only-outlet';
export { canOpenCachedOutletWithoutServerSession, type OutletOpening, openOutlet } from './open-outlet';
export { prepareOutletPermissions } from './outlet-permissions';
export { listChosenOutlets, listOutletsFromServer, listOutletsOnDevice, type OutletRow } from './outlet-rows';
