/*
 * Lets a person replace their passcode in a sheet. The outer component holds the saving flag, and
 * the form inside holds the typed digits and runs the save. A save checks the new passcode, then
 * its repeat, and only then calls changePasscodeAndSyncLocal. Nothing here closes the sheet after
 * a success: that is left to onSuccess.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Banner, Button, Sheet, TextField } from '@/components/kit';
import { digitsOnlyPasscode, NEW_PASSCODE_RULE, newPasscodeError } from '@/lib/access/passcode-rules';
import { messageOr } from '@/lib/values/error-message';
import { changePasscodeAndSyncLocal } from '@/services/access/offline-passcode';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export interface ChangePasscodeModalProps {
  visible: boolean;
  onClose: () => void;
  /** Called once the new passcode is saved. */
  onSuccess: () => void;
  /** The passcode that was just typed, so that nobody has to type it again. */
  currentPasscode?: string | null;
  /**
   * Leaves out the field for the current passcode and sends currentPasscode instead. Without this
   * flag currentPasscode is not used at all.
   */
  hideCurrentPasscode?: boolean;
  /** "required": the person doesn't get on without it. */
  mode?: 'required' | 'optional';
}

export function ChangePasscodeModal({ visible, ...form }: ChangePasscodeModalProps) {
  const { mode = 'required', onClose } = form;
  // Held above the form because closing the sheet depends on it too.
  const [isSaving, setIsSaving] = useState(false);
  return (
    <Sheet
      scroll
      visible={visible}
      onClose={() => {
        // A dismissal during a save is dropped, not put off. Otherwise the form would go away
        // together with the place where a failure is shown.
        if (!isSaving) onClose();
      }}
      title={mode === 'required' ? 'Choose a new passcode' : 'Change passcode'}
    >
      {visible ? <PasscodeForm {...form} mode={mode} isSaving={isSaving} setIsSaving={setIsSaving} /> : null}
    </Sheet>
  );
}

interface PasscodeFormProps extends Omit<ChangePasscodeModalProps, 'visible'> {
  isSaving: boolean;
  setIsSaving: (isSaving: boolean) => void;
}

/**
 * Mounted only while the sheet is visible, so closing forgets the typed digits and the next
 * opening starts with empty fields.
 */
function PasscodeForm(props: PasscodeFormProps) {
  const { onClose, onSuccess, currentPasscode, hideCurrentPasscode, mode, isSaving, setIsSaving } = props;
  const colors = useThemeColor();
  const [current, setCurrent] = useState('');
  const [next, setNext] = useState('');
  const [repeated, setRepeated] = useState('');
  // With a field, the message stands at that field. Without one, as after a failed save, it stands
  // in a banner above the fields.
  const [problem, setProblem] = useState<{ field?: 'next' | 'repeated'; message: string } | null>(null);

  const save = async () => {
    const nextError = newPasscodeError(next);
    if (nextError) return setProblem({ field: 'next', message: nextError });
    // If 482915 passes the rule and 482951 is the repeat, it ends here: the second field gets the
    // message and nothing is sent.
    if (repeated !== next) return setProblem({ field: 'repeated', message: 'Passcodes do not match.' });
    setProblem(null);
    setIsSaving(true);
    try {
      await changePasscodeAndSyncLocal({
        currentPasscode: hideCurrentPasscode ? (currentPasscode ?? '') : current,
        newPasscode: next,
      });
      onSuccess();
    } catch (error) {
      setProblem({ message: messageOr(error, 'Could not change the passcode.') });
    } finally {
      // Runs after success and failure alike, so the fields can be edited again. After a failure
      // they still hold what was typed.
      setIsSaving(false);
    }
  };

  const field = (label: string, value: string, onChange: (passcode: string) => void) => ({
    label,
    value,
    // Filtered before it reaches the state, so save compares and sends exactly what the field
    // holds.
    onChangeText: (text: string) => onChange(digitsOnlyPasscode(text)),
    inputMode: 'numeric' as const,
    secureTextEntry: true,
    autoComplete: 'off' as const,
    editable: !isSaving,
    // Enter saves from whichever field has the focus. A half-filled form is stopped by the checks
    // in save.
    onSubmitEditing: () => void save(),
  });
  const errorOf = (name: 'next' | 'repeated') => (problem?.field === name ? problem.message : undefined);
  return (
    <View style={styles.form}>
      <Text style={[styles.text, { color: colors.neutral }]}>
        {mode === 'required' ? 'Your passcode has to be changed before you go on. ' : ''}
        {NEW_PASSCODE_RULE}
      </Text>
      {problem && !problem.field ? <Banner tone="danger">{problem.message}</Banner> : null}
      {hideCurrentPasscode ? null : <TextField {...field('Current passcode', current, setCurrent)} />}
      <TextField autoFocus {...field('New passcode', next, setNext)} error={errorOf('next')} />
      <TextField {...field('Repeat new passcode', repeated, setRepeated)} error={errorOf('repeated')} />
      <Button fullWidth size="lg" title="Save passcode" loading={isSaving} onPress={() => void save()} />
      <Button fullWidth variant="ghost" title="Not now" disabled={isSaving} onPress={onClose} />
    </View>
  );
}

const styles = StyleSheet.create({
  form: { gap: 16 },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22 },
});
