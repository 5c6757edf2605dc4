/*
 * Lays out the page around one step: a top bar with back, wordmark and count, then a card with the
 * title, the content and the footer, all in a scrolling column. Window width decides the coloured
 * band, the spacing and where the footer goes. The frame holds no state and doesn't navigate;
 * callers pass in the content and the handlers. ProgressBar draws the same progress that the top
 * bar gives in words.
 */
import type { ReactNode } from 'react';
import { KeyboardAvoidingView, Platform, ScrollView, StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { AppText } from '@/components/base/Text';
import { resolveVeskWordmarkSize, VeskWordmark } from '@/components/kit/VeskWordmark';
import { BackButton } from '@/components/navigation/BackButton';
import { useIsKeypadBeside } from '@/components/passcode/use-is-keypad-beside';
import { SignupText, useSignupLayout } from '@/components/signup';
import type { StepProgress } from '@/lib/onboarding/steps';
import { TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Worked out once when the module loads, since the size doesn't depend on the window.
 */
const MARK = resolveVeskWordmarkSize(32);

export interface SignupFrameProps {
  title: string;
  description: string;
  /**
   * When it is left out, both the count and the bar disappear, which suits pages that aren't
   * numbered steps.
   */
  progress?: StepProgress;
  /**
   * Without it no back button is drawn, but its place in the top bar stays, so the wordmark
   * doesn't move.
   */
  onBack?: () => void;
  headerRight?: ReactNode;
  /**
   * Shown above the card and outside it, as afterCard is below it; children and an unpinned footer
   * are inside.
   */
  beforeCard?: ReactNode;
  children?: ReactNode;
  footer?: ReactNode;
  /** On a phone the footer stays in view below a long card. */
  pinsFooter?: boolean;
  afterCard?: ReactNode;
}

/** The page of one step: where the person is, one card, and the way on at its end. */
export function SignupFrame(props: SignupFrameProps) {
  const { title, description, progress, onBack, headerRight, beforeCard, children, footer, afterCard } = props;
  const colors = useThemeColor();
  // isWide alone controls the band and the pinning, while isRoomy controls only the spacing. A
  // wide window with the keypad beside the content therefore keeps its band but has the card's
  // padding of 20, not 40.
  const { isWide, horizontalPadding, cardMaxWidth } = useSignupLayout();
  // Pinning asks for a narrow window as well, and the footer is drawn in one of two places by this
  // value, never in both. In the constant after it the hook has to stay on the left of &&: the
  // other way round, a narrow window would skip it and change the order of hooks.
  const isPinned = props.pinsFooter && !isWide;
  // In a low window the keypad's last keys need that room.
  const isRoomy = !useIsKeypadBeside() && isWide;
  // The band is drawn first and positioned absolutely, so it lies behind the page and takes no
  // room. Taps are handled while the keyboard is open, so a button works at the first press. The
  // pinned footer is outside the ScrollView but inside the KeyboardAvoidingView, so on iOS it
  // rises with the keyboard.
  return (
    <AppSafeAreaView style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}>
      {isWide ? <View style={[styles.band, { backgroundColor: colors.primarySoft }]} /> : null}
      <KeyboardAvoidingView style={styles.fill} behavior={Platform.OS === 'ios' ? 'padding' : undefined}>
        <ScrollView
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={[styles.page, isRoomy && styles.widePage, { paddingHorizontal: horizontalPadding }]}
        >
          <View style={[styles.column, { maxWidth: cardMaxWidth }]}>
            <View style={styles.bar}>
              <View style={styles.fill}>{onBack ? <BackButton onPress={onBack} /> : null}</View>
              <VeskWordmark variant="wordmark" imageStyle={{ width: MARK.width, height: MARK.height }} />
              <SignupText style={styles.count}>{progress ? `${progress.position} of ${progress.of}` : ''}</SignupText>
            </View>
            {beforeCard}
            <View
              style={[
                styles.card,
                isRoomy && styles.wideCard,
                { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder },
              ]}
            >
              {progress ? <ProgressBar {...progress} /> : null}
              <View style={styles.header}>
                <View style={styles.titleRow}>
                  <AppText
                    role="heading"
                    variant="xl"
                    weight="bold"
                    style={[styles.title, { color: colors.neutralStrong }]}
                  >
                    {title}
                  </AppText>
                  {headerRight}
                </View>
                <SignupText tone="lead">{description}</SignupText>
              </View>
              {children}
              {footer && !isPinned ? <View style={styles.footer}>{footer}</View> : null}
            </View>
            {afterCard}
          </View>
        </ScrollView>
        {isPinned ? (
          <View
            style={[
              styles.footer,
              styles.pinned,
              { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder },
            ]}
          >
            {footer}
          </View>
        ) : null}
      </KeyboardAvoidingView>
    </AppSafeAreaView>
  );
}

/**
 * The filled part is a share of the track: position 3 of 8 gives a width of 37.5%. The total must
 * be above zero for the division to mean anything, and a screen reader gets the plain numbers.
 */
function ProgressBar({ position, of }: StepProgress) {
  const colors = useThemeColor();
  return (
    <View
      role="progressbar"
      accessibilityLabel="Steps"
      aria-valuemin={0}
      aria-valuemax={of}
      aria-valuenow={position}
      style={[styles.track, { backgroundColor: colors.primarySoft }]}
    >
      <View style={[styles.track, { width: `${(position / of) * 100}%`, backgroundColor: colors.primary }]} />
    </View>
  );
}

/**
 * fill and count both have flex 1, so the two sides of the top bar are equally wide and the
 * wordmark between them is centred. Tabular figures keep the count from shifting as its digits
 * change.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  band: { position: 'absolute', top: 0, left: 0, right: 0, height: 280, pointerEvents: 'none' },
  page: { alignItems: 'center', paddingTop: 8, paddingBottom: 32 },
  widePage: { paddingTop: 40 },
  column: { width: '100%', gap: 8 },
  bar: { flexDirection: 'row', alignItems: 'center', minHeight: TOUCH_TARGET },
  count: { flex: 1, textAlign: 'right', fontVariant: ['tabular-nums'] },
  card: { gap: 20, padding: 20, borderWidth: 1, borderRadius: 24 },
  wideCard: { gap: 24, padding: 40, marginTop: 8 },
  track: { height: 6, borderRadius: KIT_RADIUS.pill },
  header: { gap: 4 },
  titleRow: { flexDirection: 'row', alignItems: 'center', gap: 16 },
  title: { flex: 1, lineHeight: 34 },
  footer: { gap: 8 },
  pinned: { paddingHorizontal: 16, paddingVertical: 12, borderTopWidth: 1 },
});
