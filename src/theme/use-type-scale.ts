import { useAppSettingsStore } from './app-settings-store';
import { resolveUiDensity, type UiDensity } from './density';
import { resolveTypeScale, type TypeOverrides, type TypeScale } from './type-scale';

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

export function useUiDensity(previewPreset?: string): UiDensity {
  const storedPreset = useAppSettingsStore((state) => state.textSizePreset);
  return resolveUiDensity(previewPreset || storedPreset);
}
