import type { PersistStorage } from 'zustand/middleware';
import { keyValueStore } from '@/platform/storage/key-value';
import { onKeysChangedElsewhere } from '@/platform/storage/shared-keys';
import { isRecord } from './guards';

/**
 * Where persisted stores keep preferences. An entry that can't be read counts as none: whoever waits for the store to
 * be read back would otherwise wait for ever. One that can't be written costs the preference, not the running screen.
 */
export function storedPreferences(): PersistStorage<unknown> {
  return {
    async getItem(name) {
      try {
        const stored: unknown = JSON.parse((await keyValueStore.getItem(name)) ?? 'null');
        if (!isRecord(stored)) return null;
        return { state: stored.state, ...(typeof stored.version === 'number' && { version: stored.version }) };
      } catch (error) {
        console.warn(`[preferences] "${name}" could not be read`, error);
        return null;
      }
    },
    async setItem(name, value) {
      try {
        await keyValueStore.setItem(name, JSON.stringify(value));
      } catch (error) {
        console.warn(`[preferences] "${name}" could not be kept`, error);
      }
    },
    removeItem: (name) => keyValueStore.removeItem(name),
  };
}

interface PreferenceStore {
  persist: { getOptions(): { name?: string; version?: number }; rehydrate(): Promise<void> | void };
}

/** Each tab has the entry in memory, and would undo with its next choice what was chosen in another one since. */
export function followOtherTabs({ persist }: PreferenceStore): void {
  const { name = '', version } = persist.getOptions();
  onKeysChangedElsewhere([name], async () => {
    const stored = await storedPreferences().getItem(name);
    // Two releases would go on bringing it each to its own form.
    if (stored?.version === version) await persist.rehydrate();
  });
}
