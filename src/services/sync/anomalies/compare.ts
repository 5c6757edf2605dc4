import type { ReadDb } from '@/db';
import { readFreedOrders } from '@/db/marks/anomaly-marks';
import { readTableReloadsOwed } from '@/db/marks/table-reload-owed';
import { DROPPED_ROW_STOCK_TYPES, MAX_PUSH_ATTEMPTS } from '@/db/outbox-sql';
import { BALANCES_STOCK_AUTHORITY, readStockAuthority, readStockReloadOwed } from '@/db/stock';
import type { AnomalyDetails, Mismatch } from '@/lib/sync/drift/anomaly';
import { kindsThat } from '@/lib/sync/outbox/kinds';
import { filledText } from '@/lib/values/server-row';
import { OPEN_ROW_SQL } from '@/services/local-write/open-rows';
import type { ServerCounts } from '@/services/sync/server-counts';
import {
  detectServerCatalogDrift,
  readCatalogValues,
  readDigestedSettings,
  storeSettingsDigest,
} from '@/services/sync/server-refresh/catalog-drift';
import { detectServerBalancesDrift, detectServerInventoryDrift } from '@/services/sync/server-refresh/stock-drift';

/** From so many refusals on, a change counts as one that keeps failing. */
const FAILING_FROM_ATTEMPT = Math.min(3, MAX_PUSH_ATTEMPTS);

interface Area {
  /** Changes of these kinds put the device ahead of the server here, for as long as they are unsent. */
  outboxTypes: readonly string[];
  /** It is known to differ, and about to be loaded anew. */
  isReloadOwed?(db: ReadDb, storeId: string): Promise<boolean>;
  compare(db: ReadDb, storeId: string, counts: ServerCounts): Promise<AnomalyDetails>;
}

const ORDER_TYPES = kindsThat(({ about }) => about === 'order');

/** Stock first: it is the quickest to read, and the next sale changes it. */
const AREAS: readonly Area[] = [
  {
    outboxTypes: [...DROPPED_ROW_STOCK_TYPES, ...ORDER_TYPES, 'sales', 'products'],
    isReloadOwed: async (db, storeId) => Boolean(await readStockReloadOwed(db, storeId)),
    compare: compareStock,
  },
  { outboxTypes: ORDER_TYPES, compare: compareOrders },
  { outboxTypes: kindsThat(({ about }) => about === 'settings'), compare: compareSettings },
  {
    outboxTypes: [
      'products',
      'product_uom_stacks',
      'product_price_tiers',
      'store_products',
      'store_product_sell_options',
    ],
    isReloadOwed: async (db, storeId) => (await readTableReloadsOwed(db, storeId)).length > 0,
    compare: compareCatalog,
  },
];

export interface Comparison {
  drift: AnomalyDetails;
  failingUploads: number;
  /** No area had to be passed over. */
  isWhole: boolean;
}

/** Holds the outlet's data on this device against the server's figures. Unsent work is no drift. */
export async function compareWithServer(db: ReadDb, storeId: string, counts: ServerCounts): Promise<Comparison> {
  const before = await readOutbox(db, storeId);
  const found = new Map<Area, AnomalyDetails>();
  for (const area of AREAS) {
    if (before.touches(area) || (await area.isReloadOwed?.(db, storeId))) continue;
    found.set(area, await area.compare(db, storeId, counts));
  }
  // Somebody may have gone on working meanwhile.
  const after = await readOutbox(db, storeId);
  const settled = [...found].filter(([area]) => !after.touches(area));
  return {
    drift: Object.assign({}, ...settled.map(([, drift]) => drift)),
    failingUploads: after.failing,
    isWhole: settled.length === AREAS.length,
  };
}

/** A catalogue is shared by the outlets, so a change of it counts whichever outlet made it. */
async function readOutbox(db: ReadDb, storeId: string) {
  const rows = await db.getAllAsync<{ type: string; failing: number }>(
    `SELECT entity_type AS type, SUM(sync_status = 'failed' AND push_attempts >= ?2) AS failing FROM sync_queue
     WHERE ${OPEN_ROW_SQL} AND (entity_type LIKE 'product%'
       OR COALESCE(CASE WHEN json_valid(payload) THEN payload ->> 'store_id' END, ?1) = ?1)
     GROUP BY entity_type`,
    [storeId, FAILING_FROM_ATTEMPT],
  );
  return {
    touches: ({ outboxTypes }: Area) => rows.some(({ type }) => outboxTypes.includes(type)),
    failing: rows.reduce((sum, { failing }) => sum + failing, 0),
  };
}

/** A figure that the server doesn't send says nothing. */
const countMismatch = (local: number, server: unknown): Mismatch | null =>
  typeof server === 'number' && server !== local ? { local, server } : null;

function digestMismatch(local: string, sent: unknown): Mismatch<string> | null {
  const server = filledText(sent);
  return server && server !== local ? { local, server } : null;
}

async function compareStock(db: ReadDb, storeId: string, counts: ServerCounts): Promise<AnomalyDetails> {
  if ((await readStockAuthority(db, storeId)) === BALANCES_STOCK_AUTHORITY) {
    const floor = await detectServerBalancesDrift(db, storeId, counts);
    if (!floor.serverCountMismatch && !floor.serverQuantityMismatch) return {};
    return {
      locationBalanceMismatch: {
        localCount: floor.localFloorRows,
        serverCount: floor.serverFloorRows,
        localSum: floor.localFloorQuantitySum,
        serverSum: floor.serverFloorQuantitySum,
      },
    };
  }
  const stock = await detectServerInventoryDrift(db, storeId, counts, { withLedger: false });
  return {
    inventoryMismatch:
      countMismatch(stock.localInventoryRows, stock.serverInventoryRows) ??
      countMismatch(stock.localQuantitySum, stock.serverQuantitySum),
  };
}

/** Only missing ones count: a device keeps orders that the server has put away. */
async function compareOrders(db: ReadDb, storeId: string, { orders }: ServerCounts): Promise<AnomalyDetails> {
  if (typeof orders !== 'number' || orders === 0) return {};
  const row = await db.getFirstAsync<{ count: number }>('SELECT COUNT(*) AS count FROM orders WHERE store_id = ?', [
    storeId,
  ]);
  const local = (row?.count ?? 0) + (await readFreedOrders(db, storeId));
  return local < orders ? { ordersMismatch: { local, server: orders } } : {};
}

/** Where the server has none, the device goes by settings that it made up itself. */
async function compareSettings(db: ReadDb, storeId: string, counts: ServerCounts): Promise<AnomalyDetails> {
  if (counts.store_settings === 0) return {};
  const settings = await readDigestedSettings(db, storeId);
  return {
    settingsMismatch: countMismatch(settings ? 1 : 0, counts.store_settings),
    settingsDigestMismatch: digestMismatch(await storeSettingsDigest(settings), counts.store_settings_digest),
  };
}

async function compareCatalog(db: ReadDb, storeId: string, counts: ServerCounts): Promise<AnomalyDetails> {
  const { localSellableCount, localDigest } = await detectServerCatalogDrift(db, storeId, counts);
  const listed = {
    productsMismatch: countMismatch(localSellableCount, counts.products),
    productsDigestMismatch: digestMismatch(localDigest, counts.products_id_digest),
  };
  // Other products sell at other prices: that is no news.
  if (listed.productsMismatch || listed.productsDigestMismatch || !counts.catalog_value_digest) return listed;
  const values = await readCatalogValues(db, storeId, counts);
  return {
    catalogValueDigestMismatch: digestMismatch(values.catalogValueDigest, counts.catalog_value_digest),
    uomStacksMismatch: countMismatch(values.uomStacksCount, counts.product_uom_stacks),
    priceTiersMismatch: countMismatch(values.priceTiersCount, counts.product_price_tiers),
    sellOptionsMismatch: countMismatch(values.sellOptionsCount, counts.store_product_sell_options),
  };
}
