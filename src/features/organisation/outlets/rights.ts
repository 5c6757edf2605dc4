/*
 * Turns somebody’s roles and permissions at one outlet into the yes-or-no answers the editor and
 * its save work with.
 */
import { usePermission } from '@/components/access/use-permission';
import { canEditPayoutNumber } from '@/lib/organisation/payout-number';
import { jobForOwnerManagerGates } from '@/lib/permissions/roles';
import type { OutletSummary } from '@/services/organisation/outlets';
import type { OutletRights } from './editor';

/**
 * Ownership looks at the outlet role alone, while the gate role and the payout number also weigh
 * the organisation role.
 */
export function useOutletRights({ id, role, orgRole }: OutletSummary): OutletRights {
  const { can } = usePermission(id);
  return {
    gateRole: jobForOwnerManagerGates(role, orgRole),
    isOutletOwner: role === 'owner',
    canEditPayoutNumber: canEditPayoutNumber({ role, orgRole }),
    canUpdateSettings: can('settings', 'update'),
    canClose: can('stores', 'close'),
    canEditProducts: can('products', 'update'),
  };
}
