/*
 * Holds the cards that make up the profile page. Most share one frame with a heading and an
 * optional action beside it. The sign-in card keeps no state: it draws what the password status
 * allows and reports taps to its parent. The name card is a small form of its own that saves
 * through saveName, and the device card reads its id on the device and keeps its details folded
 * away at first.
 */
import { type ReactNode, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { STORE_PASSWORD_HINT } from '@/components/account/ForgotPasswordPanel';
import { useLocalData } from '@/components/data';
import { Banner, Button, Card, KIT_RADIUS, TextField } from '@/components/kit';
import { ThemeToggle } from '@/components/kit/ThemeToggle';
import { Hint, Label } from '@/components/kit/Words';
import { showSuccessToast } from '@/components/overlays/toast';
import type { AuthUser } from '@/lib/access/auth-user';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { messageOr } from '@/lib/values/error-message';
import type { PasswordStatus } from '@/services/access/auth/identity';
import { useThemeColor } from '@/theme/theme-store';
import { saveName } from './profile-actions';
import type { SignInChange } from './SignInSheet';

/**
 * The action shares the heading's line and wraps below it where the width runs out. The children
 * follow in the same card.
 */
function Section({ title, action, children }: { title: string; action?: ReactNode; children: ReactNode }) {
  return (
    <Card style={styles.section}>
      <View style={styles.line}>
        <Label role="heading" aria-level={2} variant="lg" style={styles.rest}>
          {title}
        </Label>
        {action}
      </View>
      {children}
    </Card>
  );
}

export function ProfileHeader({ name, phone }: { name: string; phone: string }) {
  const colors = useThemeColor();
  // The filter drops the empty pieces that spaces at either end leave behind. Two words at most
  // are kept, so "Ama Serwaa Mensah" gives "AS", and a name with no words falls back to "U".
  // Destructuring takes a whole character, so a letter outside the basic range is not cut in half.
  const words = name.split(/\s+/).filter(Boolean).slice(0, 2);
  return (
    <Card style={styles.line}>
      <View style={[styles.avatar, { backgroundColor: colors.primarySoft }]}>
        <Label variant="lg" style={{ color: colors.primary }}>
          {words.map(([first = '']) => first.toUpperCase()).join('') || 'U'}
        </Label>
      </View>
      <View style={styles.rest}>
        <Label variant="lg">{name}</Label>
        <Hint>{phone || 'No phone on file'}</Hint>
      </View>
    </Card>
  );
}

/**
 * Keeps two copies of the name: opened is the one last saved, typed is what the inputs show.
 * Saving compares them, so only a real difference is sent. Both are read from the user once, at
 * mounting; the key in ProfileScreen brings a fresh start for another person.
 */
export function PersonalDetailsSection({ user }: { user: AuthUser }) {
  const [opened, setOpened] = useState({ firstName: user.first_name ?? '', lastName: user.last_name ?? '' });
  const [typed, setTyped] = useState(opened);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState('');
  const save = async () => {
    setError('');
    setIsSaving(true);
    // Both outcomes are handled inside then, so this await does not reject and the busy state
    // below is lifted after failure as well.
    await saveName(opened, typed).then(
      () => {
        // This is the name as it stood when Save was pressed. Letters typed while the request ran
        // are not in it, so they still count as a change next time.
        setOpened(typed);
        showSuccessToast('Name saved.');
      },
      (failure) => setError(messageOr(failure, 'Could not save your name.')),
    );
    // Runs after either outcome, so a failed save can be tried again.
    setIsSaving(false);
  };
  return (
    <Section title="Personal details">
      <TextField
        label="First name"
        autoComplete="given-name"
        value={typed.firstName}
        onChangeText={(firstName) => setTyped({ ...typed, firstName })}
      />
      <TextField
        label="Last name"
        autoComplete="family-name"
        value={typed.lastName}
        onChangeText={(lastName) => setTyped({ ...typed, lastName })}
      />
      {error ? <Banner tone="danger">{error}</Banner> : null}
      <Button title="Save name" loading={isSaving} onPress={save} />
    </Section>
  );
}

interface SignInMethodsProps {
  user: AuthUser;
  /** Undefined while it is being asked for. */
  status: PasswordStatus | undefined;
  /**
   * Takes the sheet's own change names, and 'forgot' for the reset, which is a separate panel in
   * the parent.
   */
  onOpen(sheet: SignInChange | 'forgot'): void;
}

/**
 * The PIN row is there whatever the status, while the email part has four faces: a spinner while
 * undefined, a request to connect for 'unknown', Add for 'none', and the three password actions
 * for 'set'. Add and Change are thus not offered before it is known which of them applies.
 */
export function SignInMethodsSection({ user, status, onOpen }: SignInMethodsProps) {
  return (
    <Section title="Sign-in methods">
      <View style={styles.line}>
        <View style={styles.rest}>
          <Label>Phone and PIN</Label>
          <Hint>{user.phone || 'Phone on this account'}</Hint>
        </View>
        <Button title="Change PIN" variant="secondary" onPress={() => onOpen('pin')} />
      </View>
      <View>
        <Label>Email and password</Label>
        <Hint>{STORE_PASSWORD_HINT}</Hint>
      </View>
      {status === undefined ? <ActivityIndicator accessibilityLabel="Loading" style={styles.waiting} /> : null}
      {status === 'unknown' ? <Banner title="Connect to manage" /> : null}
      {status === 'none' ? (
        <View style={styles.line}>
          <Label weight="regular" style={styles.rest}>
            Not set up
          </Label>
          <Button title="Add" variant="secondary" onPress={() => onOpen('add')} />
        </View>
      ) : null}
      {status === 'set' ? (
        <>
          <Label weight="regular">{user.email || 'Email on this account'}</Label>
          <View style={styles.line}>
            <Button title="Change email" variant="secondary" onPress={() => onOpen('email')} />
            <Button title="Change password" variant="secondary" onPress={() => onOpen('password')} />
            <Button title="Forgot password" variant="ghost" onPress={() => onOpen('forgot')} />
          </View>
        </>
      ) : null}
    </Section>
  );
}

/**
 * Not built on Section, because the hint belongs under the heading and the toggle beside both.
 */
export const ThemeSection = () => (
  <Card style={styles.line}>
    <View style={styles.rest}>
      <Label role="heading" aria-level={2} variant="lg">
        Dark theme
      </Label>
      <Hint>Only on this device</Hint>
    </View>
    <ThemeToggle />
  </Card>
);

export function DeviceDetailsSection({ user }: { user: AuthUser }) {
  const [isShown, setIsShown] = useState(false);
  // Read as soon as the card mounts, not when the details are opened. Until the id arrives it is
  // undefined and its row would say "N/A".
  const { data: deviceId } = useLocalData('device-id', [], getOrCreateDeviceId);
  // The keys serve as labels and the rows keep this order. Username needs no quotes, being a
  // single word.
  const details = Object.entries({ 'User ID': user.id, 'Device ID': deviceId, Username: user.username });
  // Flips the value of this render, which is also the one its title was drawn from.
  const toggle = <Button title={isShown ? 'Hide' : 'Show'} variant="ghost" onPress={() => setIsShown(!isShown)} />;
  return (
    <Section title="Device details" action={toggle}>
      {(isShown ? details : []).map(([name, value]) => (
        <View key={name}>
          <Hint>{name}</Hint>
          <Label selectable weight="regular">
            {value || 'N/A'}
          </Label>
        </View>
      ))}
    </Section>
  );
}

/**
 * In a line, rest asks for 120 and then grows into the space that is left. If 120 and its
 * neighbours do not fit together, the neighbours wrap onto the next row instead of squeezing the
 * text.
 */
const styles = StyleSheet.create({
  section: { gap: 12 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  rest: { flexGrow: 1, flexShrink: 1, flexBasis: 120 },
  avatar: {
    minWidth: 56,
    aspectRatio: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: KIT_RADIUS.pill,
  },
  waiting: { minHeight: 44 },
});
