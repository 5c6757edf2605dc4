/*
 * Shows a notice once this tab has been the secondary one, and in front, for 30 seconds. Changes
 * of the tab's role and of the app state call the same function, which judges both anew and
 * restarts one timer. Only that timer writes isSecondary, so a handover that ends sooner is never
 * seen. Dismissing holds for as long as the component stays mounted.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { currentAppState, subscribeToAppState } from '@/platform/app/app-state';
import { getSingleInstanceManager } from '@/platform/tabs/tab-leader';
import { useThemeColor } from '@/theme/theme-store';

const TEXT = 'Vesk POS is open in another tab. You can keep selling here — that tab is handling sync.';

/**
 * Whichever tab comes to the front takes over, once the one before has ended its sync. On a slow line that takes a while,
 * and nothing may move meanwhile under somebody's finger.
 */
const HOLD_MS = 30_000;

/** For the browser alone: this tab isn't the one that talks to sync. */
export function MultiInstanceWarning() {
  const colors = useThemeColor();
  const { top } = useSafeAreaInsets();
  const [isSecondary, setIsSecondary] = useState(false);
  const [isDismissed, setIsDismissed] = useState(false);

  useEffect(() => {
    const manager = getSingleInstanceManager();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const follow = () => {
      // Leaves at most one timer pending; on the first call there is none, and clearing undefined
      // does nothing. Each event starts the wait anew: secondary at 0 seconds and told again at
      // 20, the notice comes at 50.
      clearTimeout(timer);
      // A tab in the background doesn't count as secondary, so its wait begins when it comes to
      // the front.
      const isNow = manager.getStatus() === 'secondary' && currentAppState() === 'active';
      // The answer is fixed when the timer is set, and the next event replaces both. Hiding waits
      // 0 milliseconds but still goes through the timer, so it too can be overtaken.
      timer = setTimeout(() => setIsSecondary(isNow), isNow ? HOLD_MS : 0);
    };
    // Judges the state at mount without waiting for an event.
    follow();
    manager.addListener(follow);
    const stopWatchingPage = subscribeToAppState(follow);
    return () => {
      // Without this a timer still waiting would set state after the component is gone.
      clearTimeout(timer);
      stopWatchingPage();
      manager.removeListener(follow);
    };
  }, []);

  if (!isSecondary || isDismissed) return null;
  return (
    <View
      role="alert"
      style={[
        styles.banner,
        { paddingTop: 8 + top, backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder },
      ]}
    >
      <View style={[styles.row, { backgroundColor: colors.warningSurface, borderColor: colors.warning }]}>
        <Icon name="information-circle-outline" size={18} color={colors.warningStrong} />
        <Text numberOfLines={2} style={[styles.text, { color: colors.neutralStrong }]}>
          {TEXT}
        </Text>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel="Dismiss multiple tabs notice"
          hitSlop={8}
          onPress={() => setIsDismissed(true)}
          style={styles.close}
        >
          <Icon name="close" size={20} color={colors.neutral} />
        </Pressable>
      </View>
    </View>
  );
}

/**
 * The banner spans the window, but its row stops at 880 and is centred in anything wider.
 */
const styles = StyleSheet.create({
  banner: { paddingHorizontal: 8, paddingBottom: 8, borderBottomWidth: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    borderWidth: 1,
    borderRadius: 12,
    paddingLeft: 10,
    width: '100%',
    maxWidth: 880,
    alignSelf: 'center',
  },
  text: { flex: 1, fontSize: 12, fontWeight: '500', lineHeight: 16 },
  close: { width: 36, height: 44, alignItems: 'center', justifyContent: 'center' },
});
