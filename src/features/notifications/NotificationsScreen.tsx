/*
 * Shows the notification history kept on this device and marks it as read while the screen is in
 * front. The history is loaded locally, handed through Loaded to Sections, and split there into
 * pushes and sync events. Coming to the front, a change of the unread count and a successful
 * clearing each load it again. Unread messages are counted in another store and get their own card
 * above the history.
 */
import { router } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useIsInFront, useLocalData } from '@/components/data';
import { Card, EmptyState } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { RowText } from '@/components/kit/LongList';
import { confirm, showError } from '@/components/overlays/alerts';
import { ReportScreenLayout } from '@/components/report';
import { type NotificationHistoryItem, notificationHistoryService } from '@/services/messages/notification-history';
import { useMessageStore } from '@/stores/message-store';
import { useNotificationStore } from '@/stores/notification-store';
import { CollapsibleSection } from './CollapsibleSection';
import { FeatureItem } from './FeatureItem';
import { HistoryRow } from './HistoryRow';
import { SyncLog } from './SyncLog';

/** What was pushed to this device for whoever looks, for all of its outlets. Seeing it counts as having read it. */
export function NotificationsScreen() {
  const isInFront = useIsInFront();
  const unread = useNotificationStore((state) => state.unreadCount);
  const history = useLocalData('notification-history', [], notificationHistoryService.getAll);
  // Calls the latest retry without making it a dependency. Listed as one, a retry that changed
  // identity between renders would set off the effect again.
  const reload = useEffectEvent(history.retry);
  useEffect(() => {
    // A screen that lies behind another has not been seen, so nothing is reloaded or marked until
    // it comes to the front.
    if (!isInFront) return;
    reload();
    // The count is a dependency too: a push that raises it from 0 to 1 while the screen is in
    // front runs the effect again, which reloads the list and then marks the newcomer as read.
    if (unread > 0) useNotificationStore.getState().markAllAsRead();
  }, [isInFront, unread]);

  async function clear(): Promise<void> {
    const options = { confirmText: 'Clear', destructive: true };
    // Sync events live in the same history as pushes, so both go at once and the question has to
    // say so. Declining leaves everything as it was.
    if (!(await confirm('Clear notifications?', 'They are removed from this device, with the sync log.', options)))
      return;
    // Both handlers sit in one then, so the error message answers for clearAll alone and not for
    // the reload that follows it. After a failure the list stays on screen unchanged.
    await notificationHistoryService
      .clearAll()
      .then(history.retry, () => showError('Could not clear the notifications'));
  }

  return (
    <ReportScreenLayout
      title="Notifications"
      subtitle="What reached this device"
      actions={history.data?.length ? [{ key: 'clear', label: 'Clear', icon: 'trash-outline', onPress: clear }] : []}
    >
      <View style={styles.column}>
        <UnreadMessages />
        <Loaded from={history} what="the notifications">
          {(items) => <Sections items={items} />}
        </Loaded>
      </View>
    </ReportScreenLayout>
  );
}

/** The workspace's status leads here for messages too. */
function UnreadMessages() {
  const count = useMessageStore((state) => state.unreadCount);
  if (count === 0) return null;
  return (
    <Card>
      <LinkRow
        icon="chatbubbles-outline"
        label={count === 1 ? '1 unread message' : `${count} unread messages`}
        onPress={() => router.push('/(tabs)/messages')}
      />
    </Card>
  );
}

function Sections({ items }: { items: readonly NotificationHistoryItem[] }) {
  // The two filters are exact opposites, so an entry lands in one list and not in both. Of 12
  // entries with 3 of type 'sync_debug', the badge says 9 and the log gets 3. With sync events
  // alone, the empty card and the log appear together.
  const events = items.filter(({ type }) => type === 'sync_debug');
  const pushes = items.filter(({ type }) => type !== 'sync_debug');
  return (
    <>
      {pushes.length > 0 ? (
        <CollapsibleSection title="Recent" icon="notifications-outline" badge={pushes.length} defaultExpanded>
          {pushes.map((item) => (
            <HistoryRow key={item.id} item={item} />
          ))}
        </CollapsibleSection>
      ) : (
        <Card>
          <EmptyState icon="notifications-off-outline" title="Nothing has come for you on this device lately" />
        </Card>
      )}
      <CollapsibleSection
        title="What you are told"
        subtitle="On phones and POS terminals"
        icon="information-circle-outline"
      >
        <FeatureItem
          icon="sync-outline"
          text="News of the outlet"
          description="The device syncs by itself when one arrives."
        />
        <FeatureItem
          icon="id-card-outline"
          text="Your job and access"
          description="When your role changes, or your access is suspended or restored."
        />
      </CollapsibleSection>
      {events.length > 0 ? (
        <CollapsibleSection title="Sync log" subtitle="For support" icon="terminal-outline">
          <SyncLog events={events} />
        </CollapsibleSection>
      ) : null}
      <RowText tone="neutral" numberOfLines={2} style={styles.note}>
        This device keeps the last 50 entries for up to 7 days.
      </RowText>
    </>
  );
}

const styles = StyleSheet.create({
  column: { width: '100%', maxWidth: 720, gap: 12 },
  note: { textAlign: 'center', fontStyle: 'italic' },
});
