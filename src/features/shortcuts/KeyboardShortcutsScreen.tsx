/*
 * Lists the shortcut actions by category and lets the person give each a new key. Pressing a row
 * puts that one action into waiting; the next usable key press ends the waiting and goes to
 * assign, which asks before it takes a key from another action. The bindings live in the shared
 * store, and the rows read them from there, so a change shows without being handed back. Fixed
 * shortcuts use the same row without a press handler.
 */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Button, Card, FORM_SCREEN_DEFAULT_MAX_WIDTH, KIT_RADIUS } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { safeGoBack } from '@/components/navigation/safe-back';
import { confirm } from '@/components/overlays/alerts';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { KeyCap, useShortcutBindings } from '@/components/shortcuts';
import { REGISTER_HREF } from '@/lib/landing/routes';
import {
  FIXED_SHORTCUT_INFO,
  SHORTCUT_ACTION_BY_ID,
  SHORTCUT_ACTIONS,
  SHORTCUT_CATEGORY_LABELS,
  type ShortcutActionId,
} from '@/lib/shortcuts/actions';
import { chordFromKeyboardEvent, formatChordLabel, isBindableChord } from '@/lib/shortcuts/chords';
import { recordKeys } from '@/platform/screen/shortcut-keys';
import { useKeyboardShortcutsStore } from '@/stores/keyboard-shortcuts-store';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

/** Also a reset goes this way: the default key may belong to another action by now. */
async function assign(actionId: ShortcutActionId, chord: string): Promise<void> {
  // Read at the time of the call, because this runs from events and not during a render.
  const { setBinding, getChord } = useKeyboardShortcutsStore.getState();
  // The first try asks for no swap, so the store can report a conflict instead of moving another
  // action's key unasked.
  const result = setBinding(actionId, chord);
  // A refusal for another reason than a conflict ends here without a message.
  if (result.ok || result.reason !== 'conflict') return;
  // Say the action has F2 and F4 is wanted, which belongs to another: the question names that
  // other action and says it would get F2. Declining leaves both as they were.
  const other = SHORTCUT_ACTION_BY_ID[result.conflictWith].label;
  const text = `It is the key of “${other}”. Swap, and that action gets ${formatChordLabel(getChord(actionId))} instead.`;
  if (await confirm(`${formatChordLabel(chord)} is in use`, text, { confirmText: 'Swap' })) {
    setBinding(actionId, chord, { swap: true });
  }
}

export function KeyboardShortcutsScreen() {
  const chordOf = useShortcutBindings();
  // The store holds the changed keys, so one entry is enough to enable 'Reset all'.
  const hasChanges = useKeyboardShortcutsStore((state) => Object.keys(state.bindings).length > 0);
  const isLocked = useSessionLockStore((state) => state.isLocked);
  // The action that waits for its key, or null. There is one value for the whole screen, so
  // choosing a second row releases the first.
  const [changing, setChanging] = useState<ShortcutActionId | null>(null);

  // An effect event sees the latest `changing` at each key press, without being a dependency of
  // the effect that listens.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const chord = chordFromKeyboardEvent(event);
    // A modifier alone: the key itself is still to come.
    if (!changing || !isBindableChord(chord)) return;
    // Waiting ends before the key is assigned, so keys pressed in the swap question aren't taken
    // for a new shortcut.
    setChanging(null);
    // Tab is how a keyboard gets on, and out of here.
    if (event.key !== 'Tab') void assign(changing, chord);
  });
  // Keys are recorded only while an action waits and the session isn't locked; otherwise typing at
  // the lock could become a shortcut. What recordKeys returns is the effect's cleanup and must
  // stop the recording. Locking keeps `changing`, so the waiting goes on after the unlock.
  useEffect(() => (changing && !isLocked ? recordKeys((event) => onKey(event)) : undefined), [changing, isLocked]);

  return (
    <ReportScreenLayout
      title="Keyboard Shortcuts"
      subtitle="Choose an action, then press its new key."
      onBack={() => safeGoBack({ fallback: REGISTER_HREF })}
      columnWidth={FORM_SCREEN_DEFAULT_MAX_WIDTH}
      bodyStyle={styles.groups}
    >
      {Object.entries(SHORTCUT_CATEGORY_LABELS).map(([category, title]) => (
        <Group key={category} title={title}>
          {SHORTCUT_ACTIONS.filter((action) => action.category === category).map(({ id, defaultChord, ...texts }) => (
            <View key={id} style={styles.line}>
              <Row
                {...texts}
                chord={changing === id ? 'Press a key…' : formatChordLabel(chordOf(id))}
                isChanging={changing === id}
                onPress={() => setChanging(changing === id ? null : id)}
              />
              {chordOf(id) === defaultChord ? null : (
                <Button
                  variant="ghost"
                  size="sm"
                  title="Reset"
                  accessibilityLabel={`Reset ${texts.label}`}
                  onPress={() => void assign(id, defaultChord)}
                />
              )}
            </View>
          ))}
        </Group>
      ))}
      <Group title="Always the same">
        {FIXED_SHORTCUT_INFO.map((fixed) => (
          <Row key={fixed.label} {...fixed} />
        ))}
      </Group>
      <Button
        variant="outline"
        title="Reset all"
        disabled={!hasChanges}
        onPress={useKeyboardShortcutsStore.getState().resetAll}
      />
    </ReportScreenLayout>
  );
}

function Group({ title, children }: { title: string; children: ReactNode }) {
  const colors = useThemeColor();
  return (
    <Card>
      <AppText role="heading" aria-level={2} weight="bold" style={[styles.title, { color: colors.neutralStrong }]}>
        {title}
      </AppText>
      {children}
    </Card>
  );
}

interface RowProps {
  label: string;
  description: string;
  /**
   * Text that is ready to show, not a raw chord: while the action waits, 'Press a key…' arrives
   * here.
   */
  chord: string;
  isChanging?: boolean;
  /**
   * Left out for fixed shortcuts, and the row is then no button.
   */
  onPress?: () => void;
}

/**
 * Both forms share the same content. The pressable one adds the flexible width of `texts`, so that
 * it fills the line and leaves the Reset button its place beside it. Its spoken label includes the
 * key, so the waiting state is part of it too.
 */
function Row({ label, description, chord, isChanging, onPress }: RowProps) {
  const colors = useThemeColor();
  const content = (
    <>
      <View style={styles.texts}>
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          {label}
        </AppText>
        <Hint>{description}</Hint>
      </View>
      <KeyCap
        label={chord}
        style={[styles.cap, isChanging && { color: colors.primary, borderColor: colors.primary }]}
      />
    </>
  );
  if (!onPress) return <View style={styles.row}>{content}</View>;
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${label}: ${chord}`}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.row,
        styles.texts,
        (pressed || hovered || isChanging) && rowHighlight(colors),
      ]}
    >
      {content}
    </Pressable>
  );
}

/**
 * The cap's maximum width keeps a long key name or the waiting text from pushing the description
 * off the row.
 */
const styles = StyleSheet.create({
  groups: { gap: 12 },
  title: { paddingHorizontal: 8, paddingBottom: 4 },
  line: { flexDirection: 'row', alignItems: 'center' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET,
    padding: 8,
    borderRadius: KIT_RADIUS.control,
  },
  texts: { flex: 1 },
  cap: { maxWidth: '45%' },
});
