import type { ReadDb } from '@/db';
import { isBareTeamMemberRole } from '@/lib/access/job-roles';
import { TEAM_MEMBERS_CANNOT_SELL } from '@/lib/access/may-sell';
import { buildDeliverySourcePatch } from '@/lib/sales/delivery-source';
import { sourceLocationIdOf } from '@/lib/sales/recording/sale-metadata';
import type { CheckoutMetadata } from '@/lib/sales/tenders';
import { getLocalAgentBagLocationId, type MemberSellsFrom } from '@/services/stock/places';

/** Who makes the sale, with their membership where this device has it. */
export type Seller = { id: string } & Partial<MemberSellsFrom>;

export interface SaleStockSource {
  /** Null is the outlet's floor. */
  locationId: string | null;
  /** What the sale's metadata must say of it. */
  metadataPatch?: CheckoutMetadata;
}

/** Where the goods of a sale leave from: the seller's warehouse, on a visit their van, else the floor. */
export async function resolveStockSource(
  db: ReadDb,
  { storeId, visitId, metadata }: { storeId: string; visitId?: string | null; metadata?: CheckoutMetadata | null },
  seller: Seller | null,
): Promise<SaleStockSource> {
  if (isBareTeamMemberRole(seller?.role)) throw new Error(TEAM_MEMBERS_CANNOT_SELL);

  if (seller?.locationType === 'warehouse' && seller.locationId) {
    const { locationId } = seller;
    const metadataPatch = buildDeliverySourcePatch({
      fulfillmentSourceType: 'warehouse',
      fulfillmentSourceLocationId: locationId,
    });
    return { locationId, metadataPatch };
  }
  if (!visitId && !metadata?.visit_id) return { locationId: null };

  const ownVan = () => seller && getLocalAgentBagLocationId(storeId, seller.id, db).catch(() => null);
  const assignedVanId = seller?.locationType === 'agent_bag' ? seller.locationId : null;
  return { locationId: sourceLocationIdOf(metadata ?? {}) ?? (await ownVan()) ?? assignedVanId ?? null };
}
