import { useWindowDimensions } from 'react-native';
import { useAppSettingsStore } from './app-settings-store';
import { resolveUiDensity, type UiDensity } from './density';
import { FONT_SIZE, resolveTypeScale, type TypeOverrides, type TypeRole, type TypeScale } from './type-scale';

/** The operating system's own enlargement stays in force, up to this factor, on top of the application's text size. */
export const MAX_FONT_SIZE_MULTIPLIER = 1.35;

export interface TypeScalePreview {
  previewPreset?: string;
  previewOverrides?: TypeOverrides;
}

/** The sizes in force. A settings preview passes a candidate; everything else follows what is stored. */
export function useTypeScale({ previewPreset, previewOverrides }: TypeScalePreview = {}): TypeScale {
  const storedPreset = useAppSettingsStore((state) => state.textSizePreset);
  const storedOverrides = useAppSettingsStore((state) => state.textSizeOverrides);
  return resolveTypeScale(previewPreset || storedPreset, previewOverrides ?? storedOverrides);
}

/** How many times larger than written the text is drawn: for a measure that has to hold a text. */
export function useTextEnlargement(role: TypeRole = 'md'): number {
  // The system's part of it, which is 1 in browsers.
  const { fontScale } = useWindowDimensions();
  return (useTypeScale()[role] / FONT_SIZE[role]) * Math.min(fontScale, MAX_FONT_SIZE_MULTIPLIER);
}

export function useUiDensity(previewPreset?: string): UiDensity {
  const storedPreset = useAppSettingsStore((state) => state.textSizePreset);
  return resolveUiDensity(previewPreset || storedPreset);
}

const LARGE_LETTERS = 1.25;

/** Whether names and totals need the line to themselves: for these the phone's own letters count too. */
export function useHasLargeLetters(): boolean {
  const { fontScale } = useWindowDimensions();
  return useUiDensity().stackTitleAndPrice || fontScale >= LARGE_LETTERS;
}

/** Large text counts for what is typed too, as far as a phone number still fits beside its dial code. */
export const useFieldFontSize = (): number => Math.min(Math.max(useTypeScale().md, FONT_SIZE.md), FONT_SIZE.lg);
