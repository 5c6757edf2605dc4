import { withLocalDb } from '@/db';
import { costsAfter } from '@/lib/catalog/following-costs';
import type { StoredUnits } from '@/lib/catalog/unit-editing/units-draft';
import { nowIso } from '@/lib/dates/time';
import { groupBy } from '@/lib/values/group-by';
import { writeLocally } from '@/services/local-write';
import { queueProductUpdate, readProductRow } from '../product-service/product-row';
import { loadEditableUnits } from '../units/edit-units';
import { readCosts, setUnitCostsLocal } from '../units/main-price';
import { watchKeptPrices } from './kept-prices';

/** What a unit was bought for, beside what it costs so far. */
export interface NewCost {
  productId: string;
  uomId: string;
  cents: number;
  newCents: number;
  /** The stored cost from which `cents` follows. */
  held: { cents: number };
  /** Why it wasn't taken over. Asked for once more, it is. "other-dear" is about another unit, whose cost would follow. */
  refusal?: 'dear' | 'other-dear' | 'changed' | 'failed';
}

/** Saves just these costs, product by product, and gives those that stay as they were. */
export async function takeNewCosts<Cost extends NewCost>(storeId: string, costs: readonly Cost[]): Promise<Cost[]> {
  const left: Cost[] = [];
  for (const [productId, own] of groupBy(costs, (cost) => cost.productId)) {
    const refused = await takeOfProduct(storeId, productId, own).catch((error) => {
      console.error('[new-costs] not saved', error);
      return own.map((cost) => ({ ...cost, refusal: 'failed' as const }));
    });
    left.push(...refused);
  }
  return left;
}

async function takeOfProduct<Cost extends NewCost>(
  storeId: string,
  productId: string,
  all: readonly Cost[],
): Promise<Cost[]> {
  const context = { kind: 'store', storeId, merchantId: null } as const;
  const stored = await loadEditableUnits(productId, context);
  const units = await withLocalDb((db) => readCosts(db, productId));
  const costNow = (uomId: string) => units.find(({ id }) => id === uomId)?.cents ?? null;
  const costs = all.filter(({ uomId, newCents }) => costNow(uomId) !== newCents);
  if (costs.length === 0) return [];
  const typed = new Map(costs.map(({ uomId, newCents }) => [uomId, newCents]));
  const refuse = (why: (cost: Cost) => NewCost['refusal']) =>
    costs.map((cost) => ({ ...cost, cents: costNow(cost.uomId) ?? cost.cents, refusal: why(cost) }));

  const isGone = units.length > 0 && costs.some(({ uomId }) => !units.some(({ id }) => id === uomId));
  const known = [stored.costCents, ...units.map(({ cents }) => cents)];
  const isTold = (...of: NewCost['refusal'][]) => costs.some(({ refusal }) => refusal && of.includes(refusal));
  const isChanged = costs.some(({ held }) => !known.includes(held.cents));
  if (isGone || (isChanged && !isTold('changed', 'dear', 'other-dear'))) return refuse(() => 'changed');
  const isDear = (uomId: string, cents: number) => cents > priceOf(stored, uomId);
  if ([...costsAfter(units, typed)].some((cost) => isDear(...cost)) && !isTold('dear', 'other-dear'))
    return refuse(({ uomId, newCents }) => (isDear(uomId, newCents) ? 'dear' : 'other-dear'));

  // Without units there is nothing else to name, and the server would be asked for them.
  const sinceSave = stored.stack.length > 0 ? await watchKeptPrices(context, productId) : null;
  await saveCosts(productId, typed);
  await sinceSave?.();
  return [];
}

const saveCosts = (productId: string, costs: ReadonlyMap<string, number>) =>
  writeLocally({ reason: 'product-costs-updated', tables: ['products', 'product_uom_stacks'] }, async (write) => {
    const before = await readProductRow(write.db, productId);
    for (const item of await setUnitCostsLocal(write.db, productId, costs, nowIso())) await write.enqueue(item);
    const after = await readProductRow(write.db, productId);
    if (before && after) await queueProductUpdate(write, before, after);
  });

/** What one of the unit sells for at the outlet; without a price of its own, what is in it. */
export function priceOf({ baseUomId, priceCents, stack, outletPrices }: StoredUnits, uomId: string): number {
  const unitOf = (id: string | null) => stack.find(({ uom_id }) => uom_id === id);
  const ownOf = (id: string | null) => outletPrices.get(id ?? '') ?? unitOf(id)?.sell_price_cents;
  const { allow_selling, conversion_factor } = unitOf(uomId) ?? {};
  const ofOne = ownOf(baseUomId) || priceCents || Number.POSITIVE_INFINITY;
  return (allow_selling !== false && ownOf(uomId)) || ofOne * (conversion_factor ?? 1);
}
