import { canForceEndVisits, VisitRefusal } from '@/lib/field/visit-end';
import { effectiveCan } from '@/lib/permissions/grant';
import { getStoreMembershipRole, loadCachedPermissions } from '@/services/access/permissions';

/** Whoever ends the visit or the day of somebody else needs the right to. */
export async function assertMayForceEnd(storeId: string, actorUserId: string, message: string): Promise<void> {
  const [grant, role] = await Promise.all([
    loadCachedPermissions(storeId, actorUserId),
    getStoreMembershipRole(storeId, actorUserId),
  ]);
  if (!canForceEndVisits((resource, action) => effectiveCan(grant, role, resource, action)))
    throw new VisitRefusal('FORBIDDEN', message);
}
