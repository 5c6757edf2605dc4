import { withLocalDb } from '@/db';
import type { VanSettleDraft, VanSettleLine, VanSettleMode } from '@/lib/field/van-counts';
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
    const van = { vanId: locationId, vanName: vanName || 'Van', pendingReviewId: null, lastCountId: null };
    return { ...van, cashExpectedCents, lines: await withNames(lines) };
  }
  const van = (await listFieldStock(storeId)).find((row) => row.assigned_user_id === repUserId);
  if (!van) throw new Error('This person has no Van Inventory assigned.');
  const { lines, ...preview } = await previewVanSettlement(storeId, van.id, repUserId);
  return { ...preview, vanId: van.id, vanName: van.name || 'Van', lines: byName(lines.map(asTold)) };
}

const byName = (lines: VanSettleLine[]) => lines.sort((a, b) => a.name.localeCompare(b.name));

const asTold = ({ product_name, units, ...line }: SettledLine): VanSettleLine =>
  lineOf(line, product_name, stackRowsToPackagingUnits(units));

function lineOf(
  { product_id: productId, expected: told }: ExpectedLine,
  name: string | null | undefined,
  units: readonly PackagingUnit[] = [],
): VanSettleLine {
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
    return new Map();
  }
}
