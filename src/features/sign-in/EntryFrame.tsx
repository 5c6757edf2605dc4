/*
 * Lays out the sign-in steps around their content and picks between two arrangements by window
 * width. The content is built once as a scrolling body that gives way to the keyboard. A wide
 * window puts that body in the right half beside a banner with changing tips; a narrower one shows
 * it alone, or under a compact banner band when the step asks for it.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { KeyboardAvoidingView, Platform, ScrollView, StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Text } from '@/components/base/Text';
import { resolveVeskWordmarkSize, VeskWordmark } from '@/components/kit/VeskWordmark';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { LoginHeroBanner } from './LoginHeroBanner';
import { createTipRotation } from './tips';

/**
 * Widths are compared with these two limits: at 900 the halves appear, and between 600 and 900 the
 * single column may be centred.
 */
const SIDE_BY_SIDE_FROM = 900;
const TABLET_FROM = 600;
const TIP_MS = 9000;
/**
 * Worked out once when the module loads, as the mark in the band has the same size on every phone.
 */
const MARK = resolveVeskWordmarkSize(44);

interface EntryFrameProps {
  children: ReactNode;
  /** A step with little of its own leaves room for the banner on a phone, too. */
  withBanner?: boolean;
}

/** Around everything that happens before somebody is in: the banner beside it, or above it on a phone. */
export function EntryFrame({ children, withBanner = false }: EntryFrameProps) {
  const colors = useThemeColor();
  const isWide = useMinWidth(SIDE_BY_SIDE_FROM);
  const isTablet = useMinWidth(TABLET_FROM);
  // Says whether the content sits in the middle of the height. At 1000 wide it does in any case;
  // at 700 only without the banner, since with it the content has to follow the band; at 400 it
  // starts at the top.
  const isCentred = isWide || (isTablet && !withBanner);
  const body = (
    <KeyboardAvoidingView style={styles.fill} behavior={Platform.OS === 'ios' ? 'padding' : undefined}>
      <ScrollView contentContainerStyle={styles.scroll} keyboardShouldPersistTaps="handled">
        {withBanner && !isWide ? (
          <View style={styles.band}>
            <LoginHeroBanner compact>
              <View style={styles.bandContent}>
                <VeskWordmark
                  variant="wordmark"
                  appearance="dark"
                  imageStyle={{ width: MARK.width, height: MARK.height }}
                />
              </View>
            </LoginHeroBanner>
          </View>
        ) : null}
        <View style={[styles.column, withBanner && styles.belowBanner, isCentred && styles.centred]}>{children}</View>
      </ScrollView>
    </KeyboardAvoidingView>
  );
  if (!isWide) {
    // The banner reaches under the status bar.
    const edges = withBanner ? (['left', 'right', 'bottom'] as const) : undefined;
    // Without a banner the edges stay undefined, which leaves the choice to AppSafeAreaView.
    return (
      <AppSafeAreaView edges={edges} style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}>
        {body}
      </AppSafeAreaView>
    );
  }
  // Here the banner half lies outside the safe area and fills its side to the edges; only the half
  // with the form is inset.
  return (
    <View style={[styles.halves, { backgroundColor: colors.backgroundSoft }]}>
      <View style={styles.fill}>
        <LoginHeroBanner>
          <View style={styles.side}>
            <VeskWordmark variant="wordmark" appearance="dark" />
            <RotatingTip />
          </View>
        </LoginHeroBanner>
      </View>
      <AppSafeAreaView style={styles.fill}>{body}</AppSafeAreaView>
    </View>
  );
}

function RotatingTip() {
  // React calls createTipRotation once and keeps the function it returns, so one rotation serves
  // as long as this component is mounted.
  const [nextTip] = useState(createTipRotation);
  // A function given to useState is called for the first value, so this holds the first tip and
  // not the function.
  const [tip, setTip] = useState(nextTip);
  useEffect(() => {
    // The setter treats nextTip as an updater: React calls it and stores the tip it returns, every
    // 9 seconds.
    const timer = setInterval(() => setTip(nextTip), TIP_MS);
    // Stops the timer when the tip goes away, for example when the window becomes narrower than
    // 900.
    return () => clearInterval(timer);
  }, [nextTip]);
  return (
    <View style={styles.tip}>
      <Text style={styles.tipText}>{tip.text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  halves: { flex: 1, flexDirection: 'row' },
  scroll: { flexGrow: 1 },
  band: { height: 190 },
  bandContent: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingTop: 16 },
  // A phone's browser leaves little more than 500 points: the whole keypad has to fit.
  column: {
    flexGrow: 1,
    width: '100%',
    maxWidth: 432,
    alignSelf: 'center',
    paddingHorizontal: 16,
    paddingVertical: 12,
  },
  belowBanner: { paddingVertical: 24 },
  centred: { justifyContent: 'center' },
  side: { flex: 1, justifyContent: 'space-between', padding: 48 },
  // Room for three lines, so that the wordmark never moves with the tip.
  tip: { minHeight: 90, justifyContent: 'flex-end', maxWidth: 520 },
  tipText: { color: 'rgba(248, 250, 252, 0.92)', fontSize: FONT_SIZE.lg, fontWeight: '500', lineHeight: 30 },
});
