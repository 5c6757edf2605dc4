/*
 * Checks the rotation over two full passes of 33 tips, and that asking for 40 random ones still
 * yields all 33.
 */
import { expect, it } from 'vitest';
import { createTipRotation, getRandomTips, getTipsByCategory, TIPS } from './tips';

it('shows every tip once before one comes again', () => {
  const next = createTipRotation();
  for (let pass = 0; pass < 2; pass += 1) expect(new Set(TIPS.map(() => next().text)).size).toBe(33);
  expect(new Set(getRandomTips(40)).size).toBe(33);
  expect(getTipsByCategory('fun')).toHaveLength(8);
  expect(getTipsByCategory('other')).toEqual([]);
});
