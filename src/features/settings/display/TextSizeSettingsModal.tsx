/*
 * Lets the user try text sizes on a draft and stores them only on Apply. Opening the sheet copies
 * the stored preset and overrides into the draft; the chips and steppers change that copy, and
 * `TextSizePreview` draws it. Apply writes the preset, then one override for each role, and
 * closes. Cancel just closes, which drops the draft.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, FilterChip, Sheet } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint, Label } from '@/components/kit/Words';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { useThemeColor } from '@/theme/theme-store';
import {
  getTextSizePresetMeta,
  TEXT_SIZE_OVERRIDE_MAX,
  TEXT_SIZE_OVERRIDE_MIN,
  TEXT_SIZE_PRESETS,
  TYPE_ROLES,
  type TypeRole,
} from '@/theme/type-scale';
import { TextSizePreview } from './TextSizePreview';

/**
 * Typed by `TypeRole`, so a role added to the scale does not compile until it has a label here.
 */
const ROLE_LABELS: Record<TypeRole, string> = {
  sm: 'Small (labels)',
  md: 'Medium (body)',
  lg: 'Large (titles)',
  xl: 'Extra (prices)',
};

export function TextSizeSettingsModal({ visible, onClose }: { visible: boolean; onClose(): void }) {
  // Mounting the draft only while visible makes each opening start from the stored values, not
  // from an abandoned draft.
  return visible ? <TextSizeDraft onClose={onClose} /> : null;
}

/** Only the preview follows the choice: the sheet itself would move under the finger. */
function TextSizeDraft({ onClose }: { onClose(): void }) {
  const colors = useThemeColor();
  const stored = useAppSettingsStore();
  // `useState` takes its argument on the first render only, so a later change in the store does
  // not overwrite the draft.
  const [{ preset, overrides }, setDraft] = useState({
    preset: stored.textSizePreset,
    overrides: stored.textSizeOverrides,
  });
  const apply = () => {
    stored.setTextSizePreset(preset);
    // Roles missing from the draft are written as 0, which clears what was stored before: with a
    // stored `lg` of 2 and an empty draft, `lg` becomes 0.
    for (const role of TYPE_ROLES) stored.setTextSizeOverride(role, overrides[role] ?? 0);
    onClose();
  };
  const footer = <SheetActions title="Apply" onPress={apply} onCancel={onClose} />;
  // Choosing a preset drops the overrides, even when its chip is already selected: `{ lg: 2 }`
  // becomes `{}`. The reset button does the same but keeps the preset. It is disabled when there
  // is nothing to undo, and a step of 0 counts as nothing because it is falsy.
  return (
    <Sheet visible scroll title="Text Size" onClose={onClose} footer={footer}>
      <View style={styles.body}>
        <View style={styles.presets}>
          {TEXT_SIZE_PRESETS.map(({ id, label }) => (
            <FilterChip
              key={id}
              label={label}
              selected={id === preset}
              onPress={() => setDraft({ preset: id, overrides: {} })}
            />
          ))}
        </View>
        <Hint>{getTextSizePresetMeta(preset).hint}</Hint>
        <TextSizePreview preset={preset} overrides={overrides} colors={colors} />
        {TYPE_ROLES.map((role) => (
          <Steps
            key={role}
            label={ROLE_LABELS[role]}
            steps={overrides[role] ?? 0}
            onChange={(steps) => setDraft({ preset, overrides: { ...overrides, [role]: steps } })}
          />
        ))}
        <Button
          title="Reset adjustments"
          variant="ghost"
          disabled={!Object.values(overrides).some(Boolean)}
          onPress={() => setDraft({ preset, overrides: {} })}
        />
      </View>
    </Sheet>
  );
}

/**
 * Keeps no state: it reports the next value, and the parent's draft comes back as `steps`.
 * Disabling the buttons at the two limits is what holds the steps in range, as neither the draft
 * nor `apply` clamps them.
 */
function Steps({ label, steps, onChange }: { label: string; steps: number; onChange(steps: number): void }) {
  return (
    <View style={styles.steps}>
      <Label weight="medium" style={styles.role}>
        {label}
      </Label>
      <Button
        title="−"
        variant="outline"
        accessibilityLabel={`${label} smaller`}
        disabled={steps <= TEXT_SIZE_OVERRIDE_MIN}
        onPress={() => onChange(steps - 1)}
      />
      <Label style={styles.figure}>{steps > 0 ? `+${steps}` : steps}</Label>
      <Button
        title="+"
        variant="outline"
        accessibilityLabel={`${label} larger`}
        disabled={steps >= TEXT_SIZE_OVERRIDE_MAX}
        onPress={() => onChange(steps + 1)}
      />
    </View>
  );
}

/**
 * The minimum width and equal-width digits keep the buttons still while the number changes, as
 * from 0 to +1.
 */
const styles = StyleSheet.create({
  body: { gap: 8 },
  presets: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  steps: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  role: { flex: 1 },
  figure: { minWidth: 28, textAlign: 'center', fontVariant: ['tabular-nums'] },
});
