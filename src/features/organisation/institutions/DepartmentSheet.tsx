/*
 * Edits one department's delivery days and SMS texts, and sends an SMS to its customers in two
 * steps. The draft belongs to the parent: each edit goes out whole through onDraft, and onSave
 * asks the parent to store it. A send starts with prepare, which fetches the recipients, settles
 * the send id and opens RecipientsSheet; send then submits the recipients picked there. The
 * unanswered map also comes from the parent, so it outlives the sheet and lets an unconfirmed send
 * be repeated under the same id.
 */
import { type RefObject, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { useServerData } from '@/components/data';
import { Button, KIT_RADIUS, Sheet, TextField } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { ApiError } from '@/lib/api/api-error';
import { formatAssignedDates } from '@/lib/customers/departments';
import {
  DEFAULT_SMS_TEXT,
  type DepartmentDraft,
  LONGEST_SMS,
  SMS_SLOT_KEYS,
  type SmsSlotKey,
} from '@/lib/customers/institution-settings';
import { newId } from '@/lib/ids';
import { messageOr } from '@/lib/values/error-message';
import {
  type BuyerDepartment,
  listSmsSends,
  type RecipientReview,
  reviewRecipients,
  sendDepartmentSms,
} from '@/services/customers/institution-desk';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { RecipientsSheet } from './RecipientsSheet';
import { SmsHistory } from './SmsHistory';

/**
 * The days of a month as numbers: index 0 gives 1 and index 30 gives 31.
 */
const DAYS = Array.from({ length: 31 }, (_, at) => at + 1);

/** Sends whose answer never came, by department: opened again, one goes on under its id and reaches nobody twice. */
export type UnansweredSends = Map<string, { about: string; id: string }>;

interface DepartmentSheetProps {
  department: BuyerDepartment;
  /** "Department" or "Branch". */
  label: string;
  draft: DepartmentDraft;
  onDraft(draft: DepartmentDraft): void;
  /**
   * A ref, so writing to it causes no redraw; it is read when a review is prepared.
   */
  unanswered: RefObject<UnansweredSends>;
  isSaving: boolean;
  onSave(): void;
  onClose(): void;
}

/** When a department gets its deliveries, and what it is written. */
export function DepartmentSheet(props: DepartmentSheetProps) {
  const { department, label, draft, onDraft, unanswered, isSaving, onSave, onClose } = props;
  const colors = useThemeColor();
  // The department id in the key keeps one department's history apart from another's.
  const sends = useServerData(`department-sms:${department.id}`, () => listSmsSends(department));
  const [preparing, setPreparing] = useState<SmsSlotKey | null>(null);
  // While this is set, the recipients sheet is open. It holds the slot, message and send id as
  // they were when prepared, so what is sent is what was reviewed, whatever happens to the draft
  // afterwards.
  const [review, setReview] = useState<(RecipientReview & { slot: SmsSlotKey; sendId: string }) | null>(null);

  async function prepare(slot: SmsSlotKey) {
    // The text comes from the draft, so edits that aren't saved yet are sent as well. A slot
    // holding only spaces counts as blank and takes the default text.
    const message = draft[slot].trim() || DEFAULT_SMS_TEXT;
    // Slot and text together tell one send from another; the recipients play no part. The catch in
    // send builds the same kind of string from the review's message, and the two must match for a
    // kept id to be found again.
    const about = JSON.stringify([slot, message]);
    setPreparing(slot);
    try {
      const found = await reviewRecipients(department, message);
      const kept = unanswered.current.get(department.id);
      // If slot 1's "Order by noon" went unanswered, preparing that same text in that slot again
      // takes up the kept id. Changing a letter, or using the other slot's button, gives a new id,
      // because that is a different message.
      const sendId = kept?.about === about ? kept.id : newId();
      setReview({ ...found, slot, sendId });
    } catch (error) {
      showAlert('Error', messageOr(error, 'Failed to prepare the recipients.'));
    }
    setPreparing(null);
  }

  // Works only from the review it is given, not from the current draft.
  async function send({ slot, sendId, message }: NonNullable<typeof review>, recipientIds: readonly string[]) {
    try {
      const about = { id: sendId, slot_key: slot, message, recipient_ids: recipientIds };
      const { submitted_count: count } = await sendDepartmentSms(department, about);
      // The answer has come, so the id is used up: sending the same text again later counts as a
      // new send.
      unanswered.current.delete(department.id);
      setReview(null);
      showSuccessToast(`Message sent to ${count} ${count === 1 ? 'customer' : 'customers'}`);
    } catch (error) {
      // A server that failed may have sent it all the same.
      const isRefused = error instanceof ApiError && (error.statusCode ?? 500) < 500;
      // A status below 500 is a definite refusal, so the id is given up. Everything else is kept
      // as unanswered: a 503, an ApiError without a status (counted as 500), or an error of
      // another kind such as a lost connection. The map has one entry per department, so a newer
      // unanswered send replaces an older one.
      if (isRefused) unanswered.current.delete(department.id);
      else unanswered.current.set(department.id, { about: JSON.stringify([slot, message]), id: sendId });
      // The review stays open after a failure, so trying again from there goes out under the same
      // sendId.
      showAlert('Error', messageOr(error, 'Failed to send the message.'));
    }
    // Runs after success and failure alike, since a send that seemed to fail may still have
    // reached the history.
    sends.retry();
  }

  // Keeps the days in ascending order: with [5, 20], pressing 12 gives [5, 12, 20], and pressing
  // it again brings back [5, 20]. The comparison function is needed because a plain sort compares
  // as text and would put 10 before 9. Spreading first makes a new array, so sort doesn't reorder
  // the one in the current draft.
  const toggleDay = (day: number) =>
    onDraft({
      ...draft,
      assigned_dates: draft.assigned_dates.includes(day)
        ? draft.assigned_dates.filter((one) => one !== day)
        : [...draft.assigned_dates, day].sort((a, b) => a - b),
    });

  const footer = (
    <View style={styles.footer}>
      <Button variant="outline" title="Close" onPress={onClose} style={styles.grows} />
      <Button title="Save" loading={isSaving} onPress={onSave} style={styles.grows} />
    </View>
  );
  // The recipients sheet is a sibling of the department sheet, so closing the review leaves the
  // department open behind it.
  return (
    <>
      <Sheet visible scroll title={department.name} onClose={onClose} footer={footer} style={styles.sheet}>
        <View style={styles.body}>
          <View style={styles.part}>
            <SectionHeading inCard level={3}>
              Delivery days
            </SectionHeading>
            <Hint>
              {formatAssignedDates(draft.assigned_dates) ??
                `No delivery dates configured for this ${label.toLowerCase()}.`}
            </Hint>
            <View role="group" aria-label="Delivery days" style={styles.days}>
              {DAYS.map((day) => {
                const isChosen = draft.assigned_dates.includes(day);
                return (
                  <Pressable
                    key={day}
                    role="checkbox"
                    accessibilityLabel={`Day ${day}`}
                    accessibilityState={{ checked: isChosen }}
                    hitSlop={2}
                    onPress={() => toggleDay(day)}
                    style={({ pressed }) => [
                      styles.day,
                      { borderColor: isChosen ? colors.primary : colors.surfaceBorder },
                      isChosen && { backgroundColor: colors.primary },
                      pressed && styles.pressed,
                    ]}
                  >
                    <Label variant="sm" style={isChosen && { color: colors.primaryOnSurface }}>
                      {day}
                    </Label>
                  </Pressable>
                );
              })}
            </View>
          </View>
          {SMS_SLOT_KEYS.map((slot, at) => (
            <View key={slot} style={styles.part}>
              <SectionHeading inCard level={3}>{`SMS Slot ${at + 1}`}</SectionHeading>
              <TextField
                accessibilityLabel={`SMS Slot ${at + 1}`}
                placeholder={DEFAULT_SMS_TEXT}
                multiline
                numberOfLines={3}
                maxLength={LONGEST_SMS}
                value={draft[slot]}
                onChangeText={(text) => onDraft({ ...draft, [slot]: text })}
              />
              <Button
                variant="outline"
                size="sm"
                title="Review Recipients"
                accessibilityLabel={`Review recipients for SMS slot ${at + 1}`}
                icon={<Icon name="paper-plane-outline" size={16} color={colors.primary} />}
                loading={preparing === slot}
                onPress={() => void prepare(slot)}
                style={styles.review}
              />
            </View>
          ))}
          <View style={styles.part}>
            <SectionHeading inCard level={3}>
              SMS history
            </SectionHeading>
            <SmsHistory department={department} sends={sends} />
          </View>
        </View>
      </Sheet>
      {review ? (
        <RecipientsSheet
          review={review}
          onSend={(recipientIds) => send(review, recipientIds)}
          onClose={() => setReview(null)}
        />
      ) : null}
    </>
  );
}

/**
 * With a hitSlop of 2 on each side, a day can be touched over 40 + 2 + 2 = 44 points. The gap of 4
 * between days is just the two slops that meet there, so neighbouring touch areas don't overlap;
 * change the three numbers together.
 */
const DAY = 40;

const styles = StyleSheet.create({
  sheet: { maxWidth: 640 },
  body: { gap: 24 },
  part: { gap: 8 },
  days: { flexDirection: 'row', flexWrap: 'wrap', gap: 4 },
  day: {
    width: DAY,
    height: DAY,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  review: { alignSelf: 'flex-end' },
  footer: { flexDirection: 'row', gap: 12, marginTop: 16 },
  grows: { flexGrow: 1, flexBasis: 120 },
  pressed: { opacity: OPACITY.pressed },
});
