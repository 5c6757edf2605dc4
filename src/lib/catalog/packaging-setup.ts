import { payableCents } from '@/lib/money';
import { parseOptionalCostCents } from '@/lib/money/typed-amount';
import { countInOne } from '@/lib/quantities/base';
import { positiveQuantity } from '@/lib/quantities/typed';

// Packs around the unit that a product is stocked in: what a form says of them, and what a save would change.

interface PackagedUnit {
  uomId: string;
  name: string;
  /** Stock units in one of it. */
  factor: number;
  priceCents: number | null;
}

export interface ProductPackaging {
  currency?: string | null;
  stock: Omit<PackagedUnit, 'factor'>;
  units: readonly PackagedUnit[];
}

export interface PackagingLevelDraft {
  uomId: string;
  name: string;
  /** How many of the next smaller level it holds; the smallest says nothing. */
  holds: string;
  /** Blank takes it from the stock unit's price. */
  price: string;
  /** Otherwise it only describes how the goods are packed. */
  isSold: boolean;
}

export interface PackagingDraft {
  /** How many sizes there are, the stock unit among them. */
  levelCount: number | null;
  /** Where the stock unit stands, counted from the largest. */
  stockAt: number | null;
  /** From the largest to the smallest. That of the stock unit only says its price and what it holds. */
  levels: readonly PackagingLevelDraft[];
}

export const emptyPackagingLevel = (): PackagingLevelDraft => ({
  uomId: '',
  name: '',
  holds: '',
  price: '',
  isSold: true,
});

export interface PackagingRow {
  key: string;
  name: string;
  status: 'stock' | 'existing' | 'new' | 'reference' | 'conflict';
  factor: number;
  priceCents: number | null;
}

export interface PackagingPreview {
  /** From the largest unit to the smallest. */
  rows: PackagingRow[];
  error: string | null;
  /** Null when there is nothing to save. */
  change: {
    units: { uom_id: string; conversion_factor: number; sell_price_cents: number }[];
    stock_price_cents?: number;
  } | null;
}

/** Why the draft can't be looked at yet. */
export function packagingDraftProblem({ stock }: ProductPackaging, draft: PackagingDraft): string | null {
  const { levelCount, stockAt, levels } = draft;
  if (levelCount === null) return 'Choose how the pack is arranged.';
  if (stockAt === null) return `Choose where the stock unit (${stock.name}) fits in the breakdown.`;
  const used = levels.slice(0, levelCount);
  const nameAt = (at: number) => (at === stockAt ? stock.name : used[at]?.name);
  const ids = used.map((level, at) => (at === stockAt ? stock.uomId : level.uomId));
  for (const [at, level] of used.entries()) {
    if (!ids[at]) return 'Choose a unit for each size.';
    if (ids.indexOf(ids[at]) < at) return `${nameAt(at)} is there twice.`;
    if (at < levelCount - 1 && positiveQuantity(level.holds) === null)
      return `Say what one ${nameAt(at)} holds: a number above 0.`;
    if (parseOptionalCostCents(level.price).invalid) return `The price of one ${nameAt(at)} is no amount.`;
  }
  return null;
}

const isSame = (a: number, b: number) => Math.abs(a - b) < 1e-6 * Math.max(a, b);

export function previewProductPackaging(
  { stock, units, currency }: ProductPackaging,
  { levelCount, stockAt, levels }: PackagingDraft,
): PackagingPreview {
  const used = levels.slice(0, levelCount ?? 0);
  const place = stockAt ?? 0;
  const held = (from: number, to: number) =>
    used.slice(from, to).reduce((product, { holds }) => product * (positiveQuantity(holds) ?? 1), 1);
  const typedCents = (level?: PackagingLevelDraft) => parseOptionalCostCents(level?.price ?? '').cents;
  const stockPrice = typedCents(used[place]) ?? stock.priceCents;

  const rows = used.map((level, at): PackagingRow => {
    if (at === place) return { key: stock.uomId, name: stock.name, status: 'stock', factor: 1, priceCents: stockPrice };
    const factor = at < place ? held(at, place) : 1 / held(place, at);
    const known = units.find(({ uomId }) => uomId === level.uomId);
    const own = { key: level.uomId, name: level.name, factor };
    if (known) {
      const status = isSame(known.factor, factor) ? 'existing' : 'conflict';
      return { ...own, status, priceCents: known.priceCents };
    }
    const priceCents = typedCents(level) ?? (stockPrice === null ? null : payableCents(stockPrice * factor, currency));
    return { ...own, status: level.isSold ? 'new' : 'reference', priceCents };
  });

  const clash = rows.find(({ status }) => status === 'conflict');
  const added = rows.filter(({ status }) => status === 'new');
  const unpriced = added.find(({ priceCents }) => !priceCents);
  const isRepriced = stockPrice !== null && stockPrice !== stock.priceCents;
  const error = clash
    ? `${clash.name} is set up with another size already. Change it among the product's units.`
    : // A till would charge the price of one stock unit for a pack that has none.
      unpriced
      ? `Say what one ${unpriced.name} costs.`
      : added.length === 0 && !isRepriced
        ? 'Nothing would change: these sizes are set up already.'
        : null;
  if (error) return { rows, error, change: null };
  return {
    rows,
    error,
    change: {
      units: added.map(({ key, factor, priceCents }) => ({
        uom_id: key,
        conversion_factor: factor,
        sell_price_cents: priceCents ?? 0,
      })),
      ...(isRepriced && { stock_price_cents: stockPrice }),
    },
  };
}

/** "24 × Bottle": what one of a row holds of the next. */
export const packagingRowHolds = (row: PackagingRow, next: PackagingRow | undefined): string | null =>
  next ? `${countInOne(row.factor, next.factor)} × ${next.name}` : null;
