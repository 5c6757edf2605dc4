/*
 * Holds the two wizard steps that are plain forms, the last name and the store phone. Both keep
 * the typed value in local state and pass their save to run, which supplies the busy state of the
 * button and the error under the field. A save checks, writes to the service and only then calls
 * onSaved, so a failure leaves the owner on the step with the input intact.
 */
import { useState } from 'react';
import { PhoneNumberField } from '@/components/kit/PhoneNumberField';
import { SignupFormField, SignupPrimaryButton, SignupStack, useStepWork } from '@/components/signup';
import { phoneIn, toE164 } from '@/lib/countries/phone';
import { changesSince } from '@/lib/values/changes';
import { authService } from '@/services/access/auth';
import { saveStoreProfile } from '@/services/settings/store-profile';
import { useAuthStore } from '@/stores/auth-store';
import { phoneError } from '../phone-error';

interface StepProps {
  buttonLabel: string;
  /**
   * Awaited inside save, so the work isn't over until the wizard has moved on.
   */
  onSaved: () => Promise<void>;
}

export function LastNameStep({ buttonLabel, onSaved }: StepProps) {
  const [name, setName] = useState('');
  const { isBusy, error, run } = useStepWork();
  const save = async () => {
    // Spaces alone count as empty, and those around a name aren't saved.
    const last_name = name.trim();
    if (!last_name) throw new Error('Please enter your last name');
    await authService.updateProfile(changesSince({}, { last_name }));
    // Read after the request, so the name is merged into the user as they are now, or into nobody
    // if there is none left.
    const { user, setUser } = useAuthStore.getState();
    if (user) setUser({ ...user, last_name });
    await onSaved();
  };
  return (
    <SignupStack>
      <SignupFormField
        autoFocus
        label="Last name"
        placeholder="Last name"
        autoCapitalize="words"
        autoComplete="family-name"
        autoCorrect={false}
        value={name}
        error={error}
        onChangeText={setName}
        onSubmitEditing={() => void run(save)}
      />
      <SignupPrimaryButton label={buttonLabel} loading={isBusy} onPress={() => void run(save)} />
    </SignupStack>
  );
}

export function StorePhoneStep({
  storeId,
  countryCode,
  known,
  buttonLabel,
  onSaved,
}: StepProps & { storeId: string; countryCode: string | null | undefined; known: string | null }) {
  // The known number only fills the field at the start; later renders don't overwrite the typing.
  const [phone, setPhone] = useState(() => phoneIn(countryCode, known));
  const { isBusy, error, run } = useStepWork();
  const save = async () => {
    // It checks the same toE164 form that is saved below.
    const problem = phoneError(phone, 'Enter a phone number for your store.');
    if (problem) throw new Error(problem);
    await saveStoreProfile(storeId, { phone: toE164(phone) });
    await onSaved();
  };
  return (
    <SignupStack>
      <PhoneNumberField
        autoFocus
        showPreview
        label="Phone number"
        value={phone}
        error={error}
        onChange={setPhone}
        onSubmitEditing={() => void run(save)}
      />
      <SignupPrimaryButton label={buttonLabel} loading={isBusy} onPress={() => void run(save)} />
    </SignupStack>
  );
}
