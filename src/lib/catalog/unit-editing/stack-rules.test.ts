/*
 * Checks the messages that stop a product's units from being saved, one small stack per case,
 * along with stacks that must pass. The cases run with and without a base id, since the base is
 * found differently in each.
 */
import { expect, it } from 'vitest';
import type { StackEntry } from '../unit-stack';
import { validateUomStackBeforeSave } from './stack-rules';

const row = (uom_id: string, conversion_factor: number | null, more: Partial<StackEntry> = {}): StackEntry => ({
  uom_id,
  conversion_factor,
  ...more,
});
/**
 * A price of 0 is still a price; only a missing one is refused.
 */
const sold = { allow_selling: true, sell_price_cents: 0, is_default_pos: true };

// An id with outer spaces still finds its base, and a unit of half a base unit is allowed.
it.each<[problem: string | null, rows: StackEntry[], baseId?: string]>([
  ['Add at least one unit before saving.', []],
  [null, [row('pc', 1)]],
  ['Exactly one base unit with factor 1 is required.', [row('pc', 1), row('ctn', 1)]],
  ['Exactly one base unit is required.', [row('ctn', 12)], 'pc'],
  ['The base unit must have a conversion factor of 1.', [row('pc', 2)], 'pc'],
  [null, [row('pc', 1), row('half', 0.5)], ' pc '],
  ['CTN has an invalid pack size.', [row('pc', 1), row('ctn', null)], 'pc'],
  ['CTN is sellable but has no explicit unit price.', [row('pc', 1), row('ctn', 12, { allow_selling: true })]],
  [null, [row('pc', 1), row('ctn', 12, sold)]],
  [null, [row('pc', 1, { allow_selling: true, is_default_pos: true })]],
  ['Choose exactly one POS default unit', [row('pc', 1, sold), row('ctn', 12, sold)]],
  ['Choose exactly one Marketplace default unit', [row('pc', 1, { ...sold, marketplace_enabled: true })]],
])('says %s', (problem, rows, baseId) => {
  // Names are upper-cased ids, hence "CTN" in the messages.
  const said = validateUomStackBeforeSave(rows, (id) => id.toUpperCase(), baseId);
  // The table may hold just the start of a message.
  if (problem) expect(said).toContain(problem);
  else expect(said).toBeNull();
});
