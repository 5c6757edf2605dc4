/*
 * Draws a square button that shows how the outbox stands, with a badge when the indicator or a
 * held-back fix calls for one. The caller passes the indicator in, and a fix waiting in the
 * quick-fix store can override it; the `kind` that results picks the icon, the colours and what a
 * press does. Offline and review open the sync screen, a device update opens the fix assistant,
 * and the other kinds start a sync whose answer is shown as a toast.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { type SyncQueueKind, syncQueueHeadline } from '@/lib/sync/outbox/queue-indicator';
import { syncNow } from '@/services/sync/background-sync/sync-now';
import { useQuickFixStore } from '@/stores/quick-fix-store';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import type { ColorKey } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { openDeviceFix } from './open-device-fix';
import { showSyncAnswer } from './show-sync-answer';
import type { SyncQueueIndicator } from './use-sync-queue-indicator';

/**
 * Keyed by the whole of `SyncQueueKind`, so a new kind fails the type check until it has a look
 * here. Healthy has a badge colour as well, because `showBadge` is decided by the indicator and
 * not by this table.
 */
const GLYPHS: Record<SyncQueueKind, { icon: IconName; color: ColorKey; badge: ColorKey }> = {
  offline: { icon: 'cloud-offline-outline', color: 'danger', badge: 'badgeBackground' },
  device_update: { icon: 'refresh-outline', color: 'warning', badge: 'warningStrong' },
  review: { icon: 'git-compare-outline', color: 'warning', badge: 'warningStrong' },
  retry: { icon: 'cloud-upload-outline', color: 'warning', badge: 'warningStrong' },
  pending: { icon: 'cloud-upload-outline', color: 'primary', badge: 'badgeBackground' },
  syncing: { icon: 'cloud-upload-outline', color: 'primary', badge: 'primary' },
  healthy: { icon: 'cloud-outline', color: 'neutral', badge: 'neutral' },
};

/** Says how the outbox stands. A press syncs, or opens the place where what stops that can be settled. */
export function HomeSyncButton({ indicator }: { indicator: SyncQueueIndicator }) {
  const colors = useThemeColor();
  // True from the press until the sync has answered, so the spinner doesn't have to wait for the
  // indicator to report 'syncing'.
  const [isAsked, setIsAsked] = useState(false);
  // A held-back fix counts only while the outbox is healthy. With a fix waiting on a device that
  // is offline, the button stays 'offline' and a press opens the sync screen.
  const hasHeldBackFix = useQuickFixStore((state) => state.pendingAutoKind !== null) && indicator.kind === 'healthy';
  const kind = hasHeldBackFix ? 'device_update' : indicator.kind;
  const busy = isAsked || kind === 'syncing';
  const opensStatus = kind === 'offline' || kind === 'review';
  const syncsNow = !opensStatus && kind !== 'device_update';
  // Being busy blocks only a press that would sync. If the network drops during a sync that was
  // asked for here, `isAsked` is still true but `kind` is 'offline': the spinner shows, and the
  // press still opens the status.
  const disabled = busy && syncsNow;
  const { icon, color, badge } = GLYPHS[kind];
  const { badgeCount, summary } = indicator;
  // The indicator's own label describes a healthy outbox in this case, so the words are made again
  // for the kind that is shown.
  const accessibilityLabel = hasHeldBackFix
    ? `Sync: ${syncQueueHeadline(kind, summary)}`
    : indicator.accessibilityLabel;

  const sync = async () => {
    setIsAsked(true);
    showSyncAnswer(await syncNow());
    setIsAsked(false);
  };
  const press = () => {
    if (syncsNow) void sync();
    else if (opensStatus) router.push('/sync');
    else openDeviceFix(indicator.deviceUpdateMessage);
  };
  // The badge is a bare dot for a count of 0 or 1, shows the figure from 2 to 9, and reads '9+'
  // from 10 on.
  return (
    <Pressable
      role="button"
      accessibilityLabel={syncsNow && !busy ? `${accessibilityLabel}. Sync now` : accessibilityLabel}
      accessibilityHint={opensStatus ? 'Opens sync status' : undefined}
      accessibilityState={{ disabled, busy }}
      disabled={disabled}
      onPress={press}
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder },
        pressed && styles.pressed,
      ]}
    >
      {busy ? (
        <ActivityIndicator aria-hidden color={colors.primary} />
      ) : (
        <Icon name={icon} size={22} color={colors[color]} />
      )}
      {indicator.showBadge || hasHeldBackFix ? (
        <View style={[styles.badge, badgeCount > 1 && styles.counted, { backgroundColor: colors[badge] }]}>
          {badgeCount > 1 ? (
            <Text
              style={[styles.count, { color: badge === 'warningStrong' ? colors.surface : colors.primaryOnSurface }]}
            >
              {badgeCount > 9 ? '9+' : badgeCount}
            </Text>
          ) : null}
        </View>
      ) : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: {
    width: TOUCH_TARGET,
    height: TOUCH_TARGET,
    borderRadius: 12,
    borderWidth: 1,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: { opacity: OPACITY.pressedIcon },
  badge: { position: 'absolute', top: 6, right: 6, minWidth: 8, minHeight: 8, borderRadius: 999 },
  counted: { top: -4, right: -4, minWidth: 18, paddingHorizontal: 4, paddingVertical: 1, alignItems: 'center' },
  count: { fontSize: 12, fontWeight: '700' },
});
