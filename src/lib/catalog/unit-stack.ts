import { payloadFractionalFlag } from '../quantities/base';

/** The switches of one unit of a product. */
export const STACK_USE_FLAGS = [
  'allow_buying',
  'allow_selling',
  'is_default_buy',
  'is_default_sell',
  'is_default_pos',
  'is_default_marketplace',
] as const;
export const STACK_CHANNEL_FLAGS = ['marketplace_enabled', 'pos_enabled', 'warehouse_enabled'] as const;
export const STACK_FLAGS = [...STACK_USE_FLAGS, ...STACK_CHANNEL_FLAGS, 'is_fractional'] as const;
export type StackFlag = (typeof STACK_FLAGS)[number];

/** One unit as an editor saves it. */
export interface StackEntry extends Partial<Record<StackFlag, boolean | null>> {
  uom_id: string;
  /** Base units in one of this unit. */
  conversion_factor?: number | null;
  display_name?: string | null;
  display_order?: number | null;
  buy_cost_cents?: number | null;
  sell_price_cents?: number | null;
  min_sell_quantity?: number | null;
  max_sell_quantity?: number | null;
}

export function flagsOf<Flag extends StackFlag, Value>(
  flags: readonly Flag[],
  read: (flag: Flag) => Value,
): Record<Flag, Value> {
  // The entries are exactly the flags, which the type of `fromEntries` can't tell.
  return Object.fromEntries(flags.map((flag) => [flag, read(flag)])) as Record<Flag, Value>;
}

/** The columns of a saved unit. Unless the entry says otherwise it is neither bought nor sold, and open to every channel. */
export function stackColumns(entry: StackEntry, position: number, baseUomId?: string | null) {
  return {
    uom_id: entry.uom_id,
    conversion_factor: entry.uom_id === baseUomId ? 1 : (entry.conversion_factor ?? 1),
    display_name: entry.display_name || null,
    display_order: entry.display_order ?? position,
    ...flagsOf(STACK_USE_FLAGS, (flag) => Boolean(entry[flag])),
    ...flagsOf(STACK_CHANNEL_FLAGS, (flag) => Boolean(entry[flag] ?? true)),
    is_fractional: payloadFractionalFlag(entry.is_fractional),
    buy_cost_cents: entry.buy_cost_cents ?? null,
    sell_price_cents: entry.sell_price_cents ?? null,
    min_sell_quantity: entry.min_sell_quantity ?? null,
    max_sell_quantity: entry.max_sell_quantity ?? null,
  };
}
