/*
 * Checks how a row is shared between list and detail: the limits on the share, then the pane
 * styles under each set of rules.
 */
import { describe, expect, it } from 'vitest';
import { clampMasterShare, resolvePaneStyles } from './split-share';

describe('the divider between list and detail', () => {
  it.each([
    [0.1, 1016, 0.24],
    [0.9, 1016, 0.76],
    [0.1, 500, 0.45],
    [0.3, 0, 0.5],
    [Number.NaN, 1016, 0.5],
  ])('at %f of a row of %i stands at %f', (share, row, held) => {
    // The usable row is 1016 - 16 = 1000, so the least share is 240 / 1000 = 0.24. At 500, 240 /
    // 484 would pass 0.45, which holds instead.
    expect(clampMasterShare(share, row)).toBeCloseTo(held);
  });
});

const fixed = { resizable: false, share: 0.5, rowWidth: 1200 };

it.each([
  [
    'by the divider, whatever width is fixed',
    { ...fixed, resizable: true, masterFixedWidth: 320 },
    { flexGrow: 0.5 },
    { flexGrow: 0.5 },
  ],
  ['with a fixed list', { ...fixed, masterFixedWidth: 320 }, { width: 320 }, { flex: 1 }],
  ['with a capped detail', { ...fixed, detailMaxWidth: 420, rowWidth: 700 }, { flex: 1 }, { width: 280 }],
  ['by itself', fixed, { width: 552 }, { flex: 1 }],
])('divides a row %s', (_how, rules, master, detail) => {
  // The capped detail gets max(280, 700 - 440) = 280, and the last list 1200 × 0.46 = 552.
  expect(resolvePaneStyles(rules)).toMatchObject({ master, detail });
});
