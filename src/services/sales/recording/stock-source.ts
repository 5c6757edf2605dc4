import type { ReadDb } from '@/db';
import { isBareTeamMemberRole } from '@/lib/access/job-roles';
import { sourceLocationIdOf } from '@/lib/sales/checkout/sale-metadata';
import { buildDeliverySourcePatch } from '@/lib/sales/delivery-source';
import type { CheckoutMetadata } from '@/lib/sales/tenders';
import { getLocalAgentBagLocationId, getMemberSellsFrom } from '@/services/stock/places';

export interface SaleStockSource {
  /** Null is the outlet's floor. */
  locationId: string | null;
  /** What the sale's metadata must say of it. */
  metadataPatch?: CheckoutMetadata;
}

interface Seller {
  storeId: string;
  sellerId: string | null;
  visitId: string | null;
  metadata: CheckoutMetadata;
}

/** Where the goods of a sale leave from: the seller's warehouse, on a visit their van, else the floor. */
export async function resolveStockSource(db: ReadDb, sale: Seller): Promise<SaleStockSource> {
  const member = sale.sellerId ? await getMemberSellsFrom(sale.storeId, sale.sellerId, db) : null;
  if (isBareTeamMemberRole(member?.role)) throw new Error('Team members cannot sell. Change their job first.');

  if (member?.locationType === 'warehouse' && member.locationId) {
    const { locationId } = member;
    const metadataPatch = buildDeliverySourcePatch({
      fulfillmentSourceType: 'warehouse',
      fulfillmentSourceLocationId: locationId,
    });
    return { locationId, metadataPatch };
  }
  if (!sale.visitId) return { locationId: null };
  const assignedVanId = member?.locationType === 'agent_bag' ? member.locationId : null;
  return { locationId: sourceLocationIdOf(sale.metadata) ?? (await findOwnVan(db, sale)) ?? assignedVanId };
}

async function findOwnVan(db: ReadDb, { storeId, sellerId }: Seller): Promise<string | null> {
  return sellerId ? getLocalAgentBagLocationId(storeId, sellerId, db).catch(() => null) : null;
}
