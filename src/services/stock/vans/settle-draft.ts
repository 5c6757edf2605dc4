/*
 * Prepares the sheet on which a van is counted: the products, the amounts expected and the cash. A
 * weekly count takes them from the rep's own preview, which also works from local data; other
 * modes ask the server for a settlement preview of the van assigned to that person. Both paths end
 * in the same line shape, sorted by name. When a count is made again, the loaded lines are then
 * compared with the earlier count, to refill the amounts that can still hold.
 */
import { withLocalDb } from '@/db';
import { onServerClock } from '@/lib/api/server-clock';
import { movedSince, type VanSettleDraft, type VanSettleLine, type VanSettleMode } from '@/lib/field/van-counts';
import { formatObservedQuantity, inParts } from '@/lib/quantities/base';
import { inPacksToo, looseUnitOf, type PackagingUnit, stackRowsToPackagingUnits } from '@/lib/quantities/packaging';
import { numberOr } from '@/lib/values/server-row';
import { getPackagingToCountIn } from '@/services/catalog/units/packaging';
import { listFieldStock } from './field-stock';
import { previewOwnVanCount } from './own-count';
import { type ExpectedLine, previewVanSettlement, type SettledLine } from './settlements';

/** What should be in somebody's van, to count against. */
export async function loadVanSettleDraft(
  storeId: string,
  repUserId: string,
  mode: VanSettleMode,
): Promise<VanSettleDraft> {
  if (mode === 'weekly') {
    const { locationId, vanName, lines, cashExpectedCents } = await previewOwnVanCount(storeId, repUserId);
    // The rep's preview carries no review or earlier count, so both ids are null here; the
    // settlement path below gets them from the server.
    const van = { vanId: locationId, vanName: vanName || 'Van', pendingReviewId: null, lastCountId: null };
    return { ...van, cashExpectedCents, lines: await withNames(lines) };
  }
  const van = (await listFieldStock(storeId)).find((row) => row.assigned_user_id === repUserId);
  if (!van) throw new Error('This person has no Van Inventory assigned.');
  const { lines, ...preview } = await previewVanSettlement(storeId, van.id, repUserId);
  return { ...preview, vanId: van.id, vanName: van.name || 'Van', lines: byName(lines.map(asTold)) };
}

/** Not until the next week's count. */
const HOLDS_MS = 6 * 86_400_000;

/**
 * What a count said that is made again, by product, as it would be typed. What has moved since is left out, also where as
 * much came as had gone: the van was sold from and loaded, and may hold anything.
 */
export async function readCountAgain(
  countId: string,
  { vanId, lines }: Pick<VanSettleDraft, 'vanId' | 'lines'>,
): Promise<Record<string, string>> {
  return withLocalDb(async (db) => {
    // The van must match as well as the id, so a count of another van refills nothing.
    const count = await db.getFirstAsync<{ store_id: string; count_cutoff: string | null }>(
      'SELECT store_id, count_cutoff FROM van_settlements WHERE id = ? AND location_id = ?',
      [countId, vanId],
    );
    const cutoff = Date.parse(count?.count_cutoff ?? '');
    // The comparison is negated on purpose: a cutoff that can't be parsed is NaN, every comparison
    // with it is false, and so it ends here too. `>=` would let it through.
    if (!count || !(Date.now() - cutoff < HOLDS_MS)) return {};
    const said = await db.getAllAsync<{ product_id: string; expected: number; counted: number }>(
      'SELECT product_id, expected, counted FROM van_settlement_lines WHERE settlement_id = ? AND deleted_at IS NULL',
      [countId],
    );
    // What others moved has the server's time, and what was sold here this device's.
    const since = new Date(Math.min(cutoff, onServerClock(cutoff))).toISOString();
    const moves = await db.getAllAsync<{ product_id: string }>(
      `SELECT DISTINCT product_id FROM inventory_adjustments
       WHERE store_id = ? AND location_id = ? AND created_at > ? AND quantity_change != 0`,
      [count.store_id, vanId, since],
    );
    // Today's lines with the amounts expected at the earlier count. A product that count didn't
    // have is set to 0.
    const then = lines.map((line) => ({
      ...line,
      expected: said.find(({ product_id }) => product_id === line.productId)?.expected ?? 0,
    }));
    // Two sources are joined, as neither is enough alone. Movements show goods that went and came
    // back: 3 sold and 3 loaded leave the expected amount unchanged. Comparing expected amounts
    // can show a change for which this device has no movement.
    const moved = new Set([...moves.map((move) => move.product_id), ...movedSince(then, lines).keys()]);
    return Object.fromEntries(
      said.flatMap(({ product_id: id, counted }) => {
        // A product that is no longer on the sheet is skipped, since there is no line to type its
        // amount into.
        const line = lines.find(({ productId }) => productId === id);
        return line && !moved.has(id) ? [[id, formatObservedQuantity(inParts(counted, line.loose?.part))]] : [];
      }),
    );
  });
}

/**
 * Sorts the array in place, so pass one that nobody else holds; both callers pass the fresh result
 * of a map.
 */
const byName = (lines: VanSettleLine[]) => lines.sort((a, b) => a.name.localeCompare(b.name));

const asTold = ({ product_name, units, ...line }: SettledLine): VanSettleLine =>
  lineOf(line, product_name, stackRowsToPackagingUnits(units));

function lineOf(
  { product_id: productId, expected: told }: ExpectedLine,
  name: string | null | undefined,
  units: readonly PackagingUnit[] = [],
): VanSettleLine {
  // An expected amount that isn't a usable number counts as 0, so the packs worked out from it
  // stay sensible.
  const expected = numberOr(told, 0);
  const loose = looseUnitOf(units) ?? undefined;
  const takesParts = units.some(({ isFractional }) => isFractional);
  return { productId, name: name || 'Product', expected, loose, packs: inPacksToo(expected, units), takesParts };
}

/** The rep counts without a line, too. */
async function withNames(lines: readonly ExpectedLine[]): Promise<VanSettleLine[]> {
  const ids = lines.map((line) => line.product_id);
  const [names, packs] = [await productNames(ids), await getPackagingToCountIn(ids)];
  return byName(lines.map((line) => lineOf(line, names.get(line.product_id), packs.get(line.product_id))));
}

/**
 * Names come from the local products table. The ids go in as one JSON parameter, so the query
 * stays the same for a list of any length.
 */
async function productNames(ids: readonly string[]): Promise<ReadonlyMap<string, string | null>> {
  try {
    const products = await withLocalDb((db) =>
      db.getAllAsync<{ id: string; name: string | null }>(
        'SELECT id, name FROM products WHERE id IN (SELECT value FROM json_each(?))',
        [JSON.stringify(ids)],
      ),
    );
    return new Map(products.map(({ id, name }) => [id, name]));
  } catch {
    // Names are a convenience: without them the lines read "Product", and the count can still go
    // on.
    return new Map();
  }
}
