/*
 * Draws the top of the create wizard: a way out to the catalog, the title of the current step and
 * a row of stage chips. The wizard object supplies the steps, the current step and the busy flag,
 * and the header keeps no state of its own. Leaving goes through `onLeave`, while a tap on a stage
 * goes through `wizard.goBackTo`.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../parts';
import type { CreateWizard } from './use-create-wizard';
import { canSelectCreateProductStageChip, STAGES } from './wizard-steps';

/**
 * Exported so that other parts of the wizard can line up with the header, which is centred and
 * stops growing at this width.
 */
export const WIZARD_MAX_WIDTH = 1120;

export function WizardHeader({ wizard, onLeave }: { wizard: CreateWizard; onLeave(): void }) {
  const colors = useThemeColor();
  // On a narrow screen only the current stage shows its text. The others shrink to their bar, but
  // keep the accessibility label that names them.
  const { isMobile: isNarrow } = useResponsive();
  return (
    <View style={styles.header}>
      <View style={layout.row}>
        <Pressable role="button" accessibilityLabel="Back to catalog" onPress={onLeave} style={styles.back}>
          <Icon name="chevron-back" size={20} color={colors.primary} />
          <Body style={{ color: colors.primary }}>Catalog</Body>
        </Pressable>
        <Strong role="heading" variant="lg" style={layout.fill}>
          {STAGES[wizard.step].title}
        </Strong>
      </View>
      <View style={styles.stages}>
        {wizard.steps.map((step) => {
          // Decides both whether the chip can be pressed and whether its bar is filled. A busy
          // wizard disables the chip too, but leaves its colour alone, so progress still reads
          // correctly during a save.
          const isDone = canSelectCreateProductStageChip(wizard.step, step);
          // The current bar is filled even where its chip can't be selected. For other steps the
          // `aria-current` value is false.
          const isCurrent = step === wizard.step;
          return (
            <Pressable
              key={step}
              role="button"
              accessibilityLabel={STAGES[step].chip}
              aria-current={isCurrent && 'step'}
              disabled={!isDone || wizard.isBusy}
              onPress={() => wizard.goBackTo(step)}
              style={styles.stage}
            >
              <View
                style={[
                  styles.bar,
                  { backgroundColor: isDone || isCurrent ? colors.primary : colors.surfaceBorderStrong },
                ]}
              />
              {isNarrow && !isCurrent ? null : (
                <Hint
                  numberOfLines={1}
                  weight={isCurrent ? 'semiBold' : 'regular'}
                  style={isCurrent && { color: colors.primary }}
                >
                  {STAGES[step].chip}
                </Hint>
              )}
            </Pressable>
          );
        })}
      </View>
    </View>
  );
}

/**
 * The stages share the row's width by growing and shrinking. Their minimum height keeps a full
 * touch target around a bar that is only 4 high.
 */
const styles = StyleSheet.create({
  header: {
    width: '100%',
    maxWidth: WIZARD_MAX_WIDTH,
    alignSelf: 'center',
    gap: 4,
    paddingHorizontal: 16,
    paddingTop: 8,
  },
  back: { flexDirection: 'row', alignItems: 'center', minHeight: TOUCH_TARGET },
  stages: { flexDirection: 'row', gap: 8 },
  stage: { flexGrow: 1, flexShrink: 1, gap: 4, minHeight: TOUCH_TARGET, paddingTop: 4 },
  bar: { height: 4, borderRadius: KIT_RADIUS.pill },
});
