/*
 * Draws one sheet for four sign-in changes and saves the chosen one. A table gives each change its
 * title, save function and messages, while the markup picks the inputs that this change needs.
 * What is typed sits in a single object, which goes whole to the save function; that function does
 * the checking and throws the words to show. Success is handed to the parent, failure stays in the
 * sheet for another try.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, NewPasswordFields, PasswordField, Sheet, TextField } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import type { AuthUser } from '@/lib/access/auth-user';
import { messageOr } from '@/lib/values/error-message';
import { PinField } from '../PinField';
import {
  addPassword,
  changeEmail,
  changePassword,
  EMPTY_FIELDS,
  identityOf,
  type SignInFields,
  savePin,
} from './profile-actions';

/**
 * The save functions share one call shape, fields and then user; those that need no user leave it
 * out. The failed text is the fallback for errors that messageOr finds no words in.
 */
const CHANGES = {
  pin: { title: 'Change PIN', save: savePin, done: 'PIN updated.', failed: 'Could not change the PIN.' },
  add: {
    title: 'Add email and password',
    save: addPassword,
    done: 'Email and password saved.',
    failed: 'Could not save the password.',
  },
  email: { title: 'Change email', save: changeEmail, done: 'Email updated.', failed: 'Could not change the email.' },
  password: {
    title: 'Change password',
    save: changePassword,
    done: 'Password updated.',
    failed: 'Could not change the password.',
  },
};

/**
 * Taken from the table's keys, so a new entry there is at once a change that can be opened.
 */
export type SignInChange = keyof typeof CHANGES;

interface SignInSheetProps {
  change: SignInChange;
  user: AuthUser;
  /**
   * Decides whether the current password is asked for. With a PIN change it is an alternative to
   * the current PIN, and the label says so.
   */
  hasPassword: boolean;
  onDone(message: string): void;
  onClose(): void;
}

/** Changes one of the ways in which the person signs in. */
export function SignInSheet({ change, user, hasPassword, onDone, onClose }: SignInSheetProps) {
  const { title, save, done, failed } = CHANGES[change];
  // Starting from the shared constant is fine as long as updates copy it, as the spread below
  // does.
  const [fields, setFields] = useState(EMPTY_FIELDS);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState('');
  // Builds the props that tie one input to its entry in the fields. The name must be a key of
  // SignInFields, so a misspelt one does not compile.
  const field = (name: keyof SignInFields) => ({
    value: fields[name],
    editable: !isBusy,
    // Works from the latest state rather than from this render's, so two inputs filled in at the
    // same moment do not wipe out each other's text.
    onChangeText: (text: string) => setFields((typed) => ({ ...typed, [name]: text })),
  });
  const submit = () => {
    setError('');
    setIsBusy(true);
    // Only failure ends the busy state. On success the parent's onDone takes the sheet away, so
    // the inputs stay locked until it is gone.
    save(fields, user).then(
      () => onDone(done),
      (failure) => {
        setError(messageOr(failure, failed));
        setIsBusy(false);
      },
    );
  };
  // The error sits in the footer beside the buttons, apart from the fields that scroll.
  const footer = (
    <>
      {error ? (
        <Banner tone="danger" style={styles.error}>
          {error}
        </Banner>
      ) : null}
      <SheetActions title="Save" loading={isBusy} onPress={submit} onCancel={onClose} />
    </>
  );
  return (
    <Sheet visible scroll title={title} onClose={() => isBusy || onClose()} footer={footer}>
      <View style={styles.fields}>
        {change === 'pin' || change === 'add' ? <PinField label="Current PIN" {...field('currentPin')} /> : null}
        {hasPassword ? (
          <PasswordField
            label={change === 'pin' ? 'Or your current password' : 'Current password'}
            autoComplete="current-password"
            showRule={false}
            {...field('currentPassword')}
          />
        ) : null}
        {change === 'pin' ? (
          <>
            <PinField label="New PIN" {...field('newPin')} />
            <PinField label="Confirm new PIN" {...field('repeatedPin')} />
          </>
        ) : null}
        {change === 'add' || change === 'email' ? (
          <TextField label="Email" inputMode="email" autoCapitalize="none" autoComplete="email" {...field('email')} />
        ) : null}
        {change === 'add' || change === 'password' ? (
          <NewPasswordFields
            passwordLabel="New password"
            identity={identityOf(user)}
            editable={!isBusy}
            password={fields.newPassword}
            confirm={fields.repeatedPassword}
            onPasswordChange={field('newPassword').onChangeText}
            onConfirmChange={field('repeatedPassword').onChangeText}
          />
        ) : null}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ fields: { gap: 12 }, error: { marginTop: 12 } });
