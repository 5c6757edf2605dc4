/*
 * Shows a small floating chip on the desktop that follows an update from the check to the restart.
 * `describeUpdate` turns the phase into a text and says whether a tap may restart; the chip is
 * then either a button or a plain view with a spinner. Its visibility is also mirrored into the
 * sync attention store, for as long as the chip is mounted.
 */
import { useEffect, useRef } from 'react';
import { ActivityIndicator, Animated, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { showErrorToast } from '@/components/overlays/toast';
import { useAppUpdateStatus } from '@/components/status/use-app-update-status';
import { messageOr } from '@/lib/values/error-message';
import { isElectron } from '@/platform/app/runtime';
import type { UpdateCheckResult } from '@/services/device/app-updates';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { ELEVATION } from '@/theme/elevation';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';
import { useResolvedTopSafeInset } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** Follows the desktop installer; once it is ready, a tap restarts into the new version. */
export function ElectronUpdateChip() {
  // The platform is tested out here so that the hooks of `UpdateChip` don't run at all elsewhere.
  return isElectron() ? <UpdateChip /> : null;
}

function UpdateChip() {
  const colors = useThemeColor();
  const top = useResolvedTopSafeInset(10) + 4;
  const { updateInfo, isVisible, applyUpdate } = useAppUpdateStatus();
  const opacity = useRef(new Animated.Value(0)).current;

  useEffect(() => {
    const { setUpdateAvailable } = useSyncAttentionStore.getState();
    setUpdateAvailable(isVisible);
    // Takes the mark back on unmount too; otherwise the store would go on reporting an update that
    // nothing shows.
    return () => setUpdateAvailable(false);
  }, [isVisible]);

  useEffect(() => {
    // Starts from transparent at each appearance. A new phase or percentage while the chip is
    // visible doesn't fade it in again, since the effect depends on visibility and not on the
    // update's details.
    opacity.setValue(0);
    if (isVisible)
      Animated.timing(opacity, { toValue: 1, duration: 180, useNativeDriver: ON_ANIMATION_THREAD }).start();
  }, [isVisible, opacity]);

  // Has to stay below the hooks: React needs the same hooks in each render, whether or not there
  // is something to show.
  if (!isVisible || !updateInfo) return null;
  const { text, canRestart } = describeUpdate(updateInfo);
  const chipStyle = [styles.chip, { backgroundColor: colors.backgroundStrong, borderColor: colors.primaryBorder }];
  const label = (
    <Text numberOfLines={1} style={[styles.text, { color: colors.neutralStrong }]}>
      {text}
    </Text>
  );
  // While there is nothing to tap, the whole chip lets touches through to what lies under it.
  return (
    <Animated.View style={[styles.place, { top, opacity, pointerEvents: canRestart ? 'auto' : 'none' }]}>
      {canRestart ? (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel="Restart to install update"
          onPress={() =>
            applyUpdate().catch((error) => showErrorToast(messageOr(error, 'Could not start the update.')))
          }
          style={chipStyle}
        >
          <Icon name="download-outline" size={16} color={colors.primary} />
          {label}
          <Icon name="chevron-forward" size={16} color={colors.neutral} />
        </Pressable>
      ) : (
        // No disabled button: in a browser its children would still catch the touches meant for the page beneath.
        <View style={chipStyle}>
          <ActivityIndicator accessibilityLabel="Loading" size="small" color={colors.primary} />
          {label}
        </View>
      )}
    </Animated.View>
  );
}

/**
 * A missing percentage counts as 0, so a download that hasn't reported yet reads 0%.
 */
function describeUpdate({ phase, latestVersion, downloadPercent = 0 }: UpdateCheckResult): {
  text: string;
  canRestart: boolean;
} {
  // With version 2.4.0, 'Update available' becomes 'Update available · v2.4.0'; without a version
  // the label stands alone.
  const withVersion = (label: string) => (latestVersion ? `${label} · v${latestVersion}` : label);
  switch (phase) {
    case 'checking':
      return { text: 'Checking for update', canRestart: false };
    case 'available':
      return { text: withVersion('Update available'), canRestart: false };
    case 'downloading':
      // Rounded for display: 42.6 reads 43%.
      return { text: `Downloading update · ${Math.round(downloadPercent)}%`, canRestart: false };
    // Whatever phase isn't named above lands here and makes the chip a button, so a new phase that
    // must not restart the application needs its own case.
    default:
      return { text: withVersion('Restart to update'), canRestart: true };
  }
}

/**
 * The width is capped and the text may shrink, so a long label is cut to its one line instead of
 * pushing the icons out.
 */
const styles = StyleSheet.create({
  place: { position: 'absolute', right: 16, maxWidth: 280, zIndex: 900 },
  chip: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    borderRadius: 22,
    borderWidth: 1,
    paddingHorizontal: 14,
    boxShadow: ELEVATION.menu,
  },
  text: { flexShrink: 1, fontSize: FONT_SIZE.sm, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
