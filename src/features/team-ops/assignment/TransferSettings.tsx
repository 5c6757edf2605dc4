/*
 * Asks how the picked customers are to change hands, and then starts the move. The choices are
 * read from and written to the shared assignment, with no state of their own here, so this page
 * can close and open again without losing them. The questions scroll, while the bar with the
 * summary, the progress and the buttons stays at the foot. The bar waits for the run to finish and
 * calls onDone only if it succeeded.
 */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Banner, Button, FilterChip } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { TeamOpsSection } from '@/components/team-ops';
import {
  ASSIGNMENT_DURATION_KEYS,
  ASSIGNMENT_REASONS,
  assignmentReasonChipLabel,
  durationOptionLabel,
  durationShortLabel,
  executeButtonLabel,
} from '@/lib/rep-books/assignment';
import { useThemeColor } from '@/theme/theme-store';
import { DestinationPicker } from './pickers';
import { ASSIGNMENT_MODE_CHIPS, ASSIGNMENT_SETTINGS_TITLE } from './texts';
import type { Assignment } from './use-assignment';

/** Between whom, how long and why; and at the foot the move itself. */
export function TransferSettings({ assignment, onDone }: { assignment: Assignment; onDone(): void }) {
  // A change of mode reaches further than the chips: it shows or hides the duration, and
  // DestinationPicker builds its options from the same value.
  const { mode, setMode, durationKey, setDurationKey, reason, setReason } = assignment;
  return (
    <View style={styles.fill}>
      <ScrollView style={styles.fill} contentContainerStyle={styles.page} keyboardShouldPersistTaps="handled">
        <TeamOpsSection title={ASSIGNMENT_SETTINGS_TITLE}>
          <Question label="Transfer Type" hint={ASSIGNMENT_MODE_CHIPS.find(({ key }) => key === mode)?.desc}>
            {ASSIGNMENT_MODE_CHIPS.map(({ key, label }) => (
              <FilterChip key={key} label={label} selected={key === mode} onPress={() => setMode(key)} />
            ))}
          </Question>
          <View style={styles.question}>
            <Label>Give To</Label>
            <DestinationPicker assignment={assignment} />
          </View>
          {mode === 'temp' ? (
            <Question label="Duration" hint={`${durationOptionLabel(durationKey)}. The cover ends when you end it.`}>
              {ASSIGNMENT_DURATION_KEYS.map((key) => (
                <FilterChip
                  key={key}
                  label={durationShortLabel(key)}
                  selected={key === durationKey}
                  onPress={() => setDurationKey(key)}
                />
              ))}
            </Question>
          ) : null}
          <Question label="Reason">
            {ASSIGNMENT_REASONS.map((text) => (
              <FilterChip
                key={text}
                label={assignmentReasonChipLabel(text)}
                selected={text === reason}
                onPress={() => setReason(text)}
              />
            ))}
          </Question>
        </TeamOpsSection>
      </ScrollView>
      <ExecuteBar assignment={assignment} onDone={onDone} />
    </View>
  );
}

/** Hundreds of customers take a while: it says how far it is, and can be stopped. */
function ExecuteBar({ assignment, onDone }: { assignment: Assignment; onDone(): void }) {
  const colors = useThemeColor();
  // A null progress means that nothing is running. Any other value swaps the summary for the
  // count, brings up the track and the Stop button, and puts the main button in its loading state.
  const { mode, selection, summary, routesLeft, progress, execute, stop } = assignment;
  // If execute resolves to false the settings stay open, so the user can press again from the same
  // place. A true result goes on to onDone, which the workstation uses to return to the list.
  const run = async () => {
    if (await execute()) onDone();
  };
  // With 30 of 120 done, the text reads '30 of 120 done' and the filled part is 100 * 30 / 120 =
  // 25% wide. The track is hidden from screen readers because the live text already announces the
  // same count.
  return (
    <View style={[styles.bar, { borderTopColor: colors.surfaceBorder }]}>
      <Hint numberOfLines={2} aria-live="polite">
        {progress ? `${progress.done} of ${progress.total} done` : summary}
      </Hint>
      {routesLeft ? <Banner tone="warning">{routesLeft}</Banner> : null}
      {progress ? (
        <View aria-hidden style={[styles.track, { backgroundColor: colors.surfaceBorder }]}>
          <View
            style={[
              styles.filled,
              { backgroundColor: colors.primary, width: `${(100 * progress.done) / progress.total}%` },
            ]}
          />
        </View>
      ) : null}
      <View style={styles.buttons}>
        <Button
          size="lg"
          title={executeButtonLabel(mode, selection.length)}
          disabled={selection.length === 0}
          loading={progress !== null}
          onPress={run}
          style={styles.fill}
        />
        {progress ? <Button size="lg" variant="outline" title="Stop" onPress={stop} /> : null}
      </View>
    </View>
  );
}

/**
 * The theme hook may be called inside the style, since it runs on every render without a
 * condition.
 */
const Label = ({ children }: { children: string }) => (
  <AppText variant="sm" weight="semiBold" style={{ color: useThemeColor().neutralStrong }}>
    {children}
  </AppText>
);

/**
 * The group carries the label as its name, so a screen reader can tell which question a chip
 * belongs to. An undefined hint, as when no mode chip matches, takes up no line.
 */
function Question({ label, hint, children }: { label: string; hint?: string; children: ReactNode }) {
  return (
    <View role="group" aria-label={label} style={styles.question}>
      <Label>{label}</Label>
      <View style={styles.chips}>{children}</View>
      {hint ? <Hint>{hint}</Hint> : null}
    </View>
  );
}

/**
 * 'fill' serves the column, the scroll area and the main button; in the row of buttons it gives
 * the main one the width that Stop leaves. The track's hidden overflow cuts the square ends of the
 * filled part to the rounded shape.
 */
const styles = StyleSheet.create({
  fill: { flex: 1, minWidth: 0 },
  page: { paddingBottom: 12 },
  question: { gap: 8, paddingVertical: 4 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  bar: { gap: 8, paddingVertical: 12, borderTopWidth: 1 },
  buttons: { flexDirection: 'row', gap: 8 },
  track: { height: 6, borderRadius: 3, overflow: 'hidden' },
  filled: { height: 6 },
});
