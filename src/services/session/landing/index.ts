export {
  decideColdEntryLandingSync,
  loadWorkspaceJobRole,
  peekMemberRoleForColdEntry,
  resolveAuthenticatedTabLanding,
  resolveColdEntryTabLanding,
  resolveTabsInitialRouteName,
  resolveWorkspaceLanding,
} from './cold-entry';
export { getStoreMigrationStatus, syncOwnerWizardCompletion } from './migration-status';
export { hydrateOwnerSetupFromServer, prepareOwnerSetupForEntry } from './owner-setup';
export {
  findSetupRoute,
  navigateAfterStoreEntry,
  resolvePostStoreEntryRoute,
  SESSION_CHANGED_MESSAGE,
} from './store-entry';
