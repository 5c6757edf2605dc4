import { use, useEffectEvent, useLayoutEffect } from 'react';
import { useIsInFront } from '@/components/data/in-front';
import { LayerContext } from '@/components/overlays/layer-context';
import { PAYMENT_DIGIT_ACTIONS, SHORTCUT_ACTION_BY_ID, type ShortcutActionId } from '@/lib/shortcuts/actions';
import { eventMatchesChord } from '@/lib/shortcuts/chords';
import { bindKey, bindScan } from '@/platform/screen/shortcut-keys';
import { chordOf, useKeyboardShortcutsStore } from '@/stores/keyboard-shortcuts-store';
import { useSessionLockStore } from '@/stores/session-lock-store';

export interface ShortcutHookOptions {
  enabled?: boolean;
  allowInEditable?: boolean;
  /** It also acts while a dialog stands over its screen. */
  overDialogs?: boolean;
}

const currentChord = (actionId: ShortcutActionId) => useKeyboardShortcutsStore.getState().getChord(actionId);

/** Only on the screen in front and never under the lock; inside an overlay, only while that is the topmost. */
export function useKeyBinding(
  matches: (event: KeyboardEvent) => boolean,
  handler: (event: KeyboardEvent) => void,
  { enabled = true, allowInEditable = false, overDialogs = false }: ShortcutHookOptions = {},
): void {
  const layer = use(LayerContext);
  const isInFront = useIsInFront();
  const isLocked = useSessionLockStore((state) => state.isLocked);
  const isMatch = useEffectEvent(matches);
  const run = useEffectEvent(handler);
  const listens = enabled && isInFront && !isLocked;
  // Before it is painted: a quick cashier presses the next key as soon as the screen shows.
  useLayoutEffect(() => {
    if (!listens) return;
    return bindKey({
      matches: (event) => isMatch(event),
      run: (event) => run(event),
      place: () => layer?.current,
      allowInEditable,
      overDialogs,
    });
  }, [listens, allowInEditable, overDialogs, layer]);
}

/** Binds an action, whatever key the person has given it. The key press does nothing else. */
export function useShortcut(
  actionId: ShortcutActionId,
  handler: (event: KeyboardEvent) => void,
  options?: ShortcutHookOptions,
): void {
  const { allowInEditable } = SHORTCUT_ACTION_BY_ID[actionId];
  useKeyBinding((event) => eventMatchesChord(event, currentChord(actionId)), handler, { allowInEditable, ...options });
}

interface ScanOptions {
  /** Whether it listens, asked at the scan. By default on the screen in front. */
  when?: () => boolean;
  /** It also takes a code while a dialog stands over the screen. */
  overDialogs?: boolean;
  /** It also takes a code out of an empty field for words, which keeps it otherwise. */
  fromEmptyFields?: boolean;
  /** Only where nobody else takes it. */
  isFallback?: boolean;
  /** For a screen that makes more of what is typed than the field shows: gives what puts it back. */
  begin?: () => () => void;
}

/**
 * What a counter's scanner types, as one event, wherever the focus is. It never presses a button. A search or another field
 * for words keeps its code, but not in a dialog over which somebody takes it.
 */
export function useScan(handler: (code: string) => void, options: ScanOptions = {}): void {
  const isInFront = useIsInFront();
  const isLocked = useSessionLockStore((state) => state.isLocked);
  const { when = () => isInFront, overDialogs = false, fromEmptyFields = false, isFallback = false } = options;
  const take = useEffectEvent(handler);
  const isListening = useEffectEvent(() => !isLocked && when());
  const begin = useEffectEvent(() => options.begin?.() ?? (() => {}));
  useLayoutEffect(
    () =>
      bindScan({
        take: (code) => take(code),
        isListening: () => isListening(),
        begin: () => begin(),
        overDialogs,
        fromEmptyFields,
        isFallback,
      }),
    [overDialogs, fromEmptyFields, isFallback],
  );
}

/** For a component that draws an overlay itself, and so doesn't stand inside it. */
export function Shortcut({ action, onPress }: { action: ShortcutActionId; onPress: () => void }): null {
  useShortcut(action, onPress);
  return null;
}

const paymentPlaceOf = (event: KeyboardEvent) =>
  PAYMENT_DIGIT_ACTIONS.findIndex((actionId) => eventMatchesChord(event, currentChord(actionId)));

/** The handler gets the chosen method's place in the list, counted from 0. */
export function usePaymentDigitShortcuts(handler: (place: number) => void, options?: { enabled?: boolean }): void {
  useKeyBinding(
    (event) => paymentPlaceOf(event) >= 0,
    (event) => handler(paymentPlaceOf(event)),
    options,
  );
}

/** Tells each action's chord, and draws its screen anew when one changes. */
export function useShortcutBindings(): (actionId: ShortcutActionId) => string {
  const bindings = useKeyboardShortcutsStore((state) => state.bindings);
  return (actionId) => chordOf(bindings, actionId);
}
