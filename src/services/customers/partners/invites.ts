import { partnersPath, readData, sendData } from './path';

/** A link by which people join a partner. */
export interface PartnerInvite {
  id: string;
  partner_id: string;
  partner_name: string;
  label: string | null;
  requires_approval: boolean;
  expires_at: string | null;
  max_uses: number | null;
  use_count: number;
  pending_requests: number;
  status: 'active' | 'disabled' | 'expired' | 'used_up';
  /** What is shared, and printed as a QR code. */
  url: string;
}

export interface NewPartnerInvite {
  partner_id: string;
  requires_approval: boolean;
  expires_in_days: number | null;
  max_uses: number | null;
  label: string | null;
}

export interface PartnerJoinRequest {
  id: string;
  partner_id: string;
  partner_name: string;
  invite_label: string | null;
  name: string;
  phone: string;
  /** The outlet's customer with this number. */
  customer_name: string | null;
  /** Whose member that customer is already. */
  other_partners: string[];
  status: 'pending' | 'approved' | 'rejected';
  created_at: string;
  decided_at: string | null;
  decided_by_name: string | null;
}

export const listPartnerInvites = async (storeId: string): Promise<PartnerInvite[]> =>
  (await readData<{ invites: PartnerInvite[] }>(partnersPath(storeId, 'invites'))).invites;

export const createPartnerInvite = (storeId: string, invite: NewPartnerInvite) =>
  sendData<PartnerInvite>('post', partnersPath(storeId, 'invites'), invite);

export const disablePartnerInvite = (storeId: string, inviteId: string) =>
  sendData<PartnerInvite>('post', partnersPath(storeId, 'invites', inviteId, 'disable'));

/** Those that wait, and the latest that were decided. */
export const listPartnerJoinRequests = async (storeId: string): Promise<PartnerJoinRequest[]> =>
  (await readData<{ requests: PartnerJoinRequest[] }>(partnersPath(storeId, 'join-requests'))).requests;

export const decidePartnerJoinRequest = (storeId: string, requestId: string, decision: 'approve' | 'reject') =>
  sendData<PartnerJoinRequest>('post', partnersPath(storeId, 'join-requests', requestId, decision));
