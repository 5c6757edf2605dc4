/*
 * Holds the display settings of this device in one store and writes them to storage after changes.
 * On start, persist reads the stored record, passes it through the migration if its version
 * differs, and merges it over the defaults. Setters replace single fields, and only the fields
 * picked by `partialize` reach storage. The type scale gets its preset and overrides through a
 * reader registered at the end, so it sees the store's current state.
 */
import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { isRecord } from '@/lib/values/guards';
import { followOtherTabs, storedPreferences } from '@/lib/values/stored-preferences';
import { DEFAULT_FONT_PRESET, isFontPresetId } from './font-presets';
import {
  DEFAULT_TEXT_SIZE_PRESET,
  isTextSizePresetId,
  normalizeOverrides,
  registerTypeScaleReader,
  type TextSizePresetId,
  type TypeOverrides,
  type TypeRole,
} from './type-scale';

/** How this device shows things. Kept on the device, never synced. */
interface StoredSettings {
  forceMobileMode: boolean;
  showNavSubtitles: boolean;
  /**
   * Any string fits here; `getFontPresetMeta` falls back to the first preset for an id it doesn't
   * know.
   */
  fontPreset: string;
  textSizePreset: TextSizePresetId;
  textSizeOverrides: TypeOverrides;
}

interface AppSettingsState extends StoredSettings {
  /** Lasts for the running application only. */
  sidebarCollapsed: boolean;
  setForceMobileMode(on: boolean): void;
  toggleForceMobileMode(): void;
  setShowNavSubtitles(on: boolean): void;
  toggleNavSubtitles(): void;
  setSidebarCollapsed(on: boolean): void;
  toggleSidebarCollapsed(): void;
  setFontPreset(id: string): void;
  setTextSizePreset(id: TextSizePresetId): void;
  setTextSizeOverride(role: TypeRole, steps: number): void;
  clearTextSizeOverrides(): void;
}

/**
 * Raise this whenever the stored form changes: persist calls the migration only for a record whose
 * version number differs.
 */
const SETTINGS_VERSION = 11;

const DEFAULTS: StoredSettings = {
  forceMobileMode: false,
  showNavSubtitles: false,
  fontPreset: DEFAULT_FONT_PRESET,
  textSizePreset: DEFAULT_TEXT_SIZE_PRESET,
  textSizeOverrides: {},
};

/** Brings a record that an older release stored to the current form. */
export function migrateAppSettings(stored: unknown, version: number): Record<string, unknown> {
  if (!isRecord(stored)) return { ...DEFAULTS };
  // If the old value stayed in the record, the merge would put it over the initial `true`.
  const { sidebarCollapsed: _lastsForOneRun, ...settings } = stored;
  if (version <= 10) delete settings.autoLogoutMinutes;
  if (version <= 9) delete settings.showStockloomPrototype;
  // Fills in a missing value but keeps a stored `true`.
  if (version <= 2) settings.showNavSubtitles ||= false;
  // Up to version 3 the font is reset even if its id is valid; later only an unknown id is
  // replaced. The next line does the same for the text size up to version 4.
  if (version <= 3 || !isFontPresetId(settings.fontPreset)) settings.fontPreset = DEFAULT_FONT_PRESET;
  if (version <= 4 || !isTextSizePresetId(settings.textSizePreset)) settings.textSizePreset = DEFAULT_TEXT_SIZE_PRESET;
  // Runs for every version: `{ md: 5 }` becomes `{ md: 2 }`, and a missing value becomes an empty
  // object.
  settings.textSizeOverrides = normalizeOverrides(settings.textSizeOverrides);
  return settings;
}

export const useAppSettingsStore = create<AppSettingsState>()(
  persist(
    (set, get) => ({
      ...DEFAULTS,
      sidebarCollapsed: true,
      setForceMobileMode: (forceMobileMode) => set({ forceMobileMode }),
      toggleForceMobileMode: () => set({ forceMobileMode: !get().forceMobileMode }),
      setShowNavSubtitles: (showNavSubtitles) => set({ showNavSubtitles }),
      toggleNavSubtitles: () => set({ showNavSubtitles: !get().showNavSubtitles }),
      setSidebarCollapsed: (sidebarCollapsed) => set({ sidebarCollapsed }),
      toggleSidebarCollapsed: () => set({ sidebarCollapsed: !get().sidebarCollapsed }),
      setFontPreset: (fontPreset) => set({ fontPreset }),
      // Overrides are steps relative to a preset, so both change in one `set` and no subscriber
      // sees the new size with the old tuning.
      setTextSizePreset: (textSizePreset) => set({ textSizePreset, textSizeOverrides: {} }),
      setTextSizeOverride: (role, steps) =>
        set({ textSizeOverrides: normalizeOverrides({ ...get().textSizeOverrides, [role]: steps }) }),
      clearTextSizeOverrides: () => set({ textSizeOverrides: {} }),
    }),
    {
      name: 'app-settings-storage',
      version: SETTINGS_VERSION,
      storage: storedPreferences(),
      migrate: migrateAppSettings,
      // A new stored setting must be added here too, or it is lost at the next start.
      partialize: (state): StoredSettings => ({
        forceMobileMode: state.forceMobileMode,
        showNavSubtitles: state.showNavSubtitles,
        fontPreset: state.fontPreset,
        textSizePreset: state.textSizePreset,
        textSizeOverrides: state.textSizeOverrides,
      }),
    },
  ),
);
followOtherTabs(useAppSettingsStore);

// This module imports the type scale, so handing over a function spares that module an import
// back. The state is read at each call, not once here.
registerTypeScaleReader(() => {
  const { textSizePreset, textSizeOverrides } = useAppSettingsStore.getState();
  return { preset: textSizePreset, overrides: textSizeOverrides };
});
