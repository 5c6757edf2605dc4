/*
 * Lets the position of a store be captured from the device or typed in, and shows the country
 * settings in force. The position, its errors and its actions all belong to the `location` object
 * handed in, so both ways work on the same texts and this section keeps no copy. CountryCard reads
 * the onboarding store instead and follows it when the country there changes.
 */
import { Icon } from '@/components/base/Icon';
import { Button } from '@/components/kit';
import {
  SignupFact,
  SignupFormField,
  SignupInfoCard,
  SignupLinkButton,
  SignupSection,
  SignupText,
  SignupTwoColumnRow,
  useSignupLayout,
} from '@/components/signup';
import { taxesAreOff } from '@/lib/tax';
import { isNative } from '@/platform/app/runtime';
import { locationCaptureLabel } from '@/services/settings/store-location';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { useThemeColor } from '@/theme/theme-store';
import type { StoreLocation } from './use-store-location';

interface LocationSectionProps {
  /**
   * Owned by the form, which reads the pin from this same object when it creates the store.
   */
  location: StoreLocation;
  /**
   * Chooses only the wording and tone of the country card: found by location, or taken from the
   * phone.
   */
  isCountryLocated: boolean;
  isBusy: boolean;
}

/**
 * The read-only coordinates and the manual fields exclude each other, so the same numbers never
 * stand on the screen twice.
 */
export function LocationSection({ location, isCountryLocated, isBusy }: LocationSectionProps) {
  const colors = useThemeColor();
  const { status, texts, isManual } = location;
  // Goes by the status alone, while the card with the numbers goes by hasCoordinates.
  const isCaptured = status === 'granted';
  return (
    <SignupSection title="Location" helper="Optional. It puts your store on the map and fills in its address.">
      <Button
        variant="secondary"
        title={isCaptured ? 'Location captured' : locationCaptureLabel()}
        icon={
          <Icon
            name={isCaptured ? 'checkmark-circle' : 'location-outline'}
            size={20}
            color={isCaptured ? colors.success : colors.primary}
          />
        }
        loading={status === 'requesting'}
        disabled={isBusy}
        onPress={() => void location.capture()}
      />
      {location.hasCoordinates && !isManual ? (
        <SignupInfoCard>
          <SignupFact label="Latitude" value={texts.latitude} />
          <SignupFact label="Longitude" value={texts.longitude} />
        </SignupInfoCard>
      ) : null}
      <SignupLinkButton
        label={isManual ? 'Hide manual coordinates' : 'Enter coordinates manually'}
        disabled={isBusy}
        onPress={() => location.setIsManual(!isManual)}
      />
      {isManual ? <ManualCoordinates location={location} isBusy={isBusy} /> : null}
      <CountryCard isLocated={isCountryLocated} />
    </SignupSection>
  );
}

/**
 * Each axis is a key of location.texts and location.errors as well as the argument of
 * location.type; `as const` keeps the names narrow enough for that.
 */
const AXES = [
  { axis: 'latitude', label: 'Latitude', placeholder: 'e.g. 5.603717' },
  { axis: 'longitude', label: 'Longitude', placeholder: 'e.g. -0.186964' },
] as const;

/**
 * Each keystroke goes straight to location.type, and the button then calls saveTyped. The tip is
 * left out on native, where there is no right-click.
 */
function ManualCoordinates({ location, isBusy }: { location: StoreLocation; isBusy: boolean }) {
  const { canShowTwoColumns } = useSignupLayout();
  return (
    <>
      <SignupTwoColumnRow enabled={canShowTwoColumns}>
        {AXES.map(({ axis, ...field }) => (
          // A pad of digits alone has no minus sign, and Accra lies west of Greenwich.
          <SignupFormField
            key={axis}
            {...field}
            keyboardType={isNative() ? 'numeric' : 'default'}
            editable={!isBusy}
            value={location.texts[axis]}
            error={location.errors[axis]}
            onChangeText={(text) => location.type(axis, text)}
          />
        ))}
      </SignupTwoColumnRow>
      <Button variant="outline" title="Save coordinates" disabled={isBusy} onPress={location.saveTyped} />
      {isNative() ? null : (
        <SignupText>
          Tip: right-click your store on Google Maps and copy the coordinates if browser location is blocked.
        </SignupText>
      )}
    </>
  );
}

function CountryCard({ isLocated }: { isLocated: boolean }) {
  // The tax is a fraction: 0.125 shows as 12.5%. Rounding to two places hides float noise, as 0.07
  // * 100 is 7.000000000000001, and Number drops the zeros of "7.00". Undefined shows a dash, but
  // 0 shows 0% and no note on taxes.
  const { countryCode, countryName, currency, taxPercentage } = useOnboardingStore((state) => state.data);
  if (!countryCode) return null;
  return (
    <SignupInfoCard
      tone={isLocated ? 'success' : 'info'}
      icon={isLocated ? 'globe-outline' : 'call-outline'}
      title={isLocated ? 'Detected from location' : 'Detected from Phone'}
    >
      <SignupFact label="Country" value={countryName ?? countryCode} />
      <SignupFact label="Currency" value={currency ?? '—'} />
      <SignupFact
        label="Tax Rate"
        value={taxPercentage === undefined ? '—' : `${Number((taxPercentage * 100).toFixed(2))}%`}
      />
      {taxPercentage ? <SignupText>{taxesAreOff(countryCode)}</SignupText> : null}
      {isLocated ? null : (
        <SignupText>
          Capture location above to confirm or update these settings, or enter coordinates manually.
        </SignupText>
      )}
    </SignupInfoCard>
  );
}
