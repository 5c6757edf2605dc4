/*
 * Checks the reasons that block deleting or disabling a warehouse, and how a count is picked when
 * a record may hold it under several keys. In the table, null expects no reason at all, while a
 * text has only to appear within the reason.
 */
import { expect, it } from 'vitest';
import { firstCount, warehouseLibraryRules, warehouseStockDeleteReason } from './warehouse-stock';

// The fourth row shows that the first key wins: sku_count 0 hides on_hand_sku_count 5, so only the
// movements are named.
it.each([
  [{ sku_count: 0, unit_count: 0 }, null],
  [{ sku_count: 3, unit_count: 12, open_transfer_count: 1 }, '(3 SKUs, 12 units on hand, open movements).'],
  [{ sku_count: 1, unit_count: '1' }, '(1 SKU, 1 unit on hand).'],
  [{ sku_count: 0, on_hand_sku_count: 5, open_consignment_count: 1 }, 'it (open movements).'],
  [{ linked_seller_count: 2 }, 'Move sellers off this warehouse'],
  [{ linked_seller_count: 2, unit_count: 1 }, 'Empty this warehouse and move sellers off it'],
])('lets a warehouse go only when nothing hangs on it: %o', (counts, reason) => {
  if (reason) expect(warehouseStockDeleteReason(counts)).toContain(reason);
  else expect(warehouseStockDeleteReason(counts)).toBeNull();
});

it('passes over what is no count', () => {
  expect(firstCount({ sku_count: '', skuCount: 3 }, ['sku_count', 'skuCount'])).toBe(3);
  expect(firstCount({}, ['sku_count'])).toBeUndefined();
});

it('keeps one warehouse, and one that is enabled', () => {
  // A missing is_active counts as enabled, so 'a' is the last one. The {} expected for 'b' matches
  // because toEqual ignores undefined keys.
  const rules = warehouseLibraryRules([{ id: 'a' }, { id: 'b', is_active: false }]);
  expect(rules.get('a')).toEqual({ toggleBlockReason: 'At least one warehouse must stay enabled.' });
  expect(rules.get('b')).toEqual({});
  expect(warehouseLibraryRules([{ id: 'a', sku_count: 1 }]).get('a')?.deleteBlockReason).toBe(
    'At least one warehouse must remain. Empty this warehouse before deleting it (1 SKU).',
  );
});
