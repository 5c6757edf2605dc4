import type { LocalDb, ReadDb } from '@/db';
import { costsAfter, followingCosts, type UnitCost } from '@/lib/catalog/following-costs';
import type { OutboxItem } from '@/services/local-write';
import { setProductColumns } from '../product-service/product-row';
import { writeStackRow } from './stack-rows';

// Price and cost of the base unit stand twice, in the product and in the unit's row, and the till reads the unit's first.
// Both are set here; what comes back is the unit's change, for the caller to queue. An outlet's own price stays.

export async function setUnitMainPriceLocal(
  db: LocalDb,
  productId: string,
  priceCents: number | null,
  now: string,
): Promise<OutboxItem[]> {
  await setProductColumns(db, productId, { price_cents: priceCents, updated_at: now });
  return setOnBaseUnit(db, productId, 'sell_price_cents', priceCents, now);
}

/**
 * Packs whose cost agreed with the old one follow it. The server concludes that itself from `costs_follow`, by the costs
 * that it knows, and passes over what is marked `cost_followed`: an older one, which knows neither, takes it as it is.
 */
export async function setUnitMainCostLocal(
  db: LocalDb,
  productId: string,
  costCents: number | null,
  now: string,
): Promise<OutboxItem[]> {
  const before = await readCosts(db, productId);
  await setProductColumns(db, productId, { cost_cents: costCents, updated_at: now });
  const ofBase = await setOnBaseUnit(db, productId, 'buy_cost_cents', costCents, now);

  const baseId = before.find(({ isBase }) => isBase)?.id;
  const after = before.map((unit) => (unit.isBase ? { ...unit, cents: costCents } : unit));
  const follows = baseId ? followingCosts(before, after, new Set([baseId])) : new Map<string, number>();
  const packs = before.flatMap(({ id, rowId }) => {
    const buy_cost_cents = follows.get(id);
    return rowId && buy_cost_cents !== undefined
      ? [{ id: rowId, product_id: productId, uom_id: id, buy_cost_cents, updated_at: now }]
      : [];
  });
  for (const pack of packs) await writeStackRow(db, pack);
  // Without a change of the base unit's own row the server has nothing to conclude from.
  const mark = ofBase.length > 0 ? { cost_followed: true } : {};
  return [
    ...ofBase.map((item) => ({ ...item, payload: { ...item.payload, costs_follow: true } })),
    ...packs.map((pack): OutboxItem => {
      const payload = { ...pack, ...mark };
      return { entityType: 'product_uom_stacks', entityId: pack.id, operation: 'update', payload };
    }),
  ];
}

/** Costs of any units. What follows that of a pack is sent as if it had been typed too, as from the units' form. */
export async function setUnitCostsLocal(
  db: LocalDb,
  productId: string,
  typed: ReadonlyMap<string, number>,
  now: string,
): Promise<OutboxItem[]> {
  const before = await readCosts(db, productId);
  const [only, ...others] = typed.values();
  const isOfBase = before.length === 0 || before.some(({ id, isBase }) => isBase && typed.has(id));
  if (only !== undefined && others.length === 0 && isOfBase) return setUnitMainCostLocal(db, productId, only, now);
  const costs = costsAfter(before, typed);
  const items: OutboxItem[] = [];
  for (const { id, rowId, isBase, cents } of before) {
    const buy_cost_cents = costs.get(id);
    if (buy_cost_cents === undefined || buy_cost_cents === cents) continue;
    if (isBase) await setProductColumns(db, productId, { cost_cents: buy_cost_cents, updated_at: now });
    if (!rowId) continue;
    const payload = { id: rowId, product_id: productId, uom_id: id, buy_cost_cents, updated_at: now };
    await writeStackRow(db, payload);
    items.push({ entityType: 'product_uom_stacks', entityId: rowId, operation: 'update', payload });
  }
  return items;
}

/** By unit, the base unit first: it is one of the product's units also without a row of its own. */
export function readCosts(db: ReadDb, productId: string) {
  return db.getAllAsync<UnitCost & { rowId: string | null; isBase: number }>(
    `SELECT p.base_uom_id AS id, pus.id AS rowId, 1 AS isBase, 1 AS factor,
       COALESCE(pus.buy_cost_cents, p.cost_cents) AS cents
     FROM products p LEFT JOIN product_uom_stacks pus
       ON pus.product_id = p.id AND pus.uom_id = p.base_uom_id AND pus.deleted_at IS NULL
     WHERE p.id = ?1 AND p.base_uom_id IS NOT NULL
     UNION ALL
     SELECT pus.uom_id, pus.id, 0, pus.conversion_factor, pus.buy_cost_cents
     FROM product_uom_stacks pus JOIN products p ON p.id = pus.product_id
     WHERE pus.product_id = ?1 AND pus.uom_id IS NOT p.base_uom_id AND pus.deleted_at IS NULL`,
    [productId],
  );
}

async function setOnBaseUnit(
  db: LocalDb,
  productId: string,
  column: 'sell_price_cents' | 'buy_cost_cents',
  cents: number | null,
  now: string,
): Promise<OutboxItem[]> {
  const unit = await db.getFirstAsync<{ id: string; product_id: string; uom_id: string }>(
    `SELECT pus.id, pus.product_id, pus.uom_id
     FROM products p JOIN product_uom_stacks pus ON pus.product_id = p.id AND pus.uom_id = p.base_uom_id
     WHERE p.id = ? AND pus.deleted_at IS NULL AND pus.${column} IS NOT ?`,
    [productId, cents],
  );
  if (!unit) return [];
  const payload = { ...unit, [column]: cents, updated_at: now };
  await writeStackRow(db, payload);
  return [{ entityType: 'product_uom_stacks', entityId: unit.id, operation: 'update', payload }];
}
