/*
 * Turns the supplied quantity of a sale's lines into whole pieces and back into the unit each line
 * was sold in. The sale's item rows give a count of pieces by line id, and each supply line finds
 * its count through its itemId.
 */
import type { ReadDb } from '@/db';
import type { SupplyLine } from '@/lib/orders/short-pick';
import { countInOne, roundBaseQuantity } from '@/lib/quantities/base';
import { type SaleItemLine, saleLinesOf } from '@/lib/sales/sale-record';
import { readItemRowsBySale } from './records/sale-records';

type SoldLine = Pick<SaleItemLine, 'id' | 'productId' | 'selectedQuantity' | 'baseQuantity'>;

/** By line, how many of the product's smallest unit one holds. None of what is also weighed or cut. */
export async function readPiecesInOne(db: ReadDb, lines: readonly SoldLine[]): Promise<Map<string, number>> {
  // The outer MIN caps the factor at 1, so factors of 12 and 24 give 1, not 12.
  const units = await db.getAllAsync<{ product_id: string; smallest: number; weighed: number }>(
    `SELECT product_id, MIN(1, MIN(conversion_factor)) AS smallest, MAX(is_fractional) AS weighed FROM product_uom_stacks
     WHERE product_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL GROUP BY product_id`,
    [JSON.stringify(lines.map(({ productId }) => productId))],
  );
  const pieces = new Map<string, number>();
  for (const { id, productId, selectedQuantity, baseQuantity } of lines) {
    // A product with no live rows here counts in ones and as not weighed.
    const { smallest = 1, weighed = 0 } = units.find(({ product_id }) => product_id === productId) ?? {};
    const count = countInOne(baseQuantity / selectedQuantity, smallest);
    if (!weighed && Number.isInteger(selectedQuantity) && Number.isInteger(count)) pieces.set(id, count);
  }
  return pieces;
}

/** 0.71 of a carton of 24 are 17 pieces. As 17.04 they would never be there to be packed. */
export async function inWholePieces(db: ReadDb, saleId: string, supply: readonly SupplyLine[]): Promise<SupplyLine[]> {
  const items = (await readItemRowsBySale(db, [saleId])).get(saleId) ?? [];
  const pieces = await readPiecesInOne(db, saleLinesOf(items, new Map()));
  return supply.map((line) => {
    const count = pieces.get(line.itemId);
    // A line without a count keeps its quantity, and a count of 0 never becomes a divisor.
    if (!count) return line;
    // With 24 in one, 0.71 becomes 17.04, then 17, then 17 / 24, about 0.708.
    const quantity = roundBaseQuantity(Math.round(line.fulfilledSelectedQuantity * count) / count);
    return { ...line, fulfilledSelectedQuantity: quantity };
  });
}
