/*
 * Lists the messages a person has sent and opens one in a sheet with its text, its recipients and
 * a button to delete it. The list belongs to the parent and arrives as a prop with its own retry,
 * so a reload from here also reaches the parent's figures. The reading status of each recipient is
 * loaded separately, once a message is opened.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { Loaded, type ServerData, useServerData } from '@/components/data';
import { Button, EmptyState, Sheet, StatusBadge } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { RowText } from '@/components/kit/LongList';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { confirm, showError } from '@/components/overlays/alerts';
import { receivedAgeText } from '@/lib/dates/age';
import type { SentStaffMessage } from '@/lib/messages/staff-message';
import { messageOr } from '@/lib/values/error-message';
import { messageService } from '@/services/messages/message-service';
import { MessageText } from './MessageDetailBody';
import { messageIcon } from './message-texts';

/**
 * Without a recipient count only the age is shown. With one, a missing read count is taken as 0: a
 * count of 8 gives "Read by 0 of 8", followed by the age.
 */
function sentSubtitle({ created_at, read_count = 0, recipient_count }: SentStaffMessage): string {
  const age = receivedAgeText(created_at);
  return recipient_count === undefined ? age : `Read by ${read_count} of ${recipient_count} · ${age}`;
}

/** What the signed-in person has sent, and how far it got. */
export function SentMessages({ storeId, sent }: { storeId: string; sent: ServerData<SentStaffMessage[]> }) {
  const paddingBottom = useTabBarSafePadding(16);
  // Holds the message itself and not its id, unlike the inbox. The sheet therefore keeps showing
  // the row as it was when pressed, even if the list reloads, and has to be closed explicitly.
  const [open, setOpen] = useState<SentStaffMessage | null>(null);

  // Nothing is sent until the question has been confirmed. If deleting fails, an alert gives the
  // reason and the sheet stays open for another try.
  async function remove({ id }: SentStaffMessage): Promise<void> {
    const options = { confirmText: 'Delete', destructive: true };
    if (!(await confirm('Delete this message?', 'It disappears from everybody’s inbox.', options))) return;
    await messageService.deleteMessage(id, storeId).then(
      () => {
        // A reload alone would leave the sheet open on the deleted message, because open keeps its
        // own reference to it.
        setOpen(null);
        sent.retry();
      },
      (error) => showError('Could not delete the message', messageOr(error, 'Try again.')),
    );
  }

  return (
    <>
      <Loaded from={sent} what="what you have sent">
        {(messages) => (
          <FlatList
            data={messages}
            keyboardShouldPersistTaps="handled"
            keyExtractor={({ id }) => id}
            contentContainerStyle={{ paddingBottom }}
            ListEmptyComponent={<EmptyState icon="paper-plane-outline" title="You have not sent a message yet" />}
            renderItem={({ item }) => (
              <AvatarListRow
                title={item.subject}
                avatarSeed={item.id}
                avatarIcon={messageIcon(item)}
                subtitle={sentSubtitle(item)}
                onPress={() => setOpen(item)}
              />
            )}
          />
        )}
      </Loaded>
      {open ? (
        <Sheet
          visible
          scroll
          title="Sent message"
          onClose={() => setOpen(null)}
          footer={
            <View style={styles.footer}>
              <Button variant="ghost" title="Delete" onPress={() => remove(open)} style={styles.fill} />
              <Button variant="outline" title="Close" onPress={() => setOpen(null)} style={styles.fill} />
            </View>
          }
        >
          <MessageText message={open} />
          <Readers messageId={open.id} />
        </Sheet>
      ) : null}
    </>
  );
}

/**
 * Mounted only inside the open sheet, with the message id as the key of its data. A response
 * without recipients is treated as an empty list and shows just the heading.
 */
function Readers({ messageId }: { messageId: string }) {
  // These figures are fetched apart from the list, so they can be newer than the read count in the
  // row's subtitle.
  const stats = useServerData(messageId, () => messageService.getMessageStats(messageId));
  return (
    <View style={styles.readers}>
      <RowText weight="semiBold">Recipients</RowText>
      <Loaded from={stats} what="who has read it">
        {({ recipients = [] }) =>
          recipients.map(({ member_id, name, read_at, acknowledged_at }) => (
            <View key={member_id} style={styles.reader}>
              <RowText style={styles.fill}>{name}</RowText>
              {acknowledged_at ? (
                <StatusBadge label="Acknowledged" tone="success" />
              ) : (
                <StatusBadge label={read_at ? 'Read' : 'Not read'} tone={read_at ? 'neutral' : 'warning'} />
              )}
            </View>
          ))
        }
      </Loaded>
    </View>
  );
}

/**
 * In a reader's row the name takes the free width, which lines the status badges up at the right
 * edge.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  footer: { flexDirection: 'row', gap: 12, paddingTop: 12 },
  readers: { gap: 8, marginTop: 24 },
  reader: { flexDirection: 'row', alignItems: 'center', gap: 8 },
});
