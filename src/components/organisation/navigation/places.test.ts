/*
 * Pins down how a path finds its menu entry and its title, that no key is used twice, and when the
 * shell's store falls back to the simple menu.
 */
import { expect, it } from 'vitest';
import { resolveMerchantChromeMode } from '@/stores/merchant-shell-store';
import { MERCHANT_NAV_ALL_ITEMS, type MerchantNavItem, matchMerchantNavKey, titleForMerchantPath } from './places';

const item = (key: string, href: string): MerchantNavItem => ({
  key,
  href,
  label: key,
  icon: 'home-outline',
  description: '',
});
/**
 * One entry lies below the other and one has a second address, so a match has to prefer the longer
 * address and try both.
 */
const ITEMS = [{ ...item('a', '/merchant/a'), alsoAt: '/merchant/z/a' }, item('b', '/merchant/a/b')];

it.each([
  ['', 'hub'],
  ['/merchant?merchantId=m', 'hub'],
  ['/merchant/a/c', 'a'],
  ['/merchant/a/b/c', 'b'],
  ['/merchant/abacus', 'hub'],
  ['/merchant/z/a?step=2', 'a'],
])('"%s" belongs to the nearest entry above it: %s', (path, key) => {
  expect(matchMerchantNavKey(path, ITEMS)).toBe(key);
});

// "create" also fits `[warehouseId]`, yet its exact title has to win. "x/y" has no title and takes
// the one of `/merchant/reports/[id]` above it.
it.each([
  ['/merchant', 'Organisation'],
  ['/merchant/warehouses/create', 'Create warehouse'],
  ['/merchant/warehouses/w1/', 'Warehouse products'],
  ['/merchant/reports/daily_summary?day=1', 'Report'],
  ['/merchant/reports/x/y', 'Report'],
  ['/merchant/demo-hub/index', 'Manage'],
])('"%s" is titled "%s"', (path, title) => {
  expect(titleForMerchantPath(path)).toBe(title);
});

it('names each place once', () => {
  const keys = MERCHANT_NAV_ALL_ITEMS.map(({ key }) => key);
  expect(new Set(keys).size).toBe(keys.length);
});

// Without outlets, or with a count below zero, the simple menu is forced even over "full". A
// missing or unknown preference gives it as well, but doesn't count as forced.
it.each([
  ['full', 0, 'simple', true],
  [null, 3, 'simple', false],
  ['full', 2.7, 'full', false],
  ['full', -1, 'simple', true],
  ['huge', 2, 'simple', false],
])('with the preference %s and %f outlets the menu is %s', (preference, outletCount, effectiveMode, isForced) => {
  expect(resolveMerchantChromeMode({ preference, outletCount })).toMatchObject({
    effectiveMode,
    forcedSimpleByEmpty: isForced,
  });
});
