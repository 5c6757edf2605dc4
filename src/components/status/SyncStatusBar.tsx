/*
 * Tells whether the outlet's data is fresh and syncs on request, either as a line of text or as a
 * square button. Both take their state from `useSyncControl`, which joins the last sync time and
 * the pending pull from the shared store with the network status and a failure remembered locally.
 * A press runs one sync and shows its answer; an error then marks the data as stale, and any other
 * outcome calls `onSynced`.
 */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit/Button';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import { syncNow } from '@/services/sync/background-sync/sync-now';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { showSyncAnswer } from './show-sync-answer';
import { useNetworkStatus } from './use-network-status';

interface SyncControlProps {
  /** Takes the place of the status. */
  message?: string | null;
  /**
   * Runs after an answer of null or one with the info tone as well; only the error tone holds it
   * back.
   */
  onSynced?: () => void;
}

function useSyncControl({ message, onSynced }: SyncControlProps) {
  const lastSyncAt = useSyncAttentionStore((state) => state.lastSyncAt);
  const hasPendingPull = useSyncAttentionStore((state) => state.hasPendingPull);
  // Until the next one that goes through, whoever starts it.
  const [failedAfter, setFailedAfter] = useState<number | null>();
  const { isOnline } = useNetworkStatus();
  // A failure is remembered as the `lastSyncAt` it followed, so it lapses by itself when that
  // moves on. If a sync fails while the last good one was at 1000, both are 1000 and the data is
  // stale; after a good one at 2000 they differ. `failedAfter` starts as undefined, so a
  // `lastSyncAt` of null isn't taken for a failure.
  const isStale = !isOnline || hasPendingPull || failedAfter === lastSyncAt;
  const [isBusy, setIsBusy] = useState(false);
  const own = isStale
    ? 'Sync needed — data may be stale.'
    : `Synced. Last checked: ${formatReportDateTime(lastSyncAt)}`;
  const sync = async () => {
    // The header button is disabled meanwhile, but the line gives its button only `loading`, so a
    // second press is also dropped here.
    if (isBusy) return;
    setIsBusy(true);
    const answer = await syncNow();
    showSyncAnswer(answer);
    // This is the time known when the press was made. If another sync went through in the
    // meantime, the store holds a later one and this failure doesn't make the data stale.
    if (answer?.tone === 'error') setFailedAfter(lastSyncAt);
    else onSynced?.();
    setIsBusy(false);
  };
  // An empty `message` counts as none. A message replaces the words but leaves `isStale` alone, so
  // the dot in the line keeps its colour, while the header button checks for a message itself and
  // turns its dot to the warning colour.
  return { status: message || own, isStale, isBusy, sync };
}

/** Whether the outlet's data is fresh, in a line. */
export function SyncStatusBar({ showSyncAction = true, ...props }: SyncControlProps & { showSyncAction?: boolean }) {
  const colors = useThemeColor();
  const { status, isStale, isBusy, sync } = useSyncControl(props);
  return (
    <View style={styles.bar}>
      <View style={[styles.dot, { backgroundColor: isStale ? colors.warning : colors.primary }]} />
      <Text numberOfLines={1} style={[styles.status, { color: colors.neutral }]}>
        {status}
      </Text>
      {showSyncAction ? (
        <Button
          size="sm"
          variant="ghost"
          title="SYNC NOW"
          accessibilityLabel="Sync Now"
          icon={<Icon name="sync" size={16} color={colors.primary} />}
          loading={isBusy}
          onPress={sync}
        />
      ) : null}
    </View>
  );
}

/** The same as a button for a screen's head. */
export function HeaderSyncButton(props: SyncControlProps) {
  const colors = useThemeColor();
  const { status, isStale, isBusy, sync } = useSyncControl(props);
  return (
    <Pressable
      role="button"
      accessibilityLabel={`Sync. ${status}`}
      accessibilityHint="Runs a foreground sync"
      disabled={isBusy}
      onPress={sync}
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder },
        pressed && { opacity: OPACITY.pressed },
      ]}
    >
      {isBusy ? (
        <ActivityIndicator aria-hidden size="small" color={colors.primary} />
      ) : (
        <>
          <Icon name="sync" size={20} color={colors.neutralStrong} />
          <View
            style={[
              styles.dot,
              styles.corner,
              { backgroundColor: props.message || isStale ? colors.warning : colors.success },
            ]}
          />
        </>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  dot: { width: 8, height: 8, borderRadius: 4 },
  corner: { position: 'absolute', top: 5, right: 5 },
  status: { flex: 1, fontSize: FONT_SIZE.sm, fontWeight: '400' },
  button: {
    width: TOUCH_TARGET,
    height: TOUCH_TARGET,
    borderRadius: 12,
    borderWidth: 1,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
