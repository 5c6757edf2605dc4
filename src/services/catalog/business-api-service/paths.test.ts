/*
 * Pins down how addresses are built: blank, null and undefined keys vanish, 0 stays, values are
 * trimmed, and slashes and commas are escaped.
 */
import { expect, it } from 'vitest';
import { merchantPath, withKeys } from './paths';

it.each([
  [{ search: '  ', limit: undefined }, '/merchants/a%2Fb/catalog'],
  [{ search: ' milk ', limit: 0, catalog_id: null }, '/merchants/a%2Fb/catalog?search=milk&limit=0'],
  [{ product_ids: 'p1,p2' }, '/merchants/a%2Fb/catalog?product_ids=p1%2Cp2'],
])('asks with %j for %s', (keys, path) => {
  expect(withKeys(merchantPath('a/b', 'catalog'), keys)).toBe(path);
});
