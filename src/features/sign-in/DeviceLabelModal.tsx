/*
 * Asks for a device name in a sheet and hands the trimmed text to the caller. The sheet's outer
 * part decides whether the form exists, the form holds the typed text, and progress and errors
 * come in from the caller.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet, TextField } from '@/components/kit';

interface DeviceLabelModalProps {
  visible: boolean;
  isSubmitting: boolean;
  errorMessage: string | null;
  /** The name that the device has now. */
  initialLabel?: string | null;
  cancelLabel: string;
  confirmLabel: string;
  onDismiss: () => void;
  onSubmit: (label: string) => void;
}

/** Asks what the people here call this device, so that its owner tells it from the others. */
export function DeviceLabelModal({ visible, onDismiss, ...form }: DeviceLabelModalProps) {
  // The form is mounted only while visible, so each opening starts again from initialLabel and
  // forgets abandoned typing.
  return (
    <Sheet scroll visible={visible} onClose={onDismiss} title="Name this device">
      {visible ? <LabelForm {...form} onDismiss={onDismiss} /> : null}
    </Sheet>
  );
}

function LabelForm(props: Omit<DeviceLabelModalProps, 'visible'>) {
  const { isSubmitting, errorMessage, initialLabel, cancelLabel, confirmLabel, onDismiss, onSubmit } = props;
  // The starting name is read once, at mounting; a later change of it doesn't overwrite what is
  // being typed.
  const [label, setLabel] = useState(initialLabel ?? '');
  const trimmed = label.trim();
  // Enter in the field doesn't pass through the disabled button, so blank text is stopped here
  // too. '  Front till ' is sent as 'Front till'.
  const submit = () => {
    if (trimmed) onSubmit(trimmed);
  };
  return (
    <View style={styles.form}>
      <TextField
        autoFocus
        label="Name"
        placeholder="Front till"
        value={label}
        onChangeText={setLabel}
        maxLength={40}
        editable={!isSubmitting}
        error={errorMessage ?? undefined}
        onSubmitEditing={submit}
      />
      <Button fullWidth size="lg" title={confirmLabel} disabled={!trimmed} loading={isSubmitting} onPress={submit} />
      <Button fullWidth variant="ghost" title={cancelLabel} disabled={isSubmitting} onPress={onDismiss} />
    </View>
  );
}

const styles = StyleSheet.create({ form: { gap: 12 } });
