/*
 * Pins seeds to their colours: 'abc' hashes to 96354, and 96354 % 7 = 6 is the teal pair.
 */
import { expect, it } from 'vitest';
import { getThemeAvatarPalette } from './avatar-palettes';

it('gives a seed the same hue in both themes', () => {
  expect(getThemeAvatarPalette('abc', false)).toEqual({ background: '#CCFBF1', foreground: '#0F766E' });
  expect(getThemeAvatarPalette('abc', true).foreground).toBe('#5EEAD4');
  expect(getThemeAvatarPalette('', false).foreground).toBe('#6D28D9');
});
