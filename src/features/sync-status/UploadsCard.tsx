/*
 * Draws the card that says whether the device's changes are saved online, lists those that have
 * stopped, and starts a sync by hand. Sync health, the attention store, the network, the sign-in
 * state and the stopped changes are read through hooks on each render and boiled down to one
 * headline, some banners and a list that starts short. Of the banners for being offline, a busy
 * server and a failed sync, at most one shows, in that order of precedence. The headline has its
 * own order: a stopped change outranks one that merely waits.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { AppText, Text } from '@/components/base/Text';
import { Banner, Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { showSyncAnswer } from '@/components/status/show-sync-answer';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import { describeSyncResult, SERVER_BUSY } from '@/lib/sync/cycle/cycle-words';
import { syncNow } from '@/services/sync/background-sync/sync-now';
import { useAuthStore } from '@/stores/auth-store';
import { getPendingPullUserMessage, useSyncAttentionStore } from '@/stores/sync-attention-store';
import type { ColorKey } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { SectionCard } from './SectionCard';
import { StoppedChangeItem } from './uploads/StoppedChangeItem';
import { UploadCounts } from './uploads/UploadCounts';
import { useStoppedChanges } from './uploads/use-stopped-changes';
import { useSyncHealth } from './use-sync-health';

/**
 * A longer list is cut to this many until the reader asks for the rest: with 7 stopped changes, 5
 * are drawn under a “Show all 7” button, while with 5 there is no button.
 */
const SHOWN_AT_FIRST = 5;

interface UploadsCardProps {
  /** Only what belongs to this outlet; without it, everything that waits on the device. */
  storeId?: string;
  /** False where the screen lists the changes itself. */
  listsChanges?: boolean;
}

/** Whether everything done here is saved online, and what to do about each change that isn't. */
export function UploadsCard({ storeId, listsChanges = true }: UploadsCardProps) {
  const colors = useThemeColor();
  const { pendingCount, lastSuccessfulSync, isSyncing } = useSyncHealth();
  // The health record hears of a quiet cycle only now and then.
  const syncedAt = useSyncAttentionStore((state) => state.lastSyncAt) ?? lastSuccessfulSync;
  const { isOnline } = useNetworkStatus();
  // Selects the answer to the comparison rather than the reason itself, so a change from one other
  // reason to another doesn't draw the card again.
  const hasWrongClock = useSyncAttentionStore((state) => state.reason === 'clock_skew');
  const needsPasscode = useAuthStore((state) => state.authMode === 'reauth_required');
  const stopped = useStoppedChanges(storeId ?? null);
  const [isAsked, setIsAsked] = useState(false);
  const [showsAll, setShowsAll] = useState(false);

  // While the hook has no answer both lists are empty, so the card can draw at once, with a
  // headline that rests on pendingCount alone.
  const { changes = [], elsewhere = [] } = stopped ?? {};
  // Only the list and its “Show all” button go when the screen lists the changes itself. The
  // headline still counts them, because it reads changes and not listed.
  const listed = listsChanges ? changes : [];
  const shown = showsAll ? listed : listed.slice(0, SHOWN_AT_FIRST);
  const counts = stopped?.counts;
  // Rows that failed or need review are unsent as well: 3 pending, 1 failed and 1 in review make
  // 5. Without counts the figure from useSyncHealth stands in, which is asked for without storeId.
  const unsent = counts ? counts.pending + counts.failed + counts.needsReview : pendingCount;
  const { icon, color, text } = headline(changes.length, unsent, elsewhere.length > 0);
  // While the user has to sign in again, the last failure is held back and no failure banner
  // appears.
  const failure = needsPasscode ? null : stopped?.lastFailure;

  const sync = async () => {
    // Makes the button show its loading state from the press on, without waiting for isSyncing to
    // turn true.
    setIsAsked(true);
    showSyncAnswer(await syncNow());
    setIsAsked(false);
  };

  return (
    <SectionCard title="Sync">
      <View style={styles.state} aria-live="polite">
        <Icon name={icon} size={24} color={colors[color]} />
        <View style={styles.texts}>
          <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
            {text}
          </AppText>
          <Hint>{syncedAt ? `Last sync ${formatReportDateTime(syncedAt)}` : 'This device has not synced yet'}</Hint>
        </View>
      </View>
      {hasWrongClock ? <Banner tone="warning">{getPendingPullUserMessage('clock_skew')}</Banner> : null}
      <UploadCounts counts={counts} />
      {!isOnline ? (
        <Banner tone="info">{getPendingPullUserMessage('offline')}</Banner>
      ) : stopped?.isServerBusy ? (
        <Banner tone="info">{SERVER_BUSY}</Banner>
      ) : failure ? (
        <Banner tone="warning" title="The last sync failed">
          {describeSyncResult({ status: 'failed', succeeded: 0, errorMessage: failure }).text}
        </Banner>
      ) : null}
      {stopped?.waitingFor.length ? (
        <Banner tone="info" title="Some changes have to wait">
          {stopped.waitingFor.join('\n')}
        </Banner>
      ) : null}
      {elsewhere.length > 0 ? (
        <Banner tone="info" title="Other outlets have changes on this device">
          {`${elsewhere.map(({ name, changes }) => `${name}: ${count(changes)}`).join('\n')}\nOpen the outlet to send them, or ask somebody who works there.`}
        </Banner>
      ) : null}
      {shown.length > 0 ? (
        <View role="list" style={styles.changes}>
          {shown.map((change) => (
            <StoppedChangeItem key={change.id} change={change} />
          ))}
        </View>
      ) : null}
      {listed.length > shown.length ? (
        <Button title={`Show all ${changes.length}`} variant="ghost" onPress={() => setShowsAll(true)} />
      ) : null}
      {showsAll && stopped?.isTruncated ? (
        <Text style={[styles.more, { color: colors.neutral }]}>
          There are more. They show here once these are settled.
        </Text>
      ) : null}
      <Button title="Sync now" loading={isAsked || isSyncing} onPress={() => void sync()} />
    </SectionCard>
  );
}

/**
 * Only exactly 1 takes the singular. The headline and the banner on other outlets both word their
 * numbers through this.
 */
const count = (changes: number) => (changes === 1 ? '1 change' : `${changes} changes`);

/**
 * The first case that holds wins: headline(2, 6, true) gives “2 changes need you”, headline(0, 6,
 * true) gives “6 changes waiting to upload”, and headline(0, 0, true) gives “Everything of this
 * outlet is saved online”. The colour is returned as a key, which the card looks up in the current
 * theme.
 */
function headline(
  stopped: number,
  waiting: number,
  waitsElsewhere: boolean,
): { icon: IconName; color: ColorKey; text: string } {
  if (stopped > 0) {
    // The verb has to turn on the same test as count: “1 change needs you”, but “2 changes need
    // you”.
    const text = `${count(stopped)} ${stopped === 1 ? 'needs' : 'need'} you`;
    return { icon: 'alert-circle', color: 'warningStrong', text };
  }
  if (waiting > 0) {
    return { icon: 'cloud-upload-outline', color: 'primary', text: `${count(waiting)} waiting to upload` };
  }
  // With changes of other outlets still on the device, “Everything is saved online” would
  // contradict the banner that lists them, so the sentence is narrowed to this outlet.
  const text = waitsElsewhere ? 'Everything of this outlet is saved online' : 'Everything is saved online';
  return { icon: 'checkmark-circle', color: 'success', text };
}

/**
 * The flex on texts gives the words the width left beside the icon, so a long headline wraps
 * within the row.
 */
const styles = StyleSheet.create({
  state: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1 },
  changes: { gap: 12 },
  more: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
});
