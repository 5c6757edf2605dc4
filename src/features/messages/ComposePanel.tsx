/*
 * Collects the subject, text, priority and recipients of a staff announcement and sends it within
 * one store. The active colleagues are loaded first and start out all selected; the recipient
 * strip reports changes back, and the effective selection is worked out again on each render from
 * the members then loaded. Sending stays disabled until both texts hold something other than
 * blanks and somebody is selected. Success is passed on through onSent, which leaves closing to
 * the parent, while a failure keeps the panel and what was typed.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useLocalData } from '@/components/data';
import { useAttempt } from '@/components/data/use-attempt';
import { Button, FilterChip, Sheet, TextField } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { showError, showInfo } from '@/components/overlays/alerts';
import { LONGEST_SUBJECT, type MessagePriority } from '@/lib/messages/staff-message';
import { messageService } from '@/services/messages/message-service';
import { type StaffMember, staffService } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';
import { sentText } from './message-texts';
import { Recipients } from './Recipients';

/**
 * Declared as const so that each value stays a literal type and can go straight into setPriority.
 */
const PRIORITIES = [
  { value: 'normal', label: 'Normal', icon: undefined, tone: undefined },
  { value: 'high', label: 'High', icon: 'arrow-up', tone: 'warning' },
  { value: 'urgent', label: 'Urgent', icon: 'alert-circle', tone: 'danger' },
] as const;

interface ComposePanelProps {
  storeId: string;
  onClose(): void;
  onSent(): void;
}

/**
 * Leaves out the signed-in user and everyone whose status is not active. The user is read from the
 * store at the time of the call, so this is no hook and can run inside a loader.
 */
async function listColleagues(storeId: string): Promise<StaffMember[]> {
  const ownId = useAuthStore.getState().user?.id;
  try {
    return (await staffService.listMembers(storeId)).filter(
      ({ userId, status }) => userId !== ownId && status === 'active',
    );
  } catch (error) {
    console.error('[ComposeModal] Failed to load staff:', error);
    // Thrown again after logging, so that useLocalData gets the failure and not a list that is
    // undefined.
    throw error;
  }
}

export function ComposePanel({ storeId, onClose, onSent }: ComposePanelProps) {
  const staff = useLocalData(storeId, ['store_members'], () => listColleagues(storeId));
  const [subject, setSubject] = useState('');
  const [body, setBody] = useState('');
  const [priority, setPriority] = useState<MessagePriority>('normal');
  // Null means nobody has touched the selection yet, which is different from an empty array, where
  // everyone was deselected.
  const [chosen, setChosen] = useState<readonly string[] | null>(null);
  const [isSending, setIsSending] = useState(false);
  const attempt = useAttempt();

  const members = staff.data ?? [];
  const everybody = members.map(({ memberId }) => memberId);
  // Untouched, the selection follows the member list. Once touched, ids that have left the list
  // are dropped: chosen ['a', 'x'] with members a and b gives ['a']. An empty choice stays empty,
  // because ?? replaces only null and undefined.
  const selected = chosen?.filter((id) => everybody.includes(id)) ?? everybody;
  const isComplete = subject.trim() !== '' && body.trim() !== '' && selected.length > 0;

  async function send(): Promise<void> {
    const isEverybody = selected.length === everybody.length;
    const message = { storeId, type: 'announcement', subject: subject.trim(), body: body.trim(), priority };
    setIsSending(true);
    // A message to everybody carries an empty recipient list. An empty selection would look just
    // the same here, so the check on selected.length in isComplete must stay.
    const announcement = { ...message, recipientMemberIds: isEverybody ? [] : selected };
    await attempt((key) => messageService.createMessage(announcement, key)).then(
      () => {
        onSent();
        showInfo('Sent!', sentText(selected.length, isEverybody));
      },
      (error) => {
        console.error('[ComposeModal] Failed to send:', error);
        showError('Error', 'Failed to send message');
      },
    );
    // Reached after success and failure alike, since both handlers above settle the promise. After
    // a failure the button can be pressed again.
    setIsSending(false);
  }

  const footer = (
    <View style={styles.footer}>
      <Button variant="outline" title="Cancel" onPress={onClose} style={styles.fill} />
      <Button title="Send" disabled={!isComplete} loading={isSending} onPress={send} style={styles.fill} />
    </View>
  );
  return (
    <Sheet visible scroll title="New Message" onClose={onClose} footer={footer}>
      <View style={styles.form}>
        <Recipients members={members} isLoading={staff.status === 'loading'} selected={selected} onChange={setChosen} />
        <RowText weight="semiBold">Priority</RowText>
        <View style={styles.priorities}>
          {PRIORITIES.map(({ value, label, icon, tone }) => (
            <FilterChip
              key={value}
              label={label}
              iconName={icon}
              tone={tone}
              selected={value === priority}
              onPress={() => setPriority(value)}
            />
          ))}
        </View>
        <TextField
          accessibilityLabel="Subject"
          placeholder="Subject"
          maxLength={LONGEST_SUBJECT}
          value={subject}
          onChangeText={setSubject}
        />
        <TextField
          accessibilityLabel="Message"
          placeholder="Write your message…"
          multiline
          value={body}
          onChangeText={setBody}
          inputStyle={styles.body}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  form: { gap: 12 },
  priorities: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  body: { minHeight: 112, paddingVertical: 12, textAlignVertical: 'top' },
  footer: { flexDirection: 'row', gap: 12, paddingTop: 12 },
});
