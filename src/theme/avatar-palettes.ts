export interface AvatarPalette {
  background: string;
  foreground: string;
}

const pair = (background: string, foreground: string): AvatarPalette => ({ background, foreground });

/** Violet, blue, green, pink, amber, indigo, teal: the same hue at the same place in both themes. */
export const AVATAR_PALETTES: readonly AvatarPalette[] = [
  pair('#EDE9FE', '#6D28D9'),
  pair('#DBEAFE', '#1D4ED8'),
  pair('#D1FAE5', '#047857'),
  pair('#FCE7F3', '#BE185D'),
  pair('#FEF3C7', '#B45309'),
  pair('#E0E7FF', '#4338CA'),
  pair('#CCFBF1', '#0F766E'),
];

export const AVATAR_PALETTES_DARK: readonly AvatarPalette[] = [
  pair('rgba(139, 92, 246, 0.28)', '#C4B5FD'),
  pair('rgba(59, 130, 246, 0.28)', '#93C5FD'),
  pair('rgba(16, 185, 129, 0.28)', '#6EE7B7'),
  pair('rgba(236, 72, 153, 0.28)', '#F9A8D4'),
  pair('rgba(245, 158, 11, 0.28)', '#FCD34D'),
  pair('rgba(99, 102, 241, 0.28)', '#A5B4FC'),
  pair('rgba(20, 184, 166, 0.28)', '#5EEAD4'),
];

function placeOf(seed: string): number {
  let hash = 0;
  for (let at = 0; at < seed.length; at += 1) hash = (Math.imul(hash, 31) + seed.charCodeAt(at)) >>> 0;
  return hash % AVATAR_PALETTES.length;
}

/** The same seed has the same hue for ever: people find a customer by it. */
export function getThemeAvatarPalette(seed: string, isDark: boolean): AvatarPalette {
  const palettes = isDark ? AVATAR_PALETTES_DARK : AVATAR_PALETTES;
  return palettes[placeOf(seed)] ?? pair('#EDE9FE', '#6D28D9');
}

export function getAvatarPalette(seed: string): AvatarPalette {
  return getThemeAvatarPalette(seed, false);
}
