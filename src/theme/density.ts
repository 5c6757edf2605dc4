/*
 * Turns a text size preset into layout measures. The preset's multiplier picks one of five bands,
 * and each band has a ready-made record that was computed when the module loaded. Callers get that
 * shared record itself, so they must not change it.
 */
import { DEFAULT_TEXT_SIZE_PRESET, getPresetMultiplier, getTypeScaleState, isTextSizePresetId } from './type-scale';

type DensityBand = 'compact' | 'regular' | 'roomy' | 'spacious' | 'max';

/** Spacing, control heights and line limits that grow with the text, so that larger text still fits. */
export interface UiDensity {
  band: DensityBand;
  spaceScale: number;
  space: { xs: number; sm: number; md: number; lg: number };
  controlMinHeight: number;
  listTitleNumberOfLines: number;
  metaNumberOfLines: number;
  statColumns: number;
  showSecondaryHelpers: boolean;
  stackTitleAndPrice: boolean;
  fullWidthPrimaryActions: boolean;
}

const BASE_SPACE = { xs: 4, sm: 8, md: 12, lg: 16 };

/**
 * Rounds each space to whole units: at 0.85 the steps 4, 8, 12 and 16 become 3, 7, 10 and 14. The
 * tuple holds title lines, meta lines and stat columns in that order. `layout` is spread last, so
 * it wins over the three flags set before it.
 */
function density(
  band: DensityBand,
  spaceScale: number,
  controlMinHeight: number,
  [listTitleNumberOfLines, metaNumberOfLines, statColumns]: [number, number, number],
  layout: Partial<Pick<UiDensity, 'showSecondaryHelpers' | 'stackTitleAndPrice' | 'fullWidthPrimaryActions'>> = {},
): UiDensity {
  return {
    band,
    spaceScale,
    space: {
      xs: Math.round(BASE_SPACE.xs * spaceScale),
      sm: Math.round(BASE_SPACE.sm * spaceScale),
      md: Math.round(BASE_SPACE.md * spaceScale),
      lg: Math.round(BASE_SPACE.lg * spaceScale),
    },
    controlMinHeight,
    listTitleNumberOfLines,
    metaNumberOfLines,
    statColumns,
    showSecondaryHelpers: true,
    stackTitleAndPrice: false,
    fullWidthPrimaryActions: false,
    ...layout,
  };
}

const DENSITIES: Record<DensityBand, UiDensity> = {
  compact: density('compact', 0.85, 40, [1, 1, 2]),
  regular: density('regular', 1, 44, [2, 1, 2]),
  roomy: density('roomy', 1.25, 48, [2, 2, 2]),
  spacious: density('spacious', 1.4, 52, [2, 2, 1], { stackTitleAndPrice: true }),
  max: density('max', 1.5, 56, [3, 2, 1], {
    showSecondaryHelpers: false,
    stackTitleAndPrice: true,
    fullWidthPrimaryActions: true,
  }),
};

/**
 * Each limit belongs to the band above it: a multiplier of exactly 1.25 is 'roomy', not 'regular'.
 * The tests must stay in rising order, as the first match decides. An unknown id counts as the
 * default preset.
 */
export function densityBandForPreset(id: string): DensityBand {
  const multiplier = getPresetMultiplier(isTextSizePresetId(id) ? id : DEFAULT_TEXT_SIZE_PRESET);
  if (multiplier < 1) return 'compact';
  if (multiplier < 1.25) return 'regular';
  if (multiplier < 1.5) return 'roomy';
  if (multiplier < 1.75) return 'spacious';
  return 'max';
}

export function resolveUiDensity(presetId: string): UiDensity {
  return DENSITIES[densityBandForPreset(presetId)];
}

/** The density of the stored text size, for code outside components. */
export function getUiDensity(): UiDensity {
  return resolveUiDensity(getTypeScaleState().preset);
}
