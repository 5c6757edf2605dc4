/*
 * Decides whether a customer's position can be used, whether it must be given, and what the form
 * says about it. Both the strict check in optionalCustomerCoordinates and the advice in
 * customerPinTownWarning read their input through degreesOf. Whether a pin is required is settled
 * by the caller, for which customerPinRequiredForCreate gives the answer on creation, and is then
 * passed in as a flag.
 */
import { isSalesRepJob } from '@/lib/access/job-roles';
import { haversineMeters, isInsideGhana, type Pin, TOWN_CENTRES } from '@/lib/location/places';
import { LocationCaptureError, LocationPermissionDeniedError } from '@/platform/location';

type Text = string | null | undefined;

export const SALES_REP_PIN_REQUIRED_MESSAGE = 'Pin this customer location before saving.';
export const PIN_TOWN_WARN_METERS = 50_000;

/**
 * Number turns a blank text into 0, which would put an empty field on the equator. NaN makes it
 * fail the checks instead.
 */
const degreesOf = (value: unknown): number => (String(value ?? '').trim() ? Number(value) : Number.NaN);

export function optionalCustomerCoordinates(latitude: unknown, longitude: unknown): Pin | null {
  const pin = { latitude: degreesOf(latitude), longitude: degreesOf(longitude) };
  // NaN fails these comparisons, so one unreadable half gives null for the pair. The limits
  // themselves are allowed.
  return Math.abs(pin.latitude) <= 90 && Math.abs(pin.longitude) <= 180 ? pin : null;
}

export const formatCustomerPinLabel = ({ latitude, longitude }: Pin): string =>
  `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`;

export const shouldSkipCustomerPin = (error: unknown): boolean =>
  error instanceof LocationPermissionDeniedError || error instanceof LocationCaptureError;

export const customerPinRequiredForCreate = (role: Text, isFieldWorkspace: boolean): boolean =>
  isFieldWorkspace && isSalesRepJob(role);

export const canSaveCustomerWithoutPin = (address: Text, town: Text): boolean =>
  Boolean(address?.trim() || town?.trim());

/**
 * A position out of range counts as missing, just like an empty one.
 */
export const missingRequiredCustomerPin = (required: boolean, latitude: unknown, longitude: unknown): string | null =>
  required && !optionalCustomerCoordinates(latitude, longitude) ? SALES_REP_PIN_REQUIRED_MESSAGE : null;

export const customerLocationHint = (required: boolean): string =>
  required
    ? 'Required. Pin this shop so visits can show On site / Away.'
    : 'Optional. Town and address still save if you skip or decline.';

export function customerPinCaptureErrorMessage(required: boolean, error: unknown): string | null {
  // An optional pin that fails needs no message, as the customer can be saved without it.
  if (!required) return null;
  return error instanceof LocationPermissionDeniedError
    ? 'Allow location access so you can pin this customer.'
    : 'Could not get GPS. Try again before saving.';
}

/** Advice only: the customer can be saved all the same. */
export function customerPinTownWarning(
  town: Text,
  latitude: unknown,
  longitude: unknown,
  { checkGhanaBounds = true } = {},
): string | null {
  const pin = { latitude: degreesOf(latitude), longitude: degreesOf(longitude) };
  if (!Number.isFinite(pin.latitude) || !Number.isFinite(pin.longitude)) return null;
  // This comes before the town, so a pin abroad is reported even when the town is blank or
  // unknown.
  if (checkGhanaBounds && !isInsideGhana(pin.latitude, pin.longitude)) {
    return 'This pin is outside Ghana. Check you are at the customer before saving, or clear the pin.';
  }
  const typed = town?.trim() ?? '';
  // The lookup takes the part before the first comma, in lower case and with single spaces: "Cape
  // COAST, Pedu" is looked up as "cape coast". The message keeps the town as typed.
  const [name = ''] = typed.toLowerCase().replace(/\s+/g, ' ').split(',');
  const centre = TOWN_CENTRES.get(name.trim());
  // An unknown town gets distance 0, which stays under the limit and so gives no warning.
  const meters = centre ? haversineMeters(pin, centre) : 0;
  if (meters <= PIN_TOWN_WARN_METERS) return null;
  const km = Math.round(meters / 1000).toLocaleString('en-US');
  return `This pin is about ${km} km from ${typed}. Check the town or the pin before saving.`;
}
