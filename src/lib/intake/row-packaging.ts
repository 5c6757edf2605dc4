import { proportionalMoney, readMoney } from './money';
import { levelKey, type PackagingLevel, type PackagingPlan, packagingPlan } from './packaging';
import type { BulkProductRow } from './row';

// What a draft row's packaging and prices come to.

/** A row without packaging is sold in its one unit. */
export const rowPackaging = (row: BulkProductRow): PackagingPlan =>
  row.packaging
    ? packagingPlan(row.packaging)
    : { levels: [{ key: levelKey(0), name: row.uom.trim() || 'Piece', factor: 1, provisional: false }] };

/** In whole currency units. */
export interface LevelAmounts {
  cost: number | null;
  sell: number | null;
  /** The selling price was typed for this level. */
  edited: boolean;
  /** In per cent of the selling price. */
  margin: number | null;
}

export function levelAmounts(row: BulkProductRow, level: PackagingLevel, plan = rowPackaging(row)): LevelAmounts {
  const scaled = (text: string, key: string | undefined) => {
    const basis = plan.levels.find((other) => other.key === key) ?? plan.levels[0];
    return proportionalMoney(text, basis?.factor || 1, level.factor);
  };
  const typed = row.packaging?.sellOverrides?.[level.key];
  const cost = scaled(row.cost, row.packaging?.costUnitKey);
  const sell = typed === undefined ? scaled(row.price, row.packaging?.priceUnitKey) : readMoney(typed);
  return {
    cost,
    sell,
    edited: typed !== undefined,
    margin: cost === null || !sell ? null : ((sell - cost) / sell) * 100,
  };
}
