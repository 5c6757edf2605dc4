/*
 * Gives a demo a bar that shows the current step, moves one step back or forward, jumps to any
 * step and exits. Outside a demo it shows a button that turns the demo on, in a development
 * environment only, and otherwise nothing. The steps come from ONBOARDING_STEPS and the state from
 * the onboarding store; the bar itself remembers only whether the list is open.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { FilterChip, KIT_RADIUS, Sheet, StatusBadge } from '@/components/kit';
import { SignupChoiceCard, SignupStack, SignupText } from '@/components/signup';
import { isDevEnvironment } from '@/lib/diagnostics/version-label';
import { getNextStep, getPreviousStep, ONBOARDING_STEPS } from '@/lib/onboarding/steps';
import { leaveDemo } from '@/services/session/sign-up';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { openStep, replaceOnboardingRoute } from './navigation';

/** In a demo, the way to any step. */
export function DemoStepperBar({ currentStepId }: { currentStepId: string }) {
  const colors = useThemeColor();
  const isDemoMode = useOnboardingStore((state) => state.isDemoMode);
  const enableDemoMode = useOnboardingStore((state) => state.enableDemoMode);
  // Selecting this single field means that typing other answers doesn't render the bar again.
  const storeIntent = useOnboardingStore((state) => state.data.storeIntent);
  const [isListShown, setIsListShown] = useState(false);
  // The early return comes after the hooks, because the mode can change while the bar is mounted
  // and the hooks must stay the same.
  if (!isDemoMode) {
    return isDevEnvironment() ? (
      <FilterChip label="Dev: Enable Demo Mode" iconName="flask-outline" onPress={enableDemoMode} style={styles.pill} />
    ) : null;
  }

  // An id that isn't in the list gives -1, and the bar then shows the id itself. Index 2 is shown
  // as step 3, with its title.
  const index = ONBOARDING_STEPS.findIndex(({ id }) => id === currentStepId);
  // The way forward takes the store intent into account, so it may differ from simply the next
  // entry in the list. The way back is asked for without it.
  const [previous, next] = [getPreviousStep(currentStepId), getNextStep(currentStepId, { storeIntent })];
  // The route is replaced, not pushed, so the step isn't left behind as the page to go back to.
  // Then the demo is left, the same order that the phone step uses for signing in.
  const exit = () => {
    replaceOnboardingRoute('/auth/welcome');
    leaveDemo();
  };
  // The list is closed first, since the bar may stay mounted with the sheet over the new step.
  // Jumping opens a step directly and doesn't finish the current one, so its answers may still be
  // missing.
  const jump = (stepId: string) => {
    setIsListShown(false);
    openStep(stepId);
  };
  // At either end of the steps there is no neighbour, so no handler is passed and BarButton turns
  // itself off.
  return (
    <View style={[styles.bar, { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder }]}>
      <StatusBadge tone="warning" label="DEMO" style={styles.pill} />
      <Pressable role="button" onPress={() => setIsListShown(true)} style={styles.label}>
        <SignupText numberOfLines={1} style={styles.shrinks}>
          {index < 0 ? currentStepId : `${index + 1}. ${ONBOARDING_STEPS[index]?.title}`}
        </SignupText>
        <Icon name="chevron-down" size={16} color={colors.neutral} />
      </Pressable>
      <BarButton label="Previous Step" icon="arrow-back" onPress={previous && (() => openStep(previous.id))} />
      <BarButton label="Next Step" icon="arrow-forward" onPress={next && (() => openStep(next.id))} />
      <BarButton label="Exit Demo" icon="close" onPress={exit} />
      <Sheet scroll visible={isListShown} onClose={() => setIsListShown(false)} title="Jump to Signup Screen">
        <SignupStack gap={8}>
          {ONBOARDING_STEPS.map(({ id, title, description }, at) => (
            <SignupChoiceCard
              key={id}
              title={title}
              description={description}
              mark={<SignupText tone="strong">{at + 1}</SignupText>}
              checked={id === currentStepId}
              onPress={() => jump(id)}
            />
          ))}
        </SignupStack>
      </Sheet>
    </View>
  );
}

/**
 * The handler doubles as the enabled state: without one the button can't be pressed and looks
 * faded. As it shows only an icon, the label is what a screen reader has to say.
 */
function BarButton({ label, icon, onPress }: { label: string; icon: IconName; onPress?: () => void }) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      disabled={!onPress}
      onPress={onPress}
      style={[styles.button, !onPress && styles.disabled]}
    >
      <Icon name={icon} size={20} color={colors.neutralStrong} />
    </Pressable>
  );
}

/**
 * The text may shrink so that a long title is cut to one line and doesn't push the chevron and
 * buttons out of the bar.
 */
const styles = StyleSheet.create({
  pill: { alignSelf: 'center' },
  bar: { flexDirection: 'row', alignItems: 'center', paddingLeft: 8, borderWidth: 1, borderRadius: KIT_RADIUS.card },
  label: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 4, minHeight: TOUCH_TARGET, paddingLeft: 8 },
  shrinks: { flexShrink: 1 },
  button: { width: TOUCH_TARGET, height: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center' },
  disabled: { opacity: OPACITY.disabled },
});
