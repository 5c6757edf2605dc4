import { partnersPath, readData, sendData } from './path';

export interface PartnerMember {
  id: string;
  customer_id: string | null;
  profile_id: string | null;
  name: string;
  phone: string | null;
}

export interface MembershipResult {
  /** False for somebody who was a member already. */
  created: boolean;
  member: PartnerMember;
}

export interface MemberAddOptions {
  move?: boolean;
  keepBoth?: boolean;
  profileId?: string | null;
  moveFromPartnerId?: string | null;
}

export const listPartnerMembers = async (storeId: string, partnerId: string): Promise<PartnerMember[]> =>
  (await readData<{ members: PartnerMember[] }>(partnersPath(storeId, partnerId, 'members'))).members;

export function addPartnerMember(
  storeId: string,
  partnerId: string,
  customerId?: string | null,
  { move, keepBoth, profileId, moveFromPartnerId }: MemberAddOptions = {},
): Promise<MembershipResult> {
  return sendData('post', partnersPath(storeId, partnerId, 'members'), {
    move: move === true,
    ...(keepBoth === true && { keep_both: true }),
    ...(customerId && { customer_id: customerId }),
    ...(profileId && { profile_id: profileId }),
    ...(moveFromPartnerId && { move_from_partner_id: moveFromPartnerId }),
  });
}

export const removePartnerMember = (storeId: string, partnerId: string, memberId: string) =>
  sendData('delete', partnersPath(storeId, partnerId, 'members', memberId));
