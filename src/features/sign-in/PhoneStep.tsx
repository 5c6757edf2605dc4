/*
 * Takes the mobile number that starts the usual way in, and offers the other ways below it. The
 * number and its error live in the flow and not here, so the number is still there when the person
 * comes back from a later step. The enter key and the button both call the same method of the
 * flow, which decides whether to go on or to set an error.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button, TextField } from '@/components/kit';
import { getDefaultPhoneValue, phoneExample } from '@/lib/countries/phone';
import { FONT_SIZE } from '@/theme/type-scale';
import { DeviceName } from './DeviceName';
import { StepHeading } from './StepHeading';
import type { SignInFlow } from './sign-in-flow';

interface PhoneStepProps {
  flow: SignInFlow;
  /**
   * This and the next two only report the choice; the parent changes the step, the route or the
   * modal.
   */
  onUsePassword: () => void;
  onUseStoreCode: () => void;
  onCreateAccount: () => void;
}

export function PhoneStep({ flow, onUsePassword, onUseStoreCode, onCreateAccount }: PhoneStepProps) {
  // Phone and error are selected one by one, so changes elsewhere in the flow's state don't render
  // this step again.
  const phone = useStore(flow.store, (state) => state.phone);
  const error = useStore(flow.store, (state) => state.phoneError);
  return (
    <View style={styles.step}>
      <StepHeading title="Sign in" subtitle="Start with your mobile number." />
      <TextField
        autoFocus
        // It holds the number of whoever signed in last, which the next person types over.
        selectTextOnFocus
        label="Mobile number"
        placeholder={phoneExample(getDefaultPhoneValue().countryCode)}
        value={phone}
        onChangeText={flow.setPhone}
        inputMode="tel"
        autoComplete="tel"
        enterKeyHint="next"
        clearable
        error={error ?? undefined}
        onSubmitEditing={flow.continueWithPhone}
        inputStyle={styles.number}
      />
      <Button fullWidth size="lg" title="Continue" onPress={flow.continueWithPhone} />
      <View style={styles.others}>
        <Button variant="ghost" title="Use email and password" onPress={onUsePassword} />
        <Button variant="ghost" title="Use a store code" onPress={onUseStoreCode} />
        <Button variant="ghost" title="Create an account" onPress={onCreateAccount} />
        <DeviceName />
      </View>
    </View>
  );
}

/**
 * Tabular figures give each digit the same width, so the number doesn't shift sideways while it is
 * edited.
 */
const styles = StyleSheet.create({
  step: { gap: 20 },
  number: { fontSize: FONT_SIZE.lg, fontVariant: ['tabular-nums'] },
  others: { alignItems: 'center', gap: 4 },
});
