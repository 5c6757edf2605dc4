import { withLocalDb } from '@/db';
import { isBareTeamMemberRole } from '@/lib/access/job-roles';
import { maySell, NO_SELLING_JOB, OUTLET_IS_CLOSING, TEAM_MEMBERS_CANNOT_SELL } from '@/lib/access/may-sell';
import { isOnline } from '@/lib/network';
import { effectiveCan } from '@/lib/permissions/grant';
import { useAuthStore } from '@/stores/auth-store';
import { readMemberStanding } from './membership';
import { getOfflineSalesBlockMessage, isOfflineSalesBlocked } from './offline-policy';
import { loadCachedPermissions, lookupStoreMembershipRole } from './permissions';

const SHUT_OUT = 'Your access to this outlet has ended, so take no money for goods. Ask the owner or a manager.';

/** Why the signed-in person takes no money at the open outlet; null when they may. */
export async function salesRefusal(): Promise<string | null> {
  if (await isOfflineSalesBlocked()) return getOfflineSalesBlockMessage(await isOnline());
  return (await isOutletClosing()) ? OUTLET_IS_CLOSING : refusalOfJob();
}

async function isOutletClosing(): Promise<boolean> {
  const { currentStoreId } = useAuthStore.getState();
  const closing = await withLocalDb((db) =>
    db.getFirstAsync('SELECT 1 FROM stores WHERE id = ? AND accepts_new_commerce = 0', [currentStoreId]),
  ).catch(() => null);
  return closing !== null;
}

/** What isn't known is no refusal: the server keeps a sale that was made. */
async function refusalOfJob(): Promise<string | null> {
  const { user, currentStoreId } = useAuthStore.getState();
  if (!user || !currentStoreId) return null;
  const [known, cached] = await Promise.all([
    lookupStoreMembershipRole(currentStoreId, user.id),
    loadCachedPermissions(currentStoreId, user.id),
  ]);
  const role = known.status === 'ok' ? known.role : null;
  // Rights kept from the job that somebody had before say nothing about this one.
  const grant = !role || cached?.role === role || cached?.orgRole ? cached : null;
  if (!role && (await readMemberStanding(currentStoreId, user.id).catch(() => null)) === 'shut-out') return SHUT_OUT;
  if ((!role && !grant) || maySell({ role }, effectiveCan(grant, role, 'sales', 'create'))) return null;
  return isBareTeamMemberRole(role) ? TEAM_MEMBERS_CANNOT_SELL : NO_SELLING_JOB;
}
