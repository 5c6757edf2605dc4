/*
 * Takes a phone number, searches for its owner and shows who was found, or the fields for a new
 * profile. The number, the search, its result and the draft of a new person all live in `form`,
 * which the parent passes in; only whether the passcode can be read is kept here. The next step
 * comes in as `children` and appears together with a result, so it can't be reached before a
 * search has given one.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Button, Card, TextField } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { PhoneNumberField } from '@/components/kit/PhoneNumberField';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { digitsOnlyPasscode } from '@/lib/access/passcode-rules';
import type { NewPersonDraft } from '@/lib/staff/new-person';
import { touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { knownPersonName, type PersonForm } from './use-person-form';

interface PersonFieldsProps {
  /**
   * Owned by the parent, which can therefore read the result and the draft for its own next step.
   */
  form: PersonForm;
  disabled?: boolean;
  /** The passcode is typed twice. */
  repeatsPasscode?: boolean;
  /** What becomes of somebody new, and of somebody who has an account. */
  whenNew: string;
  whenKnown: string;
  /** The next step, once it is clear who it is about. */
  children: ReactNode;
}

/** From a phone number to the person who is hired. */
export function PersonFields(props: PersonFieldsProps) {
  const { form, disabled = false, repeatsPasscode = false, whenNew, whenKnown, children } = props;
  // Two separate answers: without `result` there is nothing to show yet, while a `result` without
  // `found` means that the number has no account and a profile has to be made.
  const { result, found } = form;
  // The number is locked during a search, so that it can't be edited away from the one being
  // looked up. The button takes only `disabled`, as it shows the search through `loading`.
  const isBlocked = disabled || form.isSearching;
  return (
    <View style={styles.column}>
      <Card>
        <View style={styles.column}>
          <PhoneNumberField
            label="Phone Number"
            value={form.phone}
            onChange={form.setPhone}
            editable={!isBlocked}
            showPreview
            onSubmitEditing={() => void form.search()}
          />
          <Button
            title="Search User"
            variant={result ? 'outline' : 'primary'}
            disabled={disabled}
            loading={form.isSearching}
            onPress={() => void form.search()}
          />
        </View>
      </Card>
      {result ? (
        <Card>
          <View style={styles.column}>
            {found ? (
              <AvatarListRow
                variant="inset"
                compactHorizontal
                title={knownPersonName(found)}
                subtitle={[`@${found.username}`, found.phone].filter(Boolean).join(' · ')}
                avatarSeed={found.id}
              />
            ) : (
              <NewPersonFields value={form.person} onChange={form.setPerson} repeatsPasscode={repeatsPasscode} />
            )}
            <View>
              <Label>Store team</Label>
              <Hint>{found ? whenKnown : whenNew}</Hint>
            </View>
            {children}
          </View>
        </Card>
      ) : null}
    </View>
  );
}

interface NewPersonFieldsProps {
  value: NewPersonDraft;
  /**
   * Gets only the field that changed. The receiver has to merge it into the draft, or the other
   * fields would be lost.
   */
  onChange(change: Partial<NewPersonDraft>): void;
  repeatsPasscode: boolean;
}

function NewPersonFields({ value, onChange, repeatsPasscode }: NewPersonFieldsProps) {
  const colors = useThemeColor();
  // One switch for both passcode fields, so they are shown or hidden together. It starts hidden
  // each time these fields are mounted.
  const [isShown, setIsShown] = useState(false);
  // A plain function that returns an element, not a component. A component defined in here would
  // be a new type on each render, and its field would be remounted and lose focus with each key
  // typed. `key` names the part of the draft it edits, and the text is passed through
  // `digitsOnlyPasscode` before it gets there.
  const passcode = (label: string, key: 'passcode' | 'repeated') => (
    <TextField
      label={label}
      placeholder="******"
      value={value[key]}
      onChangeText={(text) => onChange({ [key]: digitsOnlyPasscode(text) })}
      inputMode="numeric"
      autoComplete="off"
      secureTextEntry={!isShown}
      containerStyle={styles.half}
      trailing={
        <Pressable
          role="button"
          accessibilityLabel={isShown ? 'Hide passcode' : 'Show passcode'}
          hitSlop={touchSlop(20)}
          onPress={() => setIsShown(!isShown)}
        >
          <Icon name={isShown ? 'eye-off-outline' : 'eye-outline'} size={20} color={colors.neutral} />
        </Pressable>
      }
    />
  );
  return (
    <>
      <SectionHeading inCard level={3}>
        Create New Staff Member
      </SectionHeading>
      <Hint>No account found. Create a new profile for this person.</Hint>
      <View style={styles.pair}>
        <TextField
          label="First Name"
          placeholder="e.g. Akosua"
          value={value.firstName}
          onChangeText={(firstName) => onChange({ firstName })}
          containerStyle={styles.half}
        />
        <TextField
          label="Last Name"
          placeholder="e.g. Mensah"
          value={value.lastName}
          onChangeText={(lastName) => onChange({ lastName })}
          containerStyle={styles.half}
        />
      </View>
      <View style={styles.pair}>
        {passcode('Set Passcode (6 digits)', 'passcode')}
        {repeatsPasscode ? passcode('Confirm Passcode', 'repeated') : null}
      </View>
    </>
  );
}

/**
 * Two halves need 200 + 16 + 200 = 416 to stand side by side. At 616 each grows to 300; at 400 the
 * second wraps and each fills its own line. A passcode field without its repeat takes the whole
 * line.
 */
const styles = StyleSheet.create({
  column: { gap: 16 },
  pair: { flexDirection: 'row', flexWrap: 'wrap', gap: 16 },
  half: { flexGrow: 1, flexBasis: 200 },
});
