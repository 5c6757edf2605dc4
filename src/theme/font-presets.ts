import { loadFontFaces } from './font-faces';

export type FontWeightName = 'regular' | 'medium' | 'semiBold' | 'bold';

/** One font family for each weight: texts choose the family, never a bold flag on a regular face. */
export const FONT_WEIGHT: Readonly<Record<FontWeightName, string>> = {
  regular: 'Inter_400Regular',
  medium: 'Inter_500Medium',
  semiBold: 'Inter_600SemiBold',
  bold: 'Inter_700Bold',
};

export const fonts = { inter: FONT_WEIGHT, system: { regular: 'System' } } as const;

export const FONT_PRESETS = [
  {
    id: 'inter',
    label: 'Inter',
    shortLabel: 'Inter',
    sample: 'Rice 5 kg  GHS 128.50',
    description: 'Clear letters and figures at every size',
    recommendedFor: 'everyday selling',
  },
  {
    id: 'plex',
    label: 'IBM Plex Sans',
    shortLabel: 'Plex',
    sample: 'Rice 5 kg  GHS 128.50',
    description: 'Letters that are hard to mistake for one another',
    recommendedFor: 'codes and stock work',
  },
  {
    id: 'jakarta',
    label: 'Plus Jakarta Sans',
    shortLabel: 'Jakarta',
    sample: 'Rice 5 kg  GHS 128.50',
    description: 'Wide and friendly',
    recommendedFor: 'large screens',
  },
  {
    id: 'source',
    label: 'Source Sans 3',
    shortLabel: 'Source',
    sample: 'Rice 5 kg  GHS 128.50',
    description: 'Narrow, so that more fits in a line',
    recommendedFor: 'small phones',
  },
] as const;

export type FontPreset = (typeof FONT_PRESETS)[number];
export type FontPresetId = FontPreset['id'];

export const DEFAULT_FONT_PRESET: FontPresetId = 'inter';

export function isFontPresetId(value: unknown): value is FontPresetId {
  return FONT_PRESETS.some((preset) => preset.id === value);
}

export function getFontPresetMeta(id: string): FontPreset {
  return FONT_PRESETS.find((preset) => preset.id === id) ?? FONT_PRESETS[0];
}

/** The family in which a preset's sample line is drawn in the picker. */
export function getFontPresetSampleFamily(id: string): string {
  return `Sample_${getFontPresetMeta(id).id}`;
}

/** Loads the sample faces of all presets, for the picker alone. */
export async function loadFontPresetSamples(): Promise<void> {
  await Promise.all(FONT_PRESETS.map(({ id }) => loadFontFaces(id, { [getFontPresetSampleFamily(id)]: 'regular' })));
}

/** Makes all text draw in the preset's typeface: its faces are loaded under the four family names of the weights. */
export async function applyFontPreset(id: string): Promise<void> {
  await loadFontFaces(getFontPresetMeta(id).id, {
    [FONT_WEIGHT.regular]: 'regular',
    [FONT_WEIGHT.medium]: 'medium',
    [FONT_WEIGHT.semiBold]: 'semiBold',
    [FONT_WEIGHT.bold]: 'bold',
  });
}
