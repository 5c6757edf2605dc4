import { canRunOwnVisits } from '@/lib/access/field-ops-grants';
import { canForceEndVisits, VisitRefusal } from '@/lib/field/visit-end';
import { effectiveCan } from '@/lib/permissions/grant';
import { getStoreMembershipRole, loadCachedPermissions } from '@/services/access/permissions';

const readRights = async (storeId: string, userId: string) => {
  const [grant, role] = await Promise.all([
    loadCachedPermissions(storeId, userId),
    getStoreMembershipRole(storeId, userId),
  ]);
  const can = (resource: string, action: string) => effectiveCan(grant, role, resource, action);
  return { can, isKnown: grant !== null || role !== null };
};

/** Whoever ends the visit or the day of somebody else needs the right to. */
export async function assertMayForceEnd(storeId: string, actorUserId: string, message: string): Promise<void> {
  const { can } = await readRights(storeId, actorUserId);
  if (!canForceEndVisits(can)) throw new VisitRefusal('FORBIDDEN', message);
}

/** The server takes no day and no visit of anybody else, nor what hangs on them. */
export async function assertMayVisit(storeId: string, userId: string): Promise<void> {
  const { can, isKnown } = await readRights(storeId, userId);
  if (isKnown && !canRunOwnVisits(can))
    throw new VisitRefusal('FORBIDDEN', 'Your role does not allow customer visits. Ask a manager.');
}
