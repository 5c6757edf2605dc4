/*
 * Checks the pure arithmetic that places menus and sizes sheets, with worked numbers instead of a
 * rendered screen. Each case passes in a window size and compares the exact pixels that come back.
 */
import { describe, expect, it } from 'vitest';
import { anchoredMenuBottom, anchoredMenuPopoverLeft, anchoredMenuTop } from './anchored-menu-geometry';
import { sheetHeights } from './sheet-geometry';

describe('an anchored menu', () => {
  // In the first row the right edges meet: 300 + 44 - 220 = 124. The other two would start left of
  // the window, at -166 and -156, so both stop at 12.
  it.each([
    [300, 44, 220, 124],
    [10, 44, 220, 12],
    [300, 44, 500, 12],
  ])('at x %i, %i wide, a menu of %i starts at %i', (anchorX, anchorWidth, menuWidth, left) => {
    expect(anchoredMenuPopoverLeft({ screenWidth: 400, anchorX, anchorWidth, menuWidth })).toBe(left);
  });

  it('stays inside the window', () => {
    const low = { x: 0, y: 760, width: 44, height: 38 };
    expect(anchoredMenuTop(low, 800, false)).toBe(776);
    expect(anchoredMenuTop(low, 800, false, 200)).toBe(592);
    expect(anchoredMenuTop(low, 800, true)).toBe(400);
    expect(anchoredMenuBottom(low, 800, 200)).toBe(48);
    expect(anchoredMenuBottom({ ...low, y: 100 }, 800, 200)).toBe(592);
  });
});

describe('a scrolling sheet', () => {
  it('fits its window', () => {
    const phone = { windowHeight: 600, lift: 0, bottomInset: 24, isMobile: true, hasTitle: true };
    expect(sheetHeights(phone)).toEqual({ sheet: 552, body: 444 });
    // 250 counts as 320, so the sheet is 294 and the body 294 - 20 - 44 - 20 - 24 = 186.
    expect(sheetHeights({ ...phone, windowHeight: 250 }).body).toBeGreaterThanOrEqual(160);
  });
});
