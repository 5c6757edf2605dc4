import type { LocalDb } from '@/db';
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

export async function setUnitMainCostLocal(
  db: LocalDb,
  productId: string,
  costCents: number | null,
  now: string,
): Promise<OutboxItem[]> {
  await setProductColumns(db, productId, { cost_cents: costCents, updated_at: now });
  return setOnBaseUnit(db, productId, 'buy_cost_cents', costCents, now);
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
