/*
 * Joins the inbox, the list of sent messages and the composer of one store in a single screen. The
 * inbox hook delivers the messages and the actions on them, and the chosen filter decides which
 * list fills the master side. Only the id of the open message is kept in state; the message is
 * looked up in the current inbox, so a reload updates the detail or closes it. The right to send
 * decides whether the composer, the Activity chip and its figure are offered.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useIsInFront, useServerData } from '@/components/data';
import { EmptyState, FilterChip } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { ReportScreenLayout, SlimMetricsRibbon } from '@/components/report';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit } from '@/components/split';
import type { StaffMessage } from '@/lib/messages/staff-message';
import { messageService } from '@/services/messages/message-service';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { useThemeColor } from '@/theme/theme-store';
import { ComposePanel } from './ComposePanel';
import { MessageDetailBody } from './MessageDetailBody';
import {
  inboxMark,
  inboxSubtitle,
  MESSAGES_EMPTY_DETAIL_COPY,
  MESSAGES_EMPTY_DETAIL_TITLE,
  MESSAGES_FILTER_CHIPS,
  MESSAGES_KPI_CHIPS,
  MESSAGES_SUBTITLE,
  MESSAGES_TITLE,
  type MessagesFilter,
  messageIcon,
} from './message-texts';
import { SentMessages } from './SentMessages';
import { countUnread, useInbox } from './use-inbox';

/** The outlet's announcements. Whoever leads its team also writes them, and sees under "Activity" who has read them. */
export function MessagesScreen() {
  const storeId = useAuthStore(openStoreIdOf);
  // The key remounts everything when the store changes. Filter, open message and a half-written
  // announcement therefore never carry over from one store to the next.
  return storeId ? <Messages key={storeId} storeId={storeId} /> : null;
}

function Messages({ storeId }: { storeId: string }) {
  const colors = useThemeColor();
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const isInFront = useIsInFront();
  // One permission governs both sides of sending: writing a message and seeing what has been sent.
  const maySend = usePermission(storeId).can('staff', 'read');
  const { inbox, isBusy, markRead, acknowledge, dismiss } = useInbox(storeId);
  const sent = useServerData(maySend ? storeId : null, () => messageService.getSentMessages(storeId));
  const [filter, setFilter] = useState<MessagesFilter>('all');
  const [openId, setOpenId] = useState<string | null>(null);
  const [isComposing, setIsComposing] = useState(false);

  const isOffered = ({ key }: { key: string }) => maySend || key !== 'activity';
  // Each count is undefined until its data has arrived. The keys have to match those of
  // MESSAGES_KPI_CHIPS, which are used to look them up.
  const counts = {
    messages: inbox.data?.length,
    unread: inbox.data && countUnread(inbox.data),
    activity: sent.data?.length,
  };
  // A missing count is shown as a dash, while 0 is shown as 0, because ?? lets it through. The
  // warning colour needs a count above zero: 3 unread are highlighted, 0 or a dash are not.
  const figures = MESSAGES_KPI_CHIPS.filter(isOffered).map((chip) => ({
    ...chip,
    value: String(counts[chip.key] ?? '–'),
    iconColor: colors.primary,
    valueColor: chip.key === 'unread' && counts.unread ? colors.warningStrong : undefined,
  }));
  // Undefined when nothing is open, and also when a reload no longer contains the message; the
  // detail then disappears without a call to close.
  const open = inbox.data?.find(({ id }) => id === openId);
  const close = () => setOpenId(null);
  // Changing between All and Unread keeps the open message. Activity closes it, since it belongs
  // to the inbox, and pressing Activity again loads the sent messages once more.
  const choose = (key: MessagesFilter) => {
    setFilter(key);
    if (key !== 'activity') return;
    close();
    // Nothing announces that somebody has read one.
    sent.retry();
  };
  // Closes after a dismissal only if dismiss resolves to true. When it fails, the message stays
  // open and can be tried again.
  const detail = open && (
    <MessageDetailBody
      message={open}
      embedded={isSplit}
      isBusy={isBusy}
      onClose={close}
      onAcknowledge={() => acknowledge(open.id)}
      onDismiss={async () => (await dismiss(open.id)) && close()}
    />
  );

  // The empty title looks at the unfiltered messages. With 4 messages, all read, Unread says that
  // everything has been read; with 0 it says there are none yet.
  const list =
    filter === 'activity' ? (
      <SentMessages storeId={storeId} sent={sent} />
    ) : (
      <Loaded from={inbox} what="your messages">
        {(messages) => (
          <Inbox
            // The one being read keeps its place.
            messages={filter === 'unread' ? messages.filter(({ id, read_at }) => !read_at || id === openId) : messages}
            emptyTitle={messages.length > 0 ? 'You have read everything' : 'No messages yet'}
            selectedId={isSplit ? openId : null}
            onOpen={(message) => {
              // Opening also marks as read. The id set here is what keeps the row in the Unread
              // list once the reload brings its read_at; it leaves that list when another message
              // is opened or this one is closed.
              setOpenId(message.id);
              markRead(message);
            }}
          />
        )}
      </Loaded>
    );
  // On a narrow screen the detail is a sheet, drawn next to the shell and only while useIsInFront
  // says so. The open id survives in the meantime, so the sheet returns with the screen.
  return (
    <ReportScreenLayout
      title={MESSAGES_TITLE}
      subtitle={MESSAGES_SUBTITLE}
      actions={
        maySend
          ? [
              {
                key: 'new',
                label: 'New message',
                icon: 'create-outline',
                primary: true,
                onPress: () => setIsComposing(true),
              },
            ]
          : []
      }
      headerExtension={
        <View style={styles.head}>
          <SlimMetricsRibbon items={figures} />
          <View style={styles.chips}>
            {MESSAGES_FILTER_CHIPS.filter(isOffered).map(({ key, label }) => (
              <FilterChip key={key} label={label} selected={key === filter} onPress={() => choose(key)} />
            ))}
          </View>
        </View>
      }
      scrollable={false}
    >
      <MasterDetailShell
        {...PATTERN_B}
        framed
        collapseWhenEmpty={filter === 'activity'}
        master={list}
        hasSelection={Boolean(open)}
        detail={detail}
        emptyDetail={
          <EmptyState
            icon="chatbubbles-outline"
            title={MESSAGES_EMPTY_DETAIL_TITLE}
            description={MESSAGES_EMPTY_DETAIL_COPY}
          />
        }
      />
      {!isSplit && isInFront ? detail : null}
      {isComposing ? (
        <ComposePanel
          storeId={storeId}
          onClose={() => setIsComposing(false)}
          onSent={() => {
            setIsComposing(false);
            // Brings the new message into the Activity list and its figure, which both read from
            // sent.
            sent.retry();
          }}
        />
      ) : null}
    </ReportScreenLayout>
  );
}

interface InboxProps {
  messages: readonly StaffMessage[];
  emptyTitle: string;
  /**
   * Null on a narrow screen, where no row is highlighted because the message covers the list.
   */
  selectedId: string | null;
  onOpen(message: StaffMessage): void;
}

function Inbox({ messages, emptyTitle, selectedId, onOpen }: InboxProps) {
  const paddingBottom = useTabBarSafePadding(16);
  return (
    <FlatList
      data={messages}
      keyboardShouldPersistTaps="handled"
      keyExtractor={({ id }) => id}
      contentContainerStyle={{ paddingBottom }}
      ListEmptyComponent={<EmptyState icon="chatbubbles-outline" title={emptyTitle} />}
      renderItem={({ item }) => {
        // The badge comes from the message alone, so a row changes its mark only when the inbox
        // delivers a changed message.
        const { label, tone } = inboxMark(item);
        return (
          <AvatarListRow
            title={item.subject}
            avatarSeed={item.id}
            avatarIcon={messageIcon(item)}
            subtitle={inboxSubtitle(item)}
            trailingBadge={label}
            badgeTone={tone}
            showChevron={false}
            selected={item.id === selectedId}
            onPress={() => onOpen(item)}
          />
        );
      }}
    />
  );
}

const styles = StyleSheet.create({
  head: { gap: 8 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
