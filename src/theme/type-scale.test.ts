/*
 * Pins the arithmetic of the text sizes: presets with steps, the cleaning of stored steps, and the
 * scaling of sizes that screens write themselves.
 */
import { describe, expect, it } from 'vitest';
import { normalizeOverrides, resolveTypeScale, resolveTypeSize, scaleAuthoredFontSize } from './type-scale';

describe('text sizes', () => {
  // Compact with md at 2 gives 16 × 0.9 + 2 = 16.4. A step of 5 counts as 2, and an unknown preset
  // scales by 1.
  it.each([
    ['comfortable', {}, { sm: 14, md: 16, lg: 20, xl: 28 }],
    ['compact', { md: 2, sm: -2 }, { sm: 10.6, md: 16.4, lg: 18, xl: 25.2 }],
    ['huge', { xl: 2 }, { sm: 24.5, md: 28, lg: 35, xl: 51 }],
    ['unheard of', { md: 5 }, { sm: 14, md: 18, lg: 20, xl: 28 }],
  ])('%s with %o', (preset, overrides, scale) => {
    expect(resolveTypeScale(preset, overrides)).toEqual(scale);
  });

  it('keeps what was stored by hand within its steps', () => {
    expect(normalizeOverrides({ sm: 2.6, md: -7, lg: 0, xl: '3', other: 1 })).toEqual({ sm: 2, md: -2 });
    expect(normalizeOverrides({ sm: 1.5, md: -1.5 })).toEqual({ sm: 2, md: -1 });
    // A single size takes its steps as given, without the clamp: 16 + 5 = 21.
    expect(resolveTypeSize('md', 'comfortable', { md: 5 })).toBe(21);
  });

  it.each([
    ['large', 13, 16.3],
    ['large', 18, 22.5],
    ['large', 32, 40],
    ['comfortable', 15, 15],
    ['huge', 16, 28],
  ])('at %s a text written in %i is drawn in %f', (preset, authored, drawn) => {
    expect(scaleAuthoredFontSize(authored, resolveTypeScale(preset))).toBe(drawn);
  });
});
