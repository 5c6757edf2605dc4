import { useState } from 'react';
import { Keyboard } from 'react-native';
import { showAlert } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { nowIso } from '@/lib/dates/time';
import { type Pin, parseCoordinateInput } from '@/lib/location/places';
import { isNative } from '@/platform/app/runtime';
import { LocationPermissionDeniedError } from '@/platform/location';
import {
  captureCurrentCoordinates,
  forwardGeocodeAddress,
  locationPermissionHelpText,
  reverseGeocodeCoordinates,
} from '@/services/settings/store-location';
import { onboardingData, updateOnboardingData } from '@/stores/onboarding-store';

type Place = Awaited<ReturnType<typeof reverseGeocodeCoordinates>>;
type Axis = keyof Pin;

/** Where the outlet stands: captured, looked up from its address, or typed. */
export function useStoreLocation(noteCountry: (place: Place) => string | null | false) {
  const [texts, setTexts] = useState(() => {
    const { storeLatitude, storeLongitude } = onboardingData();
    return { latitude: storeLatitude?.toFixed(6) ?? '', longitude: storeLongitude?.toFixed(6) ?? '' };
  });
  const [errors, setErrors] = useState<Partial<Record<Axis, string>>>({});
  const [status, setStatus] = useState<'idle' | 'requesting' | 'granted' | 'denied'>('idle');
  const [setAt, setSetAt] = useState(nowIso);
  const [isManual, setIsManual] = useState(false);
  const [isLookingUp, setIsLookingUp] = useState(false);

  async function apply({ latitude, longitude }: Pin, source: 'capture' | 'address' | 'manual'): Promise<void> {
    setTexts({ latitude: latitude.toFixed(6), longitude: longitude.toFixed(6) });
    setStatus('granted');
    setSetAt(nowIso());
    setErrors({});
    updateOnboardingData({ storeLatitude: latitude, storeLongitude: longitude });
    const place = await reverseGeocodeCoordinates(latitude, longitude);
    const country = noteCountry(place);
    if (source !== 'manual') fillEmptyAddress(place);
    if (country === false) return;
    if (source === 'address') showSuccessToast('Coordinates found from address');
    else showSuccessToast(country ? `Location captured · ${country}` : 'Location captured!');
  }

  function showCaptureFailure(error: unknown): void {
    const isDenied = error instanceof LocationPermissionDeniedError;
    setStatus(isDenied ? 'denied' : 'idle');
    if (isDenied) {
      setIsManual(!isNative());
      showAlert('Location blocked', locationPermissionHelpText());
    } else if (isNative()) showErrorToast('Unable to capture location');
    else showErrorToast('Unable to detect location. Try entering coordinates manually or look up from your address.');
  }

  async function capture(): Promise<void> {
    Keyboard.dismiss();
    setStatus('requesting');
    await captureCurrentCoordinates().then((fix) => apply(fix, 'capture'), showCaptureFailure);
  }

  async function lookUp(): Promise<void> {
    const { storeAddress = '', storeTownArea } = onboardingData();
    setIsLookingUp(true);
    const pin = await forwardGeocodeAddress(storeAddress, storeTownArea);
    if (pin) await apply(pin, 'address');
    else showErrorToast('That address was not found. Check it, or go on without coordinates.');
    setIsLookingUp(false);
  }

  /** Null when one of them is no coordinate; its field then says so. */
  function readPin(): Pin | null {
    const latitude = parseCoordinateInput(texts.latitude, 'latitude');
    const longitude = parseCoordinateInput(texts.longitude, 'longitude');
    if (latitude !== null && longitude !== null) return { latitude, longitude };
    setIsManual(true);
    setErrors({
      latitude: latitude === null ? 'Enter a latitude between -90 and 90.' : undefined,
      longitude: longitude === null ? 'Enter a longitude between -180 and 180.' : undefined,
    });
    return null;
  }

  function saveTyped(): void {
    const pin = readPin();
    if (!pin) return;
    setIsManual(false);
    void apply(pin, 'manual');
  }

  function type(axis: Axis, text: string): void {
    setTexts({ ...texts, [axis]: text });
    setErrors({ ...errors, [axis]: undefined });
    setStatus('idle');
  }

  return {
    ...{ texts, errors, status, setAt, isManual, isLookingUp },
    hasCoordinates: Boolean(texts.latitude.trim() || texts.longitude.trim()),
    ...{ capture, lookUp, readPin, saveTyped, type, setIsManual },
  };
}

export type StoreLocation = ReturnType<typeof useStoreLocation>;

/** What the owner typed is never overwritten. */
function fillEmptyAddress({ street, name, district, subregion, city, region }: Place): void {
  const { storeAddress, storeTownArea } = onboardingData();
  const parts = [street, name !== street && name, district, subregion !== city && subregion].filter(Boolean);
  updateOnboardingData({
    storeAddress: storeAddress?.trim() ? storeAddress : parts.join(', '),
    storeTownArea: storeTownArea?.trim() ? storeTownArea : (city ?? region ?? subregion ?? ''),
  });
}
