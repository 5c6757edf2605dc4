/*
 * Collects the details of a new store, checks them and creates it. Most answers are written to the
 * onboarding store as they are typed, while the position and the country come from two hooks that
 * the sections below share. The create button runs create: it turns the problems on, stops at the
 * first one, settles the pin and the currency, sends the store and then moves to the next step. A
 * guard in front sends visitors without the earlier answers back to the category step.
 */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { PhoneNumberField } from '@/components/kit/PhoneNumberField';
import {
  SignupError,
  SignupFormField,
  SignupLinkButton,
  SignupPrimaryButton,
  SignupSection,
  SignupSegmentedControl,
  SignupStack,
  SignupTwoColumnRow,
  useSignupLayout,
  useStepWork,
} from '@/components/signup';
import { type PhoneValue, phoneIn, toE164 } from '@/lib/countries/phone';
import { timeZoneOf } from '@/lib/countries/time-zones';
import { resolvePlatformChannelId } from '@/lib/settings/platform-channel';
import type { StoreAudience } from '@/lib/settings/store-audience';
import { openNewStore } from '@/services/session/sign-up';
import { useAuthStore } from '@/stores/auth-store';
import { updateOnboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { finishStep, replaceOnboardingRoute } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';
import { phoneError } from '../phone-error';
import { LocationSection } from './LocationSection';
import { StoreCodeSection } from './StoreCodeSection';
import { useStoreCountry } from './use-store-country';
import { useStoreLocation } from './use-store-location';

/**
 * "both" exists only for this control; create turns it into two targets.
 */
const AUDIENCES = [
  { value: 'b2c', label: 'Shoppers' },
  { value: 'b2b', label: 'Businesses' },
  { value: 'both', label: 'Both' },
] as const;

/**
 * The fields served by `field` below. Each needs its key in the onboarding data and in `problems`.
 */
type TextKey = 'storeName' | 'storeAddress' | 'storeTownArea';

export function StoreSetupScreen() {
  const { firstStore } = useLocalSearchParams<{ firstStore?: string }>();
  // Opened with no channel to resolve and no store being added for oneself, as after a reload, the
  // form would lack what the category step supplies.
  const mayOpen = useOnboardingStore(
    ({ data }) => resolvePlatformChannelId(data) !== null || data.isAddingStoreForSelf,
  );
  // Serves Back and the redirect alike, so firstStore=1 survives both.
  const categoryHref = `/(auth)/store-category?draft=1${firstStore === '1' ? '&firstStore=1' : ''}`;
  return mayOpen ? (
    <StoreSetupForm onBack={() => replaceOnboardingRoute(categoryHref)} />
  ) : (
    <Redirect href={categoryHref} />
  );
}

/** What is typed lives in the onboarding store, so that a step back loses none of it. */
function StoreSetupForm({ onBack }: { onBack: () => void }) {
  const { canShowTwoColumns } = useSignupLayout();
  const data = useOnboardingStore((state) => state.data);
  // The country comes first, because the location hook is handed its noteLocated to report a
  // country it finds.
  const country = useStoreCountry();
  const location = useStoreLocation(country.noteLocated);
  // After a reload the answers are gone, and the account is all that is known.
  const account = useAuthStore(({ user }) => user);
  // A store phone typed earlier wins over the signup number, and that over the account's. The
  // field needs a PhoneValue while the onboarding store holds one string, hence this local state
  // beside it.
  const [phone, setPhone] = useState(() =>
    phoneIn(account?.country_code ?? data.countryCode, data.storePhone ?? data.phoneNumber ?? account?.phone),
  );
  // False until the first press, so an untouched form shows no errors. After that they come and go
  // with the typing, since problems is worked out on each render.
  const [showsProblems, setShowsProblems] = useState(false);
  const { isBusy, error, run } = useStepWork('Your store could not be created. Please try again.');

  // The default isn't written to the onboarding store, so create must use this value and not
  // data.storeAudience.
  const audience = data.storeAudience ?? 'b2c';
  // Written in the order in which firstProblem should find them: with the name and the town both
  // missing, the footer speaks of the name.
  const problems = {
    storeName: data.storeName?.trim() ? undefined : 'Enter the name of your store.',
    phone: phoneError(phone, 'Enter a phone number for your store.'),
    storeAddress: data.storeAddress?.trim() ? undefined : 'Enter the street, or a landmark nearby.',
    storeTownArea: data.storeTownArea?.trim() ? undefined : 'Enter the town or area.',
  };
  const firstProblem = Object.values(problems).find(Boolean);
  const field = (key: TextKey) => ({
    value: data[key] ?? '',
    error: showsProblems ? problems[key] : undefined,
    editable: !isBusy,
    onChangeText: (text: string) => updateOnboardingData({ [key]: text }),
  });
  // Both are needed: the state feeds the field, the stored string brings the number back after a
  // step back. A prefilled number that nobody edits is only in the state, which is what create
  // reads.
  const typePhone = (typed: PhoneValue) => {
    setPhone(typed);
    updateOnboardingData({ storePhone: toE164(typed) });
  };

  const create = async () => {
    setShowsProblems(true);
    // No throw here, because the fields and the footer show these problems by themselves.
    if (firstProblem) return;
    // Undefined means no coordinates, which is allowed; null means that what was entered can't be
    // read, and that stops the creation.
    const pin = location.hasCoordinates ? location.readPin() : undefined;
    if (pin === null) throw new Error('Check the coordinates above, or leave both empty.');
    // The reload isn't awaited. The owner is told why and presses again once the currency is
    // there.
    if (!data.currency) {
      country.reload();
      throw new Error(
        'Your country and its currency are not known yet. Check your connection, or capture your location.',
      );
    }
    const target: StoreAudience[] = audience === 'both' ? ['b2c', 'b2b'] : [audience];
    // Without a pin the spread adds nothing, so the location keys are absent from the request.
    await openNewStore({
      name: data.storeName?.trim() ?? '',
      phone: toE164(phone),
      target,
      address_line1: data.storeAddress?.trim(),
      town_area: data.storeTownArea?.trim(),
      // Receipts and invoices print this one.
      city: data.storeTownArea?.trim(),
      // In any other country the device knows best.
      timezone: timeZoneOf(data.countryCode) ?? Intl.DateTimeFormat().resolvedOptions().timeZone,
      ...(pin && { ...pin, location_captured_at: location.setAt }),
    });
    // Reached only when the store has been opened; a failure keeps the owner here with their
    // answers.
    finishStep();
  };

  // Back is withdrawn while the store is being created, so the form isn't left halfway through.
  return (
    <SignupStepContainer
      stepId="store-setup"
      onBack={isBusy ? undefined : onBack}
      footer={
        <>
          <SignupError>{error ?? (showsProblems ? firstProblem : undefined)}</SignupError>
          <SignupPrimaryButton label="Create store" loading={isBusy} onPress={() => void run(create)} />
        </>
      }
    >
      <SignupStack>
        <SignupTwoColumnRow enabled={canShowTwoColumns}>
          <SignupFormField
            label="Store name"
            placeholder="As on your shop sign"
            autoCapitalize="words"
            {...field('storeName')}
          />
          <PhoneNumberField
            label="Store phone"
            value={phone}
            onChange={typePhone}
            editable={!isBusy}
            error={showsProblems ? problems.phone : undefined}
          />
        </SignupTwoColumnRow>
        <SignupSection title="You sell to" footnote="Sales reps with vans need Businesses or Both.">
          <SignupSegmentedControl
            label="You sell to"
            value={audience}
            options={AUDIENCES.map((option) => ({ ...option, disabled: isBusy }))}
            onChange={(storeAudience) => updateOnboardingData({ storeAudience })}
          />
        </SignupSection>
        <LocationSection location={location} isCountryLocated={country.isLocated} isBusy={isBusy} />
        <StoreCodeSection isFormBusy={isBusy} />
        <SignupSection title="Address Details">
          <SignupFormField
            label="Address"
            placeholder="Street address"
            multiline
            numberOfLines={2}
            {...field('storeAddress')}
          />
          <SignupFormField
            label="Town/Area"
            placeholder="City or area"
            autoCapitalize="words"
            {...field('storeTownArea')}
          />
          <SignupLinkButton
            label={location.isLookingUp ? 'Looking up coordinates...' : 'Look up coordinates from address'}
            icon="search"
            disabled={isBusy || location.isLookingUp}
            onPress={() => void location.lookUp()}
          />
        </SignupSection>
      </SignupStack>
    </SignupStepContainer>
  );
}
