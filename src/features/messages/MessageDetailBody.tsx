/*
 * Shows one received message in full, with the buttons to dismiss and acknowledge it. The same
 * header and footer are built once and placed in one of two frames: a sheet over the list, or a
 * scrolling pane beside it. The message itself is drawn by a separate component, which the list of
 * sent messages uses too. Nothing is loaded or stored here; each press goes to the parent through
 * a callback, and the changed message comes back as a prop.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Banner, Button, Card, Sheet } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { RowText } from '@/components/kit/LongList';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { jobLabel } from '@/lib/access/job-roles';
import { calendarYmd, formatCalendarYmd } from '@/lib/dates/calendar-date';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import { type StaffMessage, senderNameOf } from '@/lib/messages/staff-message';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { useThemeColor } from '@/theme/theme-store';
import { messageIcon } from './message-texts';

interface MessageDetailProps {
  message: StaffMessage;
  /** In the pane beside the list, not over it. */
  embedded?: boolean;
  /**
   * Disables both footer buttons while an action is under way, so that a second one cannot be
   * started from here. Closing stays possible.
   */
  isBusy: boolean;
  onClose(): void;
  onAcknowledge(): void;
  onDismiss(): void;
}

export function MessageDetailBody({
  message,
  embedded = false,
  isBusy,
  onClose,
  onAcknowledge,
  onDismiss,
}: MessageDetailProps) {
  const colors = useThemeColor();
  // Used only by the pane, but called before the early return for the sheet, because hooks must
  // run in the same order on every render.
  const paddingBottom = useTabBarSafePadding(16);
  // In the pane the button is a back arrow at the start of the row. In the sheet it is a cross,
  // and the reversed row moves it to the far end without changing the order of the elements.
  const header = (
    <View style={[styles.header, !embedded && styles.closeAtEnd]}>
      <IconButton
        icon={embedded ? 'arrow-back' : 'close'}
        label="Close"
        color={colors.neutralStrong}
        onPress={onClose}
      />
      <RowText role="heading" aria-level={2} variant="md" weight="semiBold" style={styles.fill}>
        Message
      </RowText>
    </View>
  );
  // Acknowledge is offered only while acknowledged_at is empty; Dismiss is there in both cases. In
  // the sheet the buttons share the full width, in the pane they keep their own width at the
  // right.
  const footer = (
    <View style={styles.footer}>
      <Button
        variant="outline"
        title="Dismiss"
        disabled={isBusy}
        onPress={onDismiss}
        style={!embedded && styles.fill}
      />
      {message.acknowledged_at ? null : (
        <Button title="Acknowledge" disabled={isBusy} onPress={onAcknowledge} style={!embedded && styles.fill} />
      )}
    </View>
  );
  if (!embedded) {
    return (
      <Sheet visible scroll label="Message" onClose={onClose} footer={footer}>
        {header}
        <MessageText message={message} />
      </Sheet>
    );
  }
  // The measured paddingBottom comes after styles.pane, and being the more specific property it
  // replaces the 16 of padding at the bottom edge only.
  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={[styles.pane, { paddingBottom }]}>
      {header}
      <Card style={styles.card}>
        <MessageText message={message} />
        {footer}
      </Card>
    </ScrollView>
  );
}

export function MessageText({ message }: { message: StaffMessage }) {
  const colors = useThemeColor();
  // Seeded with the message id, which the list rows also hand over as avatarSeed, so the colours
  // depend on the message and not on its sender.
  const avatar = getThemeAvatarPalette(message.id, colors.mode === 'dark');
  return (
    <View style={styles.message}>
      <View style={styles.top}>
        <View style={[styles.circle, { backgroundColor: avatar.background }]}>
          <Icon name={messageIcon(message)} size={22} color={avatar.foreground} />
        </View>
        <View style={styles.fill}>
          <AppText variant="lg" weight="bold" style={{ color: colors.neutralStrong }}>
            {message.subject}
          </AppText>
          <RowText tone="neutral" numberOfLines={2}>
            From: {senderNameOf(message)} ({jobLabel(message.sender_role)})
          </RowText>
          <RowText tone="neutral">{formatReportDateTime(message.created_at)}</RowText>
        </View>
      </View>
      {message.priority === 'urgent' ? <Banner tone="danger">This is an urgent message</Banner> : null}
      <AppText variant="md" selectable style={{ color: colors.neutralStrong }}>
        {message.body}
      </AppText>
      {message.acknowledged_at ? (
        <Banner tone="success">{`You acknowledged this on ${formatCalendarYmd(calendarYmd(new Date(message.acknowledged_at)))}`}</Banner>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  pane: { width: '100%', maxWidth: 720, alignSelf: 'center', gap: 8, padding: 16 },
  card: { gap: 12 },
  header: { flexDirection: 'row', alignItems: 'center' },
  closeAtEnd: { flexDirection: 'row-reverse' },
  message: { gap: 16 },
  top: { flexDirection: 'row', gap: 12 },
  circle: { width: 44, height: 44, borderRadius: 22, alignItems: 'center', justifyContent: 'center' },
  footer: { flexDirection: 'row', justifyContent: 'flex-end', gap: 12, paddingTop: 12 },
});
