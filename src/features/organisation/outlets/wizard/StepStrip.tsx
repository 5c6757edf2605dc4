/*
 * Draws the wizard's steps as a row of pills that scrolls sideways and brings the current one into
 * view. Which pills can be pressed is worked out anew from the current step and the selection, so
 * undoing a choice can lock a later step again. Nothing is stored here: a press only reports the
 * step to the parent.
 */
import { useRef } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { demoHub } from '@/components/organisation/form';
import {
  canOpenWizardStep,
  OUTLET_WIZARD_STEPS,
  outletWizardStepIndex,
  type WizardSelection,
  type WizardStep,
} from '@/lib/organisation/outlet-wizard';
import { FOCUS_ROOM, OPACITY, TOUCH_TARGET } from '@/theme/interaction';

/**
 * Room kept to the left of the current pill: one laid out at 240 scrolls the strip to 224, one at
 * 8 to 0, as the offset is never negative.
 */
const INSET = 16;

interface StepStripProps {
  current: WizardStep;
  /** The furthest step that was reached. */
  reached: number;
  selection: WizardSelection;
  onStepChange: (step: WizardStep) => void;
}

export function StepStrip({ current, reached, selection, onStepChange }: StepStripProps) {
  const strip = useRef<ScrollView>(null);
  return (
    <ScrollView
      ref={strip}
      keyboardShouldPersistTaps="handled"
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
      contentContainerStyle={styles.pills}
    >
      {OUTLET_WIZARD_STEPS.map(({ key, label, required }, index) => {
        const isCurrent = key === current;
        // Asked from the current step, so the answer can differ for the same selection as the user
        // moves on.
        const isOpen = canOpenWizardStep(current, key, selection);
        // With 3 as the furthest and step 1 current, the open ones among 0 and 2 count as done; 3
        // was reached but not passed. A step that got locked again loses its check mark.
        const isDone = isOpen && !isCurrent && index < reached;
        const ink = isCurrent ? demoHub.white : isOpen ? demoHub.slate700 : demoHub.slate500;
        // Parts that don't apply are `false` and are filtered out before joining, which gives for
        // instance "Catalog, required, current".
        const spoken = [label, required ? 'required' : 'optional', isDone && 'completed', isCurrent && 'current'];
        return (
          <Pressable
            // Another key brings a new layout, by which the strip finds the pill.
            key={`${key}:${isCurrent}`}
            role="button"
            accessibilityLabel={spoken.filter(Boolean).join(', ')}
            accessibilityState={{ disabled: !isOpen }}
            disabled={!isOpen}
            onPress={() => onStepChange(key)}
            onLayout={({ nativeEvent }) => {
              // Only the current pill scrolls the strip. Its key changes when it becomes current,
              // so it is mounted again and this runs without an effect.
              if (isCurrent) strip.current?.scrollTo({ x: Math.max(0, nativeEvent.layout.x - INSET), animated: false });
            }}
            style={({ pressed }) => [styles.pill, isCurrent && styles.current, pressed && styles.pressed]}
          >
            {isDone || !isOpen ? (
              <Icon name={isDone ? 'checkmark' : 'lock-closed-outline'} size={14} color={ink} />
            ) : (
              <Text style={[styles.label, { color: ink }]}>{outletWizardStepIndex(key) + 1}</Text>
            )}
            <Text style={[styles.label, { color: ink }]}>{label}</Text>
          </Pressable>
        );
      })}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0, margin: -FOCUS_ROOM },
  pills: { gap: 8, padding: FOCUS_ROOM },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: demoHub.slate200,
    borderRadius: 999,
    backgroundColor: demoHub.white,
  },
  current: { borderColor: demoHub.brand600, backgroundColor: demoHub.brand600 },
  label: { fontSize: 13, fontWeight: '600' },
  pressed: { opacity: OPACITY.pressed },
});
