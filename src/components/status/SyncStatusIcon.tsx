/*
 * Shows how the outbox stands as a small icon that can be pressed, reading the indicator from its
 * hook and not from a prop. A fix held back in the quick-fix store turns a healthy state into a
 * device update. The `kind` that results picks the glyph and colours, and decides whether a press
 * opens the fix assistant or the sync screen. The turning and the count come straight from the
 * indicator.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import type { IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { type SyncQueueKind, syncQueueHeadline } from '@/lib/sync/outbox/queue-indicator';
import { useQuickFixStore } from '@/stores/quick-fix-store';
import { OPACITY, touchSlop } from '@/theme/interaction';
import type { ColorKey } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { openDeviceFix } from './open-device-fix';
import { TurningIcon } from './TurningIcon';
import { useSyncQueueIndicator } from './use-sync-queue-indicator';

/**
 * A kind without `badge` draws none, whatever the count is: 'syncing' with five entries shows no
 * figure.
 */
const LOOKS: Record<SyncQueueKind, { glyph: IconName; color: ColorKey; badge?: ColorKey }> = {
  offline: { glyph: 'cloud-offline-outline', color: 'danger', badge: 'danger' },
  device_update: { glyph: 'refresh-outline', color: 'warning', badge: 'danger' },
  syncing: { glyph: 'cloud-upload-outline', color: 'primary' },
  review: { glyph: 'git-compare-outline', color: 'warning', badge: 'warning' },
  retry: { glyph: 'cloud-upload-outline', color: 'warning', badge: 'warning' },
  pending: { glyph: 'cloud-upload-outline', color: 'primary', badge: 'danger' },
  healthy: { glyph: 'cloud-outline', color: 'neutral' },
};

export function SyncStatusIcon({ size = 22 }: { size?: number }) {
  const colors = useThemeColor();
  const sync = useSyncQueueIndicator();
  const heldBackFix = useQuickFixStore((state) => state.pendingAutoKind);
  // Any other state goes before the held-back fix: while offline, both the look and the press stay
  // those of 'offline'.
  const kind = heldBackFix && sync.kind === 'healthy' ? 'device_update' : sync.kind;
  const { glyph, color, badge } = LOOKS[kind];
  // The message matters only when no fix is held back, since `openDeviceFix` takes the held-back
  // one first.
  const open = () => (kind === 'device_update' ? openDeviceFix(sync.deviceUpdateMessage) : router.navigate('/sync'));
  // A count of 2 to 9 is written out and 10 or more becomes '9+'. With 0 or 1 the badge is a plain
  // dot, which is how a held-back fix shows on an outbox with nothing to count.
  const hasNumber = sync.badgeCount > 1;
  // In the label below, `kind` differs from `sync.kind` only when a held-back fix has taken over,
  // and the indicator's own words would then still speak of a healthy outbox.
  return (
    <Pressable
      role="button"
      accessibilityLabel={
        kind === sync.kind ? sync.accessibilityLabel : `Sync: ${syncQueueHeadline(kind, sync.summary)}`
      }
      accessibilityHint="Opens sync status"
      hitSlop={touchSlop(size)}
      onPress={open}
      style={({ pressed }) => pressed && styles.pressed}
    >
      <TurningIcon name={glyph} size={size} color={colors[color]} turns={sync.isSpinning} />
      {badge ? (
        <View aria-hidden style={[hasNumber ? styles.count : styles.dot, { backgroundColor: colors[badge] }]}>
          {hasNumber ? (
            <Text style={[styles.figure, { color: colors.primaryOnSurface }]}>
              {sync.badgeCount > 9 ? '9+' : sync.badgeCount}
            </Text>
          ) : null}
        </View>
      ) : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  pressed: { opacity: OPACITY.pressedIcon },
  dot: { position: 'absolute', top: -2, right: -2, width: 8, height: 8, borderRadius: 4 },
  count: { position: 'absolute', top: -6, right: -8, minWidth: 16, paddingHorizontal: 3, borderRadius: 8 },
  figure: { fontSize: 11, lineHeight: 16, fontWeight: '700', textAlign: 'center' },
});
