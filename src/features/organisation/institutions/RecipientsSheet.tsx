/*
 * Lets somebody read a prepared message and choose who receives it before it is sent. The review
 * brings the text, the eligible people and the skipped ones; the eligible start out ticked, and
 * the ids still ticked go to onSend. The skipped are listed with their reason and can't be ticked.
 * The sending itself and the closing afterwards belong to the caller, as this component only waits
 * for the promise.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Button, Card, EmptyState, Sheet } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint, Label } from '@/components/kit/Words';
import type { RecipientReview } from '@/services/customers/institution-desk';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface RecipientsSheetProps {
  review: RecipientReview;
  /**
   * Must settle when the sending is over, because the busy state of the button follows this
   * promise.
   */
  onSend(recipientIds: readonly string[]): Promise<void>;
  onClose(): void;
}

const nameOf = ({ name }: { name: string | null }) => name?.trim() || 'Unnamed customer';

/** Who gets a message, before it goes out. */
export function RecipientsSheet({ review, onSend, onClose }: RecipientsSheetProps) {
  const { department_name: departmentName, message, recipients, skipped } = review;
  const colors = useThemeColor();
  // Read from the review on the first render only. A different review given to the same mounted
  // sheet would leave the earlier ids ticked, so a caller with a new review has to mount the sheet
  // afresh.
  const [selectedIds, setSelectedIds] = useState<readonly string[]>(recipients.map(({ id }) => id));
  // The send is handed to run as a function and not called directly, so that run can decide when
  // it starts and isSending can drive the loading state of the button.
  const [isSending, run] = useOneAtATime();
  // Comparing counts is enough, because the ids come from recipients alone and toggle never adds
  // one twice. With three people, 3 ticked offers "Clear All" and 2 offers "Select All".
  const isAll = selectedIds.length === recipients.length;
  // Works on the latest state, so two quick presses both count. A person ticked again goes to the
  // end: from a, b, c, pressing b twice gives a, c and then a, c, b. The order of the ids is
  // therefore not that of the list.
  const toggle = (id: string) =>
    setSelectedIds((before) => (before.includes(id) ? before.filter((one) => one !== id) : [...before, id]));
  return (
    <Sheet
      visible
      scroll
      title={departmentName || 'Recipients'}
      onClose={onClose}
      style={styles.sheet}
      footer={
        <SheetActions
          title="Send Selected"
          icon={<Icon name="paper-plane-outline" size={18} color={colors.primaryOnSurface} />}
          disabled={selectedIds.length === 0}
          loading={isSending}
          onPress={() => void run(() => onSend(selectedIds))}
          onCancel={onClose}
        />
      }
    >
      <View style={styles.body}>
        <Hint>Review prepared messages before sending.</Hint>
        <Card style={styles.message}>
          <SectionHeading inCard level={3}>
            Prepared Message
          </SectionHeading>
          <Label weight="regular">{message}</Label>
        </Card>
        <View style={styles.line}>
          <View style={styles.grows}>
            <SectionHeading inCard level={3}>
              Eligible Recipients
            </SectionHeading>
            <Hint>{`${selectedIds.length} of ${recipients.length} selected.`}</Hint>
          </View>
          <Button
            variant="ghost"
            size="sm"
            title={isAll ? 'Clear All' : 'Select All'}
            onPress={() => setSelectedIds(isAll ? [] : recipients.map(({ id }) => id))}
          />
        </View>
        {recipients.length === 0 ? (
          <EmptyState
            icon="people-outline"
            title="No eligible recipients"
            description="This message has no customers ready to receive it yet."
          />
        ) : (
          recipients.map((person) => {
            // One value feeds both the state told to a screen reader and the icon, so the two
            // can't disagree.
            const isSelected = selectedIds.includes(person.id);
            return (
              <Pressable
                key={person.id}
                role="checkbox"
                accessibilityLabel={nameOf(person)}
                accessibilityState={{ checked: isSelected }}
                onPress={() => toggle(person.id)}
                style={styles.row}
              >
                <View style={styles.grows}>
                  <Label>{nameOf(person)}</Label>
                  <Hint>{person.phone?.trim() || person.normalized_phone}</Hint>
                </View>
                <Icon
                  name={isSelected ? 'checkmark-circle' : 'ellipse-outline'}
                  size={22}
                  color={isSelected ? colors.primary : colors.neutral}
                />
              </Pressable>
            );
          })
        )}
        {skipped.length > 0 ? (
          <SectionHeading inCard level={3}>
            Skipped
          </SectionHeading>
        ) : null}
        {skipped.map((person) => (
          <View key={person.id} style={styles.row}>
            <View style={styles.grows}>
              <Label>{nameOf(person)}</Label>
              <Hint>{person.reason || person.phone || person.normalized_phone}</Hint>
            </View>
            <Icon name="alert-circle-outline" size={22} color={colors.warningStrong} />
          </View>
        ))}
      </View>
    </Sheet>
  );
}

/**
 * The zero minWidth lets a long name shrink inside its row and not push the icon or button out.
 * The negative outlineOffset draws the focus outline inside the row, where the edge of the
 * scrolling sheet doesn't cut it.
 */
const styles = StyleSheet.create({
  sheet: { maxWidth: 560 },
  body: { gap: 12 },
  message: { gap: 8 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: TOUCH_TARGET, outlineOffset: -3 },
  grows: { flex: 1, minWidth: 0 },
});
