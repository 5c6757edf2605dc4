import type { RolePack } from '@/lib/access/job-roles';
import { apiClient } from '@/services/api';
import { merchantPath } from './paths';

interface TeamPerson {
  userId: string;
  username: string | null;
  displayName: string;
  phone: string | null;
  email?: string | null;
}

export interface MerchantTeamMember extends TeamPerson {
  memberId: string;
  storeId: string;
  /** The job's key. */
  role: string;
  orgRoleKey: 'admin' | null;
  status: string;
  packs?: RolePack[];
}

/** Hired by the organisation, and not in a shop yet. */
export interface UnassignedPerson extends TeamPerson {
  merchantMemberId: string;
  roleKey: string;
}

interface TeamInvitation {
  id: string;
  store_id: string;
  invitee_user_id: string;
  role: string;
  status: 'pending';
  expires_at: string;
  invitee: TeamPerson;
}

export interface MerchantTeam {
  outlets: {
    id: string;
    name: string;
    storeCode: string | null;
    members: MerchantTeamMember[];
    pendingInvitations: TeamInvitation[];
  }[];
  unassigned: UnassignedPerson[];
}

export const getMerchantTeam = (merchantId: string): Promise<MerchantTeam> =>
  apiClient.get(merchantPath(merchantId, 'team'));

/** Somebody with an account, or a new person with a phone in E.164 form and a passcode of six digits. */
export const hireMerchantTeamMember = (
  merchantId: string,
  person: { userId: string } | { firstName: string; lastName: string; phone: string; passcode: string },
): Promise<{ member: UnassignedPerson }> => apiClient.post(merchantPath(merchantId, 'team'), person);

/** For the owner alone. An administrator may do at every outlet what the owner may, but close one. */
export const setMerchantAdmin = (merchantId: string, userId: string, isAdmin: boolean): Promise<unknown> =>
  apiClient.put(merchantPath(merchantId, 'admins', userId), { is_admin: isAdmin });
