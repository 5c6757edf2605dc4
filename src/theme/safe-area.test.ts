// @vitest-environment jsdom
import { afterEach, describe, expect, it, vi } from 'vitest';
import { bottomSafePadding, resolveTopSafeInset, topSafePadding } from './safe-area';

// Without this the stubbed navigator would stay in place for the tests that follow.
afterEach(() => vi.unstubAllGlobals());

describe('clearance of the status bar', () => {
  // A reported inset is taken as it is; a missing one becomes the floor of 24 when the fallback is
  // 8, while a fallback of 30 exceeds that floor.
  it.each([
    [47, 12, 47],
    [0, 8, 24],
    [0, 30, 30],
  ])('an inset of %i with a fallback of %i gives %i', (top, fallback, clearance) => {
    expect(resolveTopSafeInset(top, fallback)).toBe(clearance);
  });

  it.each([
    ['Mozilla/5.0 (Linux; Android 14)', 0, 8, 'max(48px, calc(env(safe-area-inset-top, 0px) + 8px))'],
    ['Mozilla/5.0 (Windows NT 10.0)', 20, 0, 'max(20px, calc(env(safe-area-inset-top, 0px) + 0px))'],
  ])('lets the values of the browser win: %s', (userAgent, top, extra, length) => {
    // On Android 0 becomes 24 + 8 = 32, which the browser floor lifts to 48; on Windows that floor
    // is 0, so 20 stays.
    vi.stubGlobal('navigator', { userAgent });
    expect(topSafePadding(top, extra, 'web')).toBe(length);
  });

  it('adds to the gesture area', () => {
    expect(bottomSafePadding(34, 12, 'android')).toBe(46);
    expect(bottomSafePadding(34, 12, 'web')).toBe('max(46px, calc(env(safe-area-inset-bottom, 0px) + 12px))');
  });
});
