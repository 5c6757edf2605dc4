/*
 * Answers whether this person sees the end of a shift, and whether anyone at an outlet ends one.
 * Both load shift members from the local database under a key for the outlet and leave the
 * decision to the rules in lib/cash-up.
 */
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { outletSomeoneEndsShift, showEndShiftHomeCard } from '@/lib/cash-up/end-shift';
import { loadShiftMembers, SHIFT_TABLES } from '@/services/settings/shift-members';

type Text = string | null | undefined;

/** Until the database has answered the job alone decides, so that a cashier's screen doesn't jump. */
export function useEndShiftVisible({ storeId, userId, role }: { storeId: Text; userId: Text; role: Text }): boolean {
  const { can } = usePermission(storeId);
  const { status, data } = useLocalData(storeId ? `end-shift:${storeId}:${userId}` : null, SHIFT_TABLES, () =>
    loadShiftMembers(storeId ?? '', userId ?? ''),
  );
  // Both facts taken from it are undefined until then, and an empty list of members leaves the
  // location type undefined as well.
  const known = status === 'ready' ? data : undefined;
  return showEndShiftHomeCard({
    role,
    maySell: can('sales', 'create'),
    cashUpEnabledForCashiers: known?.cashUpEnabledForCashiers,
    sellsFromLocationType: known?.members[0]?.sellsFromLocationType,
  });
}

export function useOutletSomeoneEndsShift(storeId: Text): boolean {
  const outlet = useLocalData(storeId ? `outlet-shifts:${storeId}` : null, SHIFT_TABLES, () =>
    loadShiftMembers(storeId ?? ''),
  );
  // Any status but ready counts as no.
  return outlet.status === 'ready' && outletSomeoneEndsShift(outlet.data);
}
