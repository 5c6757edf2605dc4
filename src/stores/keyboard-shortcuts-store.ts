/*
 * Holds the chord of each shortcut action as overrides laid over the defaults, and persists only
 * those overrides. Reads go through chordOf, which falls back to the default. New bindings and
 * stored data both pass through overridesOf, so the same checks hold for what a person sets and
 * for what comes back from storage.
 */
import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import {
  isShortcutActionId,
  SHORTCUT_ACTION_BY_ID,
  SHORTCUT_ACTIONS,
  type ShortcutActionId,
} from '@/lib/shortcuts/actions';
import { chordsMatch, isBindableChord, normalizeChord } from '@/lib/shortcuts/chords';
import { isRecord } from '@/lib/values/guards';
import { followOtherTabs, storedPreferences } from '@/lib/values/stored-preferences';

/** Only what differs from the defaults. */
export type Bindings = Partial<Record<ShortcutActionId, string>>;

export type SetBindingResult =
  { ok: true } | { ok: false; reason: 'invalid' } | { ok: false; reason: 'conflict'; conflictWith: ShortcutActionId };

interface KeyboardShortcutsState {
  bindings: Bindings;
  getChord(actionId: ShortcutActionId): string;
  findConflict(chord: string, skippedActionId?: ShortcutActionId): ShortcutActionId | null;
  /** With `swap`, an action that has the chord already gets this one's. */
  setBinding(actionId: ShortcutActionId, chord: string, options?: { swap?: boolean }): SetBindingResult;
  resetBinding(actionId: ShortcutActionId): void;
  resetAll(): void;
}

export const chordOf = (bindings: Bindings, actionId: ShortcutActionId): string =>
  bindings[actionId] ?? SHORTCUT_ACTION_BY_ID[actionId].defaultChord;

/**
 * Accepts unknown input because stored data comes through here too; anything but a record gives no
 * overrides.
 */
function overridesOf(chords: unknown): Bindings {
  const overrides: Bindings = {};
  for (const [id, text] of Object.entries(isRecord(chords) ? chords : {})) {
    const chord = normalizeChord(text);
    // chordOf with empty bindings yields the default, so a chord equal to it is dropped and the
    // action follows the default again.
    if (isShortcutActionId(id) && isBindableChord(chord) && chord !== chordOf({}, id)) overrides[id] = chord;
  }
  return overrides;
}

/** Which keys do what on this device, whoever is signed in. */
export const useKeyboardShortcutsStore = create<KeyboardShortcutsState>()(
  persist(
    (set, get) => ({
      bindings: {},
      getChord: (actionId) => chordOf(get().bindings, actionId),
      // Compares with the chords in effect, so an untouched default conflicts as well. The skipped
      // action may be given the chord it already has.
      findConflict: (chord, skippedActionId) =>
        SHORTCUT_ACTIONS.find(({ id }) => id !== skippedActionId && chordsMatch(get().getChord(id), chord))?.id ?? null,
      setBinding(actionId, chord, { swap = false } = {}) {
        if (!isBindableChord(chord)) return { ok: false, reason: 'invalid' };
        const { bindings, findConflict, getChord } = get();
        const conflictWith = findConflict(chord, actionId);
        if (conflictWith && !swap) return { ok: false, reason: 'conflict', conflictWith };
        // The other action gets the chord that this one has before the change. With openCart on
        // KeyC and primaryContinue on Enter, binding openCart to Enter moves primaryContinue to
        // KeyC. Without a conflict this is null, which spreads to nothing.
        const swapped = conflictWith && { [conflictWith]: getChord(actionId) };
        set({ bindings: overridesOf({ ...bindings, ...swapped, [actionId]: chord }) });
        return { ok: true };
      },
      resetBinding(actionId) {
        const { [actionId]: dropped, ...bindings } = get().bindings;
        // An action without an override is on its default already, so nothing is set or written.
        if (dropped) set({ bindings });
      },
      resetAll: () => set({ bindings: {} }),
    }),
    {
      name: 'keyboard-shortcuts-storage',
      version: 1,
      storage: storedPreferences(),
      partialize: ({ bindings }) => ({ bindings }),
      // Persist discards state of another version unless there is a migrate function; merge then
      // sorts out what is usable.
      migrate: (stored) => stored,
      // Stored bindings replace the current ones instead of being added to them, so an override
      // missing from storage goes away here too.
      merge: (stored, current) => ({ ...current, bindings: overridesOf(isRecord(stored) && stored.bindings) }),
    },
  ),
);
followOtherTabs(useKeyboardShortcutsStore);
