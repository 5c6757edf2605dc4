/*
 * Gathers the signed-in person's rights, the workspace mode and the badge counts into one object
 * for the drawer and the bar. The sections are built first, from rights and modes alone. The
 * account part then reads those finished sections to learn whether device settings are on offer,
 * and the counts are laid over them last. Values come through hooks, so a change in a watched
 * store rebuilds the result on the next render.
 */
import { usePermission } from '@/components/access/use-permission';
import { useCollectionsDrawerBadge, useInventoryAlerts, useNewOrderCount } from '@/components/badges';
import { useEndShiftVisible, useOutletSomeoneEndsShift } from '@/components/cash-up/use-end-shift';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useFiscalInboxOffered } from '@/components/receipts/use-fiscal-inbox-offered';
import { isBareTeamMemberRole } from '@/lib/access/job-roles';
import { isMerchantHomeRole } from '@/lib/landing/post-login';
import { resolveFulfilmentMode } from '@/lib/navigation/fulfilment-menu';
import { isOutletOwnerOrManagerRole } from '@/lib/permissions/team-leads';
import { useAuthStore } from '@/stores/auth-store';
import { useFulfilmentModeStore } from '@/stores/fulfilment-mode-store';
import { useMessageStore } from '@/stores/message-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { isSlimNavAccountRole, teamOpsGroupVisibility } from '../chrome-rules';
import type { Account } from './AccountArea';
import { findRetailDrawerOption } from './drawer-option';
import { buildRetailDrawerSections, withBadges } from './drawer-sections';

/** What the tabs' own screens ask for. The till says by itself who may not sell. */
const TAB_RIGHTS = [
  { name: 'orders', resource: 'orders' },
  { name: 'customers', resource: 'customers' },
];

/** What the drawer and the bar show to the signed-in person at this outlet. */
export function useDrawerContent(storeId: string) {
  const user = useAuthStore((state) => state.user);
  const outlet = useAuthStore((state) => state.selectedStore);
  const isField = useWorkspaceModeStore((state) => state.mode === 'field');
  // Undefined as long as nobody has chosen a mode for this outlet; resolveFulfilmentMode is handed
  // that as it is.
  const override = useFulfilmentModeStore((state) => state.overridesByStoreId[storeId]);
  const { can, role, orgRole, gateRole, loading } = usePermission();
  const screenExists = useScreenExists();
  const endsShift = useEndShiftVisible({ storeId, userId: user?.id, role });
  const outletHasEndShift = useOutletSomeoneEndsShift(storeId);
  const hasFiscalInbox = useFiscalInboxOffered();
  // The role in the organisation counts before the one at the outlet, and the user's own role is
  // the last resort. `??` moves on for null and undefined alone, so an empty string would end the
  // search.
  const canAccessMerchantHome = isMerchantHomeRole(orgRole ?? role ?? user?.role);

  const places = buildRetailDrawerSections({
    outletName: outlet?.name,
    outletStoreCode: outlet?.store_code,
    canAccessMerchantHome,
    // Invitations to other outlets wait there too, so it serves somebody who has only this one.
    canSwitchStore: true,
    can,
    isField,
    endsShift,
    hasFiscalInbox,
    screenExists,
    fulfilmentMode: resolveFulfilmentMode({ override }),
    teamOps: teamOpsGroupVisibility({
      isOutletOwnerOrManager: isOutletOwnerOrManagerRole(gateRole),
      canViewStaffReports: can('reports', 'view_staff'),
      outletHasEndShift,
      canManageAgents: can('agents', 'manage'),
      canSettleAgents: can('agents', 'settle'),
    }),
  });
  const { totalAlerts } = useInventoryAlerts();
  const newOrders = useNewOrderCount();
  const collections = useCollectionsDrawerBadge();
  const messages = useMessageStore((state) => state.unreadCount);
  // A role in the organisation lifts somebody out of this group, even if the role at the outlet is
  // a bare one.
  const isBareTeamMember = isBareTeamMemberRole(role) && !orgRole;
  // While rights are still loading no tab is locked for want of them, so tabs don't close and open
  // again at the start. Afterwards a person who may read orders but not customers gets
  // ['customers'].
  const lockedTabs = loading ? [] : TAB_RIGHTS.filter(({ resource }) => !can(resource, 'read')).map(({ name }) => name);

  // The settings entry follows from the sections built above: if the rules there leave out
  // 'device-settings', the account area doesn't offer it either.
  const account: Account = {
    user,
    membershipRole: role,
    workspaceIdentity: { name: outlet?.name, logoUrl: outlet?.logo_url },
    accountMenu: isSlimNavAccountRole(role) ? 'slim' : 'full',
    showAccountSettings: Boolean(findRetailDrawerOption(places, 'device-settings')),
    canAccessMerchantHome,
  };
  // One count can serve two keys, as the stock alerts and new orders do, so a new key for the same
  // place needs its own line here. For a bare team member 'store' is locked even during loading;
  // without the right to customers the list becomes ['store', 'customers'].
  return {
    sections: withBadges(places, {
      inventory: totalAlerts,
      'stockloom-low-stock': totalAlerts,
      orders: newOrders,
      'orders-inbox': newOrders,
      'collections-debts': collections.paymentFollowUp,
      'collections-cheques': collections.openCheques,
      messages,
    }),
    newOrders,
    account,
    isBareTeamMember,
    lockedTabs: isBareTeamMember ? ['store', ...lockedTabs] : lockedTabs,
  };
}
