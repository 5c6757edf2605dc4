/*
 * Asks for an outlet's name and a reason before it is closed, or before a requested closing is
 * cancelled. The outer component mounts the form only while visible, so closing it discards what
 * was typed. The form keeps its three fields itself and hands them over together through
 * onConfirm; the request and the busy flag belong to the parent.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button, Sheet, TextField } from '@/components/kit';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Counted after trimming; the field's label names the same number and has to change with it.
 */
const LEAST_REASON = 8;
/** Time to deliver what was paid for. */
const DAYS_UNTIL_REMOVAL = 14;

/**
 * Applied to both the typed and the real name, so " osu shop " matches "Osu Shop". Spaces inside
 * the name still count.
 */
const plain = (name: string) => name.trim().toLowerCase();
/**
 * The first ten characters of the ISO text are the day in UTC. Counting 14 days on, the 20th of
 * March gives the 3rd of April.
 */
const defaultDay = () => addCalendarDay(new Date().toISOString().slice(0, 10), DAYS_UNTIL_REMOVAL);

/**
 * The texts are passed on as typed, with outer spaces and capitals kept, though the check ignores
 * them.
 */
export interface CloseOutletAnswer {
  typedStoreName: string;
  reason: string;
  /** "YYYY-MM-DD" */
  removeBy: string;
}

interface CloseOutletModalProps {
  visible: boolean;
  storeName: string;
  /**
   * Decides the wording and whether the remove-by field is shown. With "cancel" the answer still
   * carries a removeBy, which is the default day.
   */
  mode?: 'request' | 'cancel';
  busy?: boolean;
  onClose: () => void;
  onConfirm: (answer: CloseOutletAnswer) => void;
}

/** Nobody closes an outlet by a slip: its name and a reason are typed first. */
export function CloseOutletModal(props: CloseOutletModalProps) {
  // Each opening begins empty.
  return props.visible ? <CloseOutletForm {...props} /> : null;
}

function CloseOutletForm({ storeName, mode = 'request', busy = false, onClose, onConfirm }: CloseOutletModalProps) {
  const colors = useThemeColor();
  const [typedStoreName, setTypedStoreName] = useState('');
  const [reason, setReason] = useState('');
  // The function itself is passed, so the day is worked out once when the form mounts and not on
  // each render.
  const [removeBy, setRemoveBy] = useState(defaultDay);
  const isRequest = mode === 'request';
  // Both have to hold. "moving  " has 8 characters but only 6 after trimming, so it isn't enough.
  const isValid = plain(typedStoreName) === plain(storeName) && reason.trim().length >= LEAST_REASON;
  // Used by the sheet and by "Back", so neither can dismiss the form while the request is running.
  const close = () => {
    if (!busy) onClose();
  };
  return (
    <Sheet
      visible
      scroll
      onClose={close}
      title={isRequest ? `Close “${storeName}”?` : `Cancel close for “${storeName}”?`}
      footer={
        <View style={styles.buttons}>
          <Button title="Back" variant="secondary" disabled={busy} onPress={close} style={styles.button} />
          <Button
            title={busy ? 'Working…' : isRequest ? 'Request close' : 'Cancel close'}
            variant="danger"
            icon={<Icon name="power-outline" size={16} color={colors.primaryOnSurface} />}
            disabled={!isValid || busy}
            onPress={() => onConfirm({ typedStoreName, reason, removeBy })}
            style={styles.button}
          />
        </View>
      }
    >
      <View style={styles.fields}>
        <Text style={[styles.text, { color: colors.neutral }]}>
          {isRequest
            ? 'This unlists the store and stops new selling. Paid orders can still be fulfilled. Archive waits until the remove-by date and blockers are clear. Type the store name to confirm; capitalization does not matter.'
            : 'Cancel restores marketplace listing and new selling if they were on before the close request. Type the store name (capitalization does not matter) and a reason.'}
        </Text>
        <TextField
          label="Store name"
          placeholder={storeName}
          autoCapitalize="none"
          editable={!busy}
          value={typedStoreName}
          onChangeText={setTypedStoreName}
        />
        <TextField
          label="Reason (8+ characters)"
          placeholder="Why this outlet is closing"
          multiline
          editable={!busy}
          value={reason}
          onChangeText={setReason}
        />
        {isRequest ? (
          <TextField
            label="Remove by"
            placeholder="YYYY-MM-DD"
            editable={!busy}
            value={removeBy}
            onChangeText={setRemoveBy}
          />
        ) : null}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  text: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  fields: { gap: 12 },
  buttons: { flexDirection: 'row', gap: 12, marginTop: 16 },
  button: { flex: 1 },
});
