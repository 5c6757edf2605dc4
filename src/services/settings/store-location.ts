/*
 * Turns the device's position into a pin, a pin into an address and a typed address into a pin.
 * Addresses for a pin come from the device first and from a geocoding server when the device
 * cannot name the country. Both ways of geocoding share one request helper that turns failures
 * into null, so callers handle a missing answer, not an error. The labels differ between the
 * native app and a browser.
 */
import { API_BASE_URL } from '@/constants/api';
import { GEOCODER_URL } from '@/constants/deployment';
import { type Pin, parseCoordinateInput, roundPin } from '@/lib/location/places';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { isNative } from '@/platform/app/runtime';
import { type Fix, readDeviceAddress, readPosition } from '@/platform/location';

// Pinning a place on the map: an outlet, a customer, a delivery.

export const locationCaptureLabel = (): string => (isNative() ? 'Capture current location' : 'Use my location');

export const locationDetectLabel = (): string => (isNative() ? 'Detect from GPS' : 'Detect from my location');

export const locationPermissionHelpText = (): string =>
  isNative()
    ? 'Location permission is required to capture your store coordinates.'
    : 'Allow location in your browser when prompted. On Windows or macOS, also enable Location in system settings if detection fails.';

export async function captureCurrentCoordinates(): Promise<Fix> {
  const fix = await readPosition();
  return { ...roundPin(fix), accuracy: fix.accuracy ?? null };
}

const GEOCODER_TIMEOUT_MS = 15_000;

/** Null when it has no answer, for whatever reason. */
async function askGeocoder(way: 'reverse' | 'forward', query: string): Promise<unknown> {
  // Trailing slashes go, or the path added below would begin with two.
  const base = (GEOCODER_URL || `${API_BASE_URL}/geocoder`).replace(/\/+$/, '');
  const waiting = new AbortController();
  // The limit covers the reading of the body too, since the timer is cleared only after that.
  const timer = setTimeout(() => waiting.abort(), GEOCODER_TIMEOUT_MS);
  try {
    const response = await fetch(`${base}/${way === 'reverse' ? 'reverse' : 'search'}?${query}`, {
      headers: { 'Accept-Language': 'en', 'User-Agent': 'Qivo-POS-App/1.0' },
      signal: waiting.signal,
    });
    // The await must stay: without it a broken body would get past the catch, and the timer would
    // be cleared before the body had arrived.
    return response.ok ? await response.json() : null;
  } catch (error) {
    console.warn(`[store-location] Nominatim ${way} geocode failed:`, error);
    return null;
  } finally {
    clearTimeout(timer);
  }
}

/**
 * The order of the fields is the order of preference, and those without text are skipped.
 */
function firstText(record: unknown, ...fields: string[]): string | null {
  return isRecord(record) ? (fields.map((field) => filledText(record[field])).find(Boolean) ?? null) : null;
}

/** Never fails: what nobody knows is null. The device's geocoder comes first, and is enough when it knows the country. */
export async function reverseGeocodeCoordinates(latitude: number, longitude: number) {
  const own = await readDeviceAddress({ latitude, longitude }).catch((error) =>
    console.warn('[store-location] The device’s reverse geocode failed:', error),
  );
  const country = firstText(own, 'isoCountryCode');
  // A known country spares the request even if the device lacks the street, which then stays null.
  const answer = country ? null : await askGeocoder('reverse', `lat=${latitude}&lon=${longitude}&format=json`);
  const address = isRecord(answer) && answer.address;
  // Field by field the device goes before the server. For the city, the server's town counts only
  // without a city, and its village only without either.
  const known = (field: string, ...names: string[]) => firstText(own, field) ?? firstText(address, ...names);
  return {
    isoCountryCode: country ?? firstText(address, 'country_code')?.toUpperCase() ?? null,
    street: known('street', 'road', 'pedestrian'),
    name: known('name', 'building', 'house_number'),
    district: known('district', 'city_district', 'district'),
    subregion: known('subregion', 'suburb', 'neighbourhood'),
    city: known('city', 'city', 'town', 'village'),
    region: known('region', 'state', 'region'),
    country: known('country', 'country'),
  };
}

/** Never fails. `extra` narrows the address down: a town, say. */
export async function forwardGeocodeAddress(address: string, extra = ''): Promise<Pin | null> {
  const query = [address.trim(), extra.trim()].filter(Boolean).join(', ');
  // Too short to search for: 'Rome' alone gives null without a request, while 'Rome' with 'Italy'
  // becomes 'Rome, Italy' and is sent.
  if (query.length < 5) return null;
  const answer = await askGeocoder('forward', `q=${encodeURIComponent(query)}&format=json&limit=1`);
  const first: unknown = Array.isArray(answer) && answer[0];
  if (!isRecord(first)) return null;
  // String lets a coordinate through whether it was sent as a number or as text. If either of the
  // two cannot be read, there is no pin.
  const latitude = parseCoordinateInput(String(first.lat), 'latitude');
  const longitude = parseCoordinateInput(String(first.lon), 'longitude');
  return latitude === null || longitude === null ? null : roundPin({ latitude, longitude });
}
