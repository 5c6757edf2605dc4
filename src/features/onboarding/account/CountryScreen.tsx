/*
 * Lets the person pick a country from the list or find it by location, then stores the answers
 * that depend on it. Picking a card and detecting both end in choose, which changes local state;
 * the country itself is written to the onboarding data on Continue. Detection reads the
 * coordinates, turns them into a place and looks its country code up in the same list. Where
 * Continue leads depends on whether the person already has an account.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showAlert } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import {
  SignupChoiceCard,
  SignupError,
  SignupLinkButton,
  SignupPrimaryButton,
  SignupStack,
  SignupText,
  useStepWork,
} from '@/components/signup';
import { ChoiceGrid } from '@/components/signup/ChoiceGrid';
import { Fetched } from '@/components/signup/Fetched';
import { LocationPermissionDeniedError } from '@/platform/location';
import type { SettingsCountry } from '@/services/settings/countries';
import {
  captureCurrentCoordinates,
  locationDetectLabel,
  locationPermissionHelpText,
  reverseGeocodeCoordinates,
} from '@/services/settings/store-location';
import { onboardingData, updateOnboardingData } from '@/stores/onboarding-store';
import { useThemeColor } from '@/theme/theme-store';
import { countryAnswers, findCountry, useCountries } from '../countries';
import { FIRST_STORE_SETUP_HREF, finishStep, replaceOnboardingRoute } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';

export function CountryScreen() {
  const colors = useThemeColor();
  const { firstStore } = useLocalSearchParams<{ firstStore?: string }>();
  const goBack = useSafeBackHandler();
  const countries = useCountries();
  const [code, setCode] = useState(() => onboardingData().countryCode);
  // Kept apart from code, so the note about the location stays on the detected country even after
  // another card is picked.
  const [detectedCode, setDetectedCode] = useState<string>();
  const { isBusy, error, setError, run } = useStepWork();

  const choose = (country: SettingsCountry) => {
    setCode(country.code);
    setError(undefined);
  };
  const detect = async (listed: readonly SettingsCountry[]) => {
    // Failures are turned into a message and undefined here, so they do not reach the error line
    // above the Continue button.
    const country = await detectCountry(listed).catch(showDetectionFailure);
    // Nothing found: the choice made before stays as it is.
    if (!country) return;
    choose(country);
    setDetectedCode(country.code);
  };
  const goOn = () => {
    // Looks the code up again instead of trusting it: one remembered from earlier may be absent
    // from the list, and the list may not have loaded yet. Either case asks for a choice.
    const country = findCountry(countries.data, code);
    if (!country) return setError('Select a country to continue.');
    updateOnboardingData(countryAnswers(country, 'USD'));
    const { skipPhoneVerification, isAddingStoreForSelf, isCreatingFirstStore } = onboardingData();
    // The address parameter is enough by itself; otherwise phone verification must be skipped and
    // one of the two store flags set. With skipPhoneVerification and isCreatingFirstStore the
    // person goes straight to store setup; with isAddingStoreForSelf alone, the ordinary next step
    // follows.
    const hasAccount = firstStore === '1' || (skipPhoneVerification && (isAddingStoreForSelf || isCreatingFirstStore));
    if (hasAccount) replaceOnboardingRoute(FIRST_STORE_SETUP_HREF);
    else finishStep();
  };

  return (
    <SignupStepContainer
      stepId="country"
      pinsFooter
      onBack={goBack}
      footer={
        <>
          <SignupError>{error}</SignupError>
          <SignupPrimaryButton label="Continue" onPress={goOn} />
        </>
      }
    >
      <Fetched reading={countries} failure="The countries could not be loaded. Check your connection and try again.">
        {(listed) => (
          <SignupStack gap={8}>
            <ChoiceGrid label="Country">
              {listed.map((country) => (
                <SignupChoiceCard
                  key={country.code}
                  title={country.name}
                  description={country.code === detectedCode ? 'Detected from your location' : undefined}
                  mark={
                    <SignupText style={{ color: colors.primary }} weight="bold">
                      {country.code}
                    </SignupText>
                  }
                  checked={country.code === code}
                  onPress={() => choose(country)}
                />
              ))}
            </ChoiceGrid>
            <SignupLinkButton
              label={locationDetectLabel()}
              icon="locate-outline"
              disabled={listed.length === 0}
              loading={isBusy}
              onPress={() => void run(() => detect(listed))}
            />
          </SignupStack>
        )}
      </Fetched>
    </SignupStepContainer>
  );
}

/**
 * Rejects when the position or the place cannot be read, which the caller handles. A place outside
 * the list is no error: it gives a toast and undefined.
 */
async function detectCountry(countries: readonly SettingsCountry[]): Promise<SettingsCountry | undefined> {
  const { latitude, longitude } = await captureCurrentCoordinates();
  const place = await reverseGeocodeCoordinates(latitude, longitude);
  const country = findCountry(countries, place.isoCountryCode);
  if (country) {
    showSuccessToast(`Detected: ${country.name}`);
    // Coordinates are stored only together with a listed country, so a failed detection leaves
    // those from before untouched.
    updateOnboardingData({ storeLatitude: latitude, storeLongitude: longitude });
  } else if (place.isoCountryCode) {
    // Names the country if the place has a name for it, or else shows its code. A place without a
    // code falls through to the general message.
    showErrorToast(`${place.country ?? place.isoCountryCode} is not yet supported. Please select manually.`);
  } else showErrorToast('Could not determine country from location. Please select manually.');
  return country;
}

/**
 * Its undefined becomes the result of the catch, which detect reads as no country. A denied
 * permission gets an alert with help, because trying again would not change it; other failures get
 * a toast.
 */
function showDetectionFailure(error: unknown): undefined {
  if (error instanceof LocationPermissionDeniedError) showAlert('Location blocked', locationPermissionHelpText());
  else showErrorToast('Unable to detect location. Please select your country manually.');
}
