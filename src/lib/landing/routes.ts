/** Where people land. Screens that a role's work starts from are named here once. */
export const TILL_HOME_HREF = '/(tabs)/home';
export const REGISTER_HREF = '/(tabs)/store';
export const CONTROL_CENTRE_HOME_HREF = '/merchant';
export const STORE_SELECTION_HREF = '/(auth)/store-selection';
export const OWNER_SETUP_HREF = '/(auth)/owner-setup-wizard';
export const WAITING_ROOM_HREF = '/(auth)/waiting-room';
export const MIGRATION_WAITING_HREF = '/(auth)/store-migration-waiting';

export type OutletLanding = typeof TILL_HOME_HREF | typeof REGISTER_HREF;
export type SetupRoute = typeof OWNER_SETUP_HREF | typeof MIGRATION_WAITING_HREF;
export type StoreEntryRoute = OutletLanding | SetupRoute;
/**
 * The constants have literal types, so a landing outside these two doesn't compile as the result
 * of `resolveNoOutletLanding`.
 */
export type NoOutletLanding = typeof STORE_SELECTION_HREF | typeof CONTROL_CENTRE_HOME_HREF;

/**
 * Both values are encoded, as an "&" in a name would otherwise start a new parameter: "A&B"
 * becomes "A%26B". Only an undefined name is left out; an empty one still adds `&storeName=`.
 */
export function deviceWallHref(storeId: string, storeName?: string): string {
  const wall = `/(auth)/device-auth?storeId=${encodeURIComponent(storeId)}`;
  return storeName === undefined ? wall : `${wall}&storeName=${encodeURIComponent(storeName)}`;
}
