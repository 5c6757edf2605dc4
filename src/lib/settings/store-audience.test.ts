/*
 * Sends a table of stored targets through the normaliser and the functions built on it, so that
 * each row fixes the keys, label, badges, single audience and B2B flag together.
 */
import { expect, it } from 'vitest';
import {
  isB2BStoreTargetEnabled,
  normalizeStoreTargets,
  resolveStoreAudience,
  storeAudienceBadges,
  storeAudiencePlainLabel,
} from './store-audience';

it.each<[unknown, string[], string, string[]]>([
  ['{b2b, consumer}', ['b2b', 'b2c'], 'Branch', ['B2B', 'B2C']],
  ['organization', ['b2b'], 'Companies', ['B2B']],
  ['["B2C"," b2c ",5]', ['b2c'], 'Shoppers', ['B2C']],
  [['Consumer', 'toString'], ['b2c'], 'Shoppers', ['B2C']],
  ['[b2b', [], 'Branch', ['B2C']],
  [5, [], 'Branch', ['B2C']],
  [null, [], 'Branch', ['B2C']],
])('reads %j', (target, keys, label, badges) => {
  expect(normalizeStoreTargets(target)).toEqual(keys);
  expect(storeAudiencePlainLabel(target)).toBe(label);
  expect(storeAudienceBadges(target).map((badge) => badge.label)).toEqual(badges);
  // Two keys are as undecided as none: "{b2b, consumer}" gives null here, while "organization"
  // gives "b2b".
  expect(resolveStoreAudience(target)).toBe(keys.length === 1 ? keys[0] : null);
  expect(isB2BStoreTargetEnabled(target)).toBe(label === 'Companies');
});
