import { type ReadDb, withLocalDb } from '@/db';
import { OUTLET_INVENTORY_PRODUCT_SQL } from '@/db/catalog-listings';
import type { ProductRow } from '@/db/schema/rows';
import {
  CANONICAL_FLOOR_STOCK_EXPR,
  floorStockJoinsSql,
  outletFloorStockBinds,
  readPendingStockDeltas,
  sumPendingStockDeltaFor,
} from '@/db/stock';
import { refusedWith } from '@/lib/api/api-error';
import { nowIso } from '@/lib/dates/time';
import { isOnline } from '@/lib/network';
import { roundBaseQuantity } from '@/lib/quantities';
import { type ApiRequestOptions, apiClient } from '@/services/api';
import { writeLocally } from '@/services/local-write';
import { useAuthStore } from '@/stores/auth-store';

// A sales rep's Van Inventory. It is read and sold from offline; loading and unloading it is the server's to do.

export const BAG_MOVE_REQUIRES_ONLINE_MESSAGE =
  'Connect at the outlet to move stock into or out of your Van Inventory before you leave. Field sales still work offline once Van Inventory is loaded.';

export const bagMoveOfflineMessage = (kind: 'load-out' | 'return'): string =>
  kind === 'return'
    ? 'Connect to return unsold Van Inventory to the floor. Do this at the outlet — not on the road.'
    : 'Connect to load stock into Van Inventory at the warehouse before heading out.';

export interface BagLocation {
  id: string;
  name: string | null;
  code: string | null;
}

export interface BagStockLine
  extends Pick<ProductRow, 'sku' | 'barcode' | 'image_url' | 'image_thumbnail_url' | 'image_path'> {
  product_id: string;
  product_name: string | null;
  quantity_base: number;
}

export interface AgentBag {
  bag: (BagLocation & { merchant_id?: string | null; assigned_user_id?: string | null }) | null;
  items: (Partial<BagStockLine> & { product_id: string })[];
}

const BAGS_SQL = "FROM inventory_locations WHERE store_id = ? AND location_type = 'agent_bag' AND deleted_at IS NULL";

export const getLocalAgentBagLocation = (storeId: string, userId: string): Promise<BagLocation | null> =>
  withLocalDb((db) =>
    db.getFirstAsync(
      `SELECT id, NULLIF(name, '') AS name, NULLIF(code, '') AS code ${BAGS_SQL} AND assigned_user_id = ?`,
      [storeId, userId],
    ),
  );

export const listLocalAgentBagLocations = (storeId: string | null): Promise<Omit<BagLocation, 'code'>[]> =>
  withLocalDb((db) => db.getAllAsync(`SELECT id, name ${BAGS_SQL} AND id <> '' ORDER BY name`, [storeId]));

/** With the products that have run out. */
export const listLocalBagStockByLocationId = (
  storeId: string | null,
  locationId: string | null,
): Promise<BagStockLine[]> =>
  withLocalDb((db) =>
    db.getAllAsync(
      `SELECT b.product_id, p.name AS product_name, p.sku, p.barcode, COALESCE(b.quantity_base, 0) AS quantity_base,
         p.image_url, p.image_thumbnail_url, p.image_path
       FROM inventory_balances b JOIN products p ON p.id = b.product_id
       WHERE b.store_id = ? AND b.location_id = ? AND COALESCE(p.deleted_at, '') = '' ORDER BY p.name`,
      [storeId, locationId],
    ),
  );

export async function listLocalBagStock(storeId: string, userId: string): Promise<BagStockLine[]> {
  const bag = await getLocalAgentBagLocation(storeId, userId);
  return bag ? listLocalBagStockByLocationId(storeId, bag.id) : [];
}

const NO_BAG: AgentBag = { bag: null, items: [] };

const bagPath = (storeId: string, bagId: string) =>
  `/stores/${encodeURIComponent(storeId)}/agent-bags/${encodeURIComponent(bagId)}`;

/** Null when the server wasn't asked: unlike an answer without a bag, that says nothing. */
async function fetchBag(path: string, options: ApiRequestOptions = {}): Promise<AgentBag | null> {
  if (!(await isOnline())) return null;
  try {
    const quietly = { ...options, suppressExpectedNotFoundLog: true };
    const answer = await apiClient.get<{ data?: AgentBag } | null | undefined>(path, undefined, quietly);
    // A 204 says that there is none, as a 404 does. An answer that some proxy has emptied doesn't.
    return answer === null ? NO_BAG : (answer?.data ?? null);
  } catch (error) {
    if (refusedWith(error, 404)) return NO_BAG;
    throw error;
  }
}

export const fetchAgentBag = async (storeId: string, bagId: string | null): Promise<AgentBag | null> =>
  bagId ? fetchBag(bagPath(storeId, bagId)) : null;

/** The signed-in rep's own. What the server says is then kept here for the road, also that there is none. */
export async function fetchMyAgentBag(
  storeId: string,
  options: Pick<ApiRequestOptions, 'suppressPermissionDenied'> = {},
): Promise<AgentBag | null> {
  const userId = useAuthStore.getState().user?.id;
  const held = userId ? await getLocalAgentBagLocation(storeId, userId) : null;
  const before = await withLocalDb((db) => readVanFigures(db, storeId));
  const answer = await fetchBag(bagPath(storeId, 'me'), options);
  if (answer?.bag?.id) await mirrorBag(storeId, answer.bag, answer.items ?? [], before);
  else if (answer && held) await forgetVan(held.id);
  return answer;
}

/** It was the rep's before the server was asked: one that the sync has brought meanwhile isn't touched. */
const forgetVan = (vanId: string): Promise<void> =>
  writeLocally(
    { reason: 'agent-bag-fetched', tables: ['inventory_locations'], assertPolicy: false },
    async ({ db }) => {
      await db.runAsync('UPDATE inventory_locations SET assigned_user_id = NULL WHERE id = ?', [vanId]);
    },
  );

/** What the outlet's vans hold, by place and product, each as its whole row. */
async function readVanFigures(db: ReadDb, storeId: string): Promise<ReadonlyMap<string, string>> {
  const rows = await db.getAllAsync<{ location_id: string; product_id: string }>(
    `SELECT * FROM inventory_balances WHERE store_id = ?1 AND location_id IN
       (SELECT id FROM inventory_locations WHERE store_id = ?1 AND location_type = 'agent_bag')`,
    [storeId],
  );
  return new Map(rows.map((row) => [`${row.location_id}:${row.product_id}`, JSON.stringify(row)]));
}

function mirrorBag(
  storeId: string,
  bag: NonNullable<AgentBag['bag']>,
  items: AgentBag['items'],
  before: ReadonlyMap<string, string>,
): Promise<void> {
  const change = {
    reason: 'agent-bag-fetched',
    tables: ['inventory_locations', 'inventory_balances'],
    assertPolicy: false,
  };
  return writeLocally(change, async ({ db }) => {
    const now = nowIso();
    const [code, name] = [bag.code || `agent-bag-${bag.id.slice(0, 8)}`, bag.name || 'Van Inventory'];
    await db.runAsync(
      `INSERT INTO inventory_locations (id, store_id, merchant_id, code, name, assigned_user_id, created_at, updated_at,
         location_type, is_sellable, is_default, is_default_floor) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?7, 'agent_bag', 1, 0, 0)
       ON CONFLICT(id) DO UPDATE SET store_id = ?2, code = ?4, name = ?5, location_type = 'agent_bag',
         assigned_user_id = ?6, updated_at = ?7, deleted_at = NULL`,
      [bag.id, storeId, bag.merchant_id ?? null, code, name, bag.assigned_user_id ?? null, now],
    );
    // What was sold offline is still in the server's figure, and must not come back.
    const unsent = await readPendingStockDeltas(db, storeId);
    const held = await readVanFigures(db, storeId);
    for (const { product_id: productId, quantity_base: quantity } of items) {
      // A sale that was sent meanwhile isn't in the answer, nor unsent any more: what the sync brought of it is newer.
      const key = `${bag.id}:${productId}`;
      if (held.get(key) !== before.get(key)) continue;
      const { delta } = sumPendingStockDeltaFor(unsent, { productId, locationId: bag.id });
      await db.runAsync(
        `INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base, updated_at) VALUES (?1, ?2, ?3, ?4, ?5)
         ON CONFLICT(product_id, store_id, location_id) DO UPDATE SET quantity_base = ?4, updated_at = ?5`,
        [productId, storeId, bag.id, roundBaseQuantity((Number(quantity) || 0) + delta), now],
      );
    }
  });
}

export interface BagMove {
  /** In base units. A return without any takes back all that the van holds. */
  items?: readonly { product_id: string; quantity: number }[];
  /** Sent again under the same key, goods move once. */
  idempotency_key?: string;
}

export async function loadOutToBag(storeId: string, body: BagMove): Promise<{ data: AgentBag }> {
  if (!(await isOnline())) throw new Error(bagMoveOfflineMessage('load-out'));
  return apiClient.post(`${bagPath(storeId, 'me')}/loadout`, body);
}

export async function returnBagStock(storeId: string, body: BagMove = {}): Promise<{ data: AgentBag }> {
  if (!(await isOnline())) throw new Error(bagMoveOfflineMessage('return'));
  return apiClient.post(`${bagPath(storeId, 'me')}/return`, body);
}

export function listFloorProductsForLoadout(
  storeId: string,
  search = '',
): Promise<{ product_id: string; name: string; quantity: number }[]> {
  const term = search.trim().toLowerCase();
  return withLocalDb((db) =>
    db.getAllAsync(
      `SELECT p.id AS product_id, p.name, ${CANONICAL_FLOOR_STOCK_EXPR} AS quantity
       FROM products p ${floorStockJoinsSql('?')}
       WHERE ${OUTLET_INVENTORY_PRODUCT_SQL} AND ${CANONICAL_FLOOR_STOCK_EXPR} > 0
         AND COALESCE(p.deleted_at, '') = '' AND p.is_active = 1
         AND (instr(lower(COALESCE(p.name, '')), ?) > 0 OR instr(lower(COALESCE(p.sku, '')), ?) > 0)
       ORDER BY p.name LIMIT 80`,
      [...outletFloorStockBinds(storeId), storeId, storeId, storeId, term, term],
    ),
  );
}
