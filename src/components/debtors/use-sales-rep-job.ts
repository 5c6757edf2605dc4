/*
 * Finds out whether the viewer works as a sales rep in the selected store, and reads lists of
 * debtors accordingly. The role is read first; its outcome then decides both the key and the scope
 * of the second read.
 */
import { useLocalData } from '@/components/data';
import { isSalesRepJob } from '@/lib/access/job-roles';
import { customerDueScopeFromSalesRepViewerId, type OwnerBookScope } from '@/lib/customers/owner-book';
import { getStoreMembershipRole } from '@/services/access/permissions/membership-role';
import { DEBTOR_TABLES } from '@/services/receivables/debtors';
import { useAuthStore } from '@/stores/auth-store';

export function useSalesRepJob(storeId: string | null | undefined, userId: string | null | undefined) {
  const key = storeId && userId ? `${storeId} ${userId}` : null;
  const role = useLocalData(key, ['store_members'], () => getStoreMembershipRole(storeId ?? '', userId ?? ''));
  // Without a key there is no role to wait for, so that counts as resolved too. This is why the
  // hook below checks the store id as well.
  return { isSalesRep: isSalesRepJob(role.data), resolved: key === null || role.status !== 'loading' };
}

/** A list of debtors as the viewer may see it: a sales rep only their own book, and nobody before that is known. */
export function useDebtorsInScope<Row>(read: (storeId: string, scope?: OwnerBookScope) => Promise<Row[]>) {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? '');
  const userId = useAuthStore((auth) => auth.user?.id);
  const { isSalesRep, resolved } = useSalesRepJob(storeId, userId);
  // Also part of the key below, so a rep's own book and the full list are never kept under the
  // same one.
  const repId = isSalesRep ? userId : null;
  return useLocalData(storeId && resolved ? `${storeId} ${repId}` : null, DEBTOR_TABLES, () =>
    read(storeId, customerDueScopeFromSalesRepViewerId(repId)),
  );
}
