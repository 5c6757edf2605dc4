import { partnerDeliveryDraft, partnerDeliveryInput } from '@/lib/customers/partners/delivery';
import type { PartnerDelivery, PartnerKind, PartnerRecord } from '@/lib/customers/partners/record';
import { type Changes, laidOver } from '@/lib/values/changes';
import { partnersPath, readData, sendData, withQuery } from './path';

export * from './benefits';
export * from './invites';
export * from './members';
export * from './reports';

/** What a person types of a partner. */
export interface PartnerInput {
  name: string;
  kind: PartnerKind;
  notes: string | null;
  minimum_order_cents: number;
  notices: string | null;
}

/** "root" asks for those without a parent. */
export async function listPartners(
  storeId: string,
  { includeInactive, parentId }: { includeInactive?: boolean; parentId?: string } = {},
): Promise<PartnerRecord[]> {
  const query = { include_inactive: includeInactive ? '1' : null, parent_id: parentId };
  return (await readData<{ partners: PartnerRecord[] }>(withQuery(partnersPath(storeId), query))).partners;
}

export const getPartner = (storeId: string, partnerId: string) =>
  readData<{ partner: PartnerRecord }>(partnersPath(storeId, partnerId));

/** The warning is for whoever made it, and about the members that a parent keeps. */
export const createPartner = (storeId: string, partner: PartnerInput & { parent_partner_id?: string }) =>
  sendData<{ id: string; warning?: string }>('post', partnersPath(storeId), partner);

export const updatePartner = (
  storeId: string,
  partnerId: string,
  changes: Changes<PartnerInput & { is_active: boolean }>,
) => sendData<PartnerRecord>('patch', partnersPath(storeId, partnerId), changes);

/** The server takes a schedule whole. */
export async function savePartnerDelivery(storeId: string, partnerId: string, changes: Changes<PartnerDelivery>) {
  const { partner } = await getPartner(storeId, partnerId);
  const delivery = laidOver(partnerDeliveryInput(partnerDeliveryDraft(partner)), changes);
  return sendData<PartnerRecord>('put', partnersPath(storeId, partnerId, 'delivery'), delivery);
}

/** Null for no book. The tills hear of it with their next sync. */
export const setPartnerOutletBook = (storeId: string, partnerId: string, priceBookId: string | null) =>
  sendData<PartnerRecord>('put', partnersPath(storeId, partnerId, 'outlet-book'), { price_book_id: priceBookId });

/** Switched off, its members pay here what everybody pays. */
export const setPartnerAtOutlet = (storeId: string, partnerId: string, isActive: boolean) =>
  sendData<PartnerRecord>('put', partnersPath(storeId, partnerId, 'outlet'), { is_active: isActive });
