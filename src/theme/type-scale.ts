/*
 * Turns a preset and small steps per role into the font sizes of four text roles. Each size is the
 * base times the preset's multiplier plus the steps, rounded to one decimal. resolveTypeScale
 * cleans the steps first, whereas resolveTypeSize trusts its caller to have done so. Code that
 * cannot use hooks gets the current scale through a registered reader, and the defaults until
 * there is one.
 */
import { isRecord } from '@/lib/values/guards';

export const TYPE_ROLES = ['sm', 'md', 'lg', 'xl'] as const;
export type TypeRole = (typeof TYPE_ROLES)[number];
export type TypeScale = Readonly<Record<TypeRole, number>>;
export type TypeOverrides = Partial<Record<TypeRole, number>>;

/** Labels, body, titles, prices. */
export const FONT_SIZE: TypeScale = { sm: 14, md: 16, lg: 20, xl: 28 };

export const TEXT_SIZE_PRESETS = [
  { id: 'compact', label: 'Compact', shortLabel: 'Compact', hint: 'Fit more on the screen', multiplier: 0.9 },
  { id: 'comfortable', label: 'Comfortable', shortLabel: 'Comfortable', hint: 'Standard size', multiplier: 1 },
  { id: 'large', label: 'Large', shortLabel: 'Large', hint: 'Easier to read', multiplier: 1.25 },
  { id: 'extraLarge', label: 'Extra Large', shortLabel: 'Extra Large', hint: 'Big text', multiplier: 1.5 },
  { id: 'huge', label: 'Huge', shortLabel: 'Huge', hint: 'Biggest text', multiplier: 1.75 },
] as const;
export type TextSizePreset = (typeof TEXT_SIZE_PRESETS)[number];
export type TextSizePresetId = TextSizePreset['id'];

export const DEFAULT_TEXT_SIZE_PRESET: TextSizePresetId = 'comfortable';
export const TEXT_SIZE_OVERRIDE_MIN = -2;
export const TEXT_SIZE_OVERRIDE_MAX = 2;
export const TEXT_SIZE_STEP = 1;

/**
 * The preset is a plain string because an unknown id is tolerated: it resolves to the comfortable
 * one.
 */
export interface TypeScaleState {
  preset: string;
  overrides: TypeOverrides;
}

/** Math.round rounds halves upward, for negative numbers too, which is what every size here wants. */
const toOneDecimal = (size: number) => Math.round(size * 10) / 10;

export function nearestTypeRole(size: number): TypeRole {
  if (size <= 13) return 'sm';
  if (size <= 17) return 'md';
  if (size <= 22) return 'lg';
  return 'xl';
}

export function nearestFontSize(size: number): number {
  return FONT_SIZE[nearestTypeRole(size)];
}

export function isTextSizePresetId(value: unknown): value is TextSizePresetId {
  return TEXT_SIZE_PRESETS.some((preset) => preset.id === value);
}

export function getTextSizePresetMeta(id: string): TextSizePreset {
  // The fallback goes by position, so reordering the presets would change what unknown ids resolve
  // to.
  return TEXT_SIZE_PRESETS.find((preset) => preset.id === id) ?? TEXT_SIZE_PRESETS[1];
}

export function getPresetMultiplier(id: string): number {
  return getTextSizePresetMeta(id).multiplier;
}

export function normalizeOverrides(value: unknown): TypeOverrides {
  const clean: TypeOverrides = {};
  if (!isRecord(value)) return clean;
  for (const role of TYPE_ROLES) {
    const steps = value[role];
    // NaN is a number too and would pass through the clamp below, so only finite values go on.
    if (typeof steps !== 'number' || !Number.isFinite(steps) || steps === 0) continue;
    const clamped = Math.min(TEXT_SIZE_OVERRIDE_MAX, Math.max(TEXT_SIZE_OVERRIDE_MIN, Math.round(steps)));
    // A fraction such as 0.4 rounds to 0 and is dropped like a plain zero, so a kept role always
    // has a real step.
    if (clamped !== 0) clean[role] = clamped;
  }
  return clean;
}

/**
 * Steps are added after the multiplier and so weigh the same at every preset: md at large with one
 * step is 16 × 1.25 + 1 = 21.
 */
export function resolveTypeSize(role: TypeRole, presetId: string, overrides?: TypeOverrides): number {
  return toOneDecimal(FONT_SIZE[role] * getPresetMultiplier(presetId) + (overrides?.[role] ?? 0) * TEXT_SIZE_STEP);
}

export function resolveTypeScale(presetId: string, overrides?: unknown): TypeScale {
  const clean = normalizeOverrides(overrides);
  const size = (role: TypeRole) => resolveTypeSize(role, presetId, clean);
  return { sm: size('sm'), md: size('md'), lg: size('lg'), xl: size('xl') };
}

/** What a size written by a screen becomes: base sizes take their role's size, others keep their ratio to it. */
export function scaleAuthoredFontSize(size: number, scale: TypeScale): number {
  // Base sizes have to be matched before the ranges are asked, since nearestTypeRole puts 14 under
  // md. With md two steps up, a text of 14 would otherwise become 18 × 14 / 16, or 15.8, instead
  // of following sm.
  const exact = TYPE_ROLES.find((role) => FONT_SIZE[role] === size);
  if (exact) return scale[exact];
  const role = nearestTypeRole(size);
  // At large, 18 falls under lg, which is 25 there: 25 × 18 / 20 = 22.5.
  return toOneDecimal(scale[role] * (size / FONT_SIZE[role]));
}

/**
 * One reader for the whole module; a later registration replaces the earlier one.
 */
let reader: (() => TypeScaleState) | null = null;

/** The settings store hands its reader in when it is created; code outside components asks through it. */
export function registerTypeScaleReader(read: () => TypeScaleState): void {
  reader = read;
}

export function getTypeScaleState(): TypeScaleState {
  return reader?.() ?? { preset: DEFAULT_TEXT_SIZE_PRESET, overrides: {} };
}

export function getTypeScale(): TypeScale {
  const { preset, overrides } = getTypeScaleState();
  return resolveTypeScale(preset, overrides);
}
