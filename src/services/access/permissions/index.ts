export { type PermissionAccess, permissionAccess } from './access';
export {
  clearEffectivePermissionsMemory,
  loadCachedPermissions,
  PERMISSION_FRESH_MS,
  peekCachedPermissionsSync,
  refreshEffectivePermissions,
  refreshEffectivePermissionsIfStale,
  saveCachedPermissions,
  subscribeEffectivePermissions,
} from './effective-permissions';
export { createAccessStore, followAccess } from './follow-access';
export {
  getStoreMembershipRole,
  hasWarehouse,
  lookupStoreMembershipRole,
  type MemberRoleLookup,
} from './membership-role';
export { renewRightsWithMembership } from './own-membership';
