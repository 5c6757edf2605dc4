import { bytesToHex } from '@noble/hashes/utils.js';
import type { ReadDb } from '@/db';
import { SELLABLE_LISTING_SQL } from '@/db/catalog-listings';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { sha256 } from '@/platform/digest';

/** Whether the outlet sells the same products here as at the server, by their number and a digest of their ids. */
export async function detectServerCatalogDrift(db: ReadDb, storeId: string, counts?: ServerRow | null) {
  const ids = await loadSellableProductIds(db, storeId);
  const localDigest = await membershipIdDigest(ids);
  const serverDigest = filledText(counts?.products_id_digest);
  return {
    localSellableCount: ids.length,
    localDigest,
    serverCountMismatch: counts?.products != null && counts.products !== ids.length,
    serverDigestMismatch: serverDigest !== null && serverDigest !== localDigest,
  };
}

async function loadSellableProductIds(db: ReadDb, storeId: string): Promise<string[]> {
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT p.id FROM store_products sp JOIN products p ON p.id = sp.product_id WHERE ${SELLABLE_LISTING_SQL}`,
    [storeId],
  );
  return rows.map(({ id }) => id);
}

/** The server hashes the very same text: the ids in the order of their code units, one a line. */
async function membershipIdDigest(ids: readonly string[]): Promise<string> {
  return bytesToHex(await sha256(new TextEncoder().encode(ids.filter(Boolean).sort().join('\n'))));
}
