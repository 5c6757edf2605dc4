import { isNative } from './app/runtime';

export class LocationPermissionDeniedError extends Error {
  override name = 'LocationPermissionDeniedError';
  constructor() {
    super('Location permission denied');
  }
}

export class LocationCaptureError extends Error {
  override name = 'LocationCaptureError';
  constructor(message?: string) {
    super(message || 'Unable to capture location');
  }
}

export interface Fix {
  latitude: number;
  longitude: number;
  /** In metres. */
  accuracy: number | null;
}

const PERMISSION_DENIED = 1;

function askBrowser(geolocation: Geolocation, options: PositionOptions): Promise<Fix> {
  return new Promise((resolve, reject) =>
    geolocation.getCurrentPosition(
      ({ coords }) => resolve(coords),
      ({ code, message }) =>
        reject(code === PERMISSION_DENIED ? new LocationPermissionDeniedError() : new LocationCaptureError(message)),
      { enableHighAccuracy: false, ...options },
    ),
  );
}

async function askDevice(): Promise<Fix> {
  const location = await import('expo-location');
  const { granted } = await location.requestForegroundPermissionsAsync();
  if (!granted) throw new LocationPermissionDeniedError();
  const accuracy = isNative() ? location.Accuracy.High : location.Accuracy.Balanced;
  return (await location.getCurrentPositionAsync({ accuracy, mayShowUserSettingsDialog: true })).coords;
}

/** A device has none. */
function browserGeolocation(): Geolocation | null {
  const geolocation = globalThis.navigator?.geolocation;
  return typeof geolocation?.getCurrentPosition === 'function' ? geolocation : null;
}

export function readPosition(): Promise<Fix> {
  const geolocation = browserGeolocation();
  return geolocation ? askBrowser(geolocation, { timeout: 20_000, maximumAge: 60_000 }) : askDevice();
}

/** Whether the position may be read. With `ask` the person is asked where that is open; browsers ask at the reading. */
export async function mayReadPosition({ ask }: { ask: boolean }): Promise<boolean> {
  if (browserGeolocation()) {
    if (ask) return true;
    const { state } = await navigator.permissions.query({ name: 'geolocation' });
    return state === 'granted';
  }
  const location = await import('expo-location');
  const { granted } = await (ask
    ? location.requestForegroundPermissionsAsync()
    : location.getForegroundPermissionsAsync());
  return granted;
}

/** The last position that the device knows, without switching the receiver on. Browsers tell theirs at the reading. */
export async function lastKnownPosition(wanted: { maxAge: number; requiredAccuracy: number }): Promise<Fix | null> {
  if (browserGeolocation()) return null;
  const { getLastKnownPositionAsync } = await import('expo-location');
  return (await getLastKnownPositionAsync(wanted))?.coords ?? null;
}

/** A new reading that spares the battery. The caller bounds the wait. */
export async function balancedPosition({ maxAge, timeout }: { maxAge: number; timeout: number }): Promise<Fix> {
  const geolocation = browserGeolocation();
  if (geolocation) return askBrowser(geolocation, { timeout, maximumAge: maxAge });
  const location = await import('expo-location');
  return (await location.getCurrentPositionAsync({ accuracy: location.Accuracy.Balanced })).coords;
}

/** A reading by the satellite receiver, which takes longer and more of the battery. */
export async function precisePosition({ timeout }: { timeout: number }): Promise<Fix> {
  const geolocation = browserGeolocation();
  if (geolocation) return askBrowser(geolocation, { enableHighAccuracy: true, timeout, maximumAge: 0 });
  const location = await import('expo-location');
  return (await location.getCurrentPositionAsync({ accuracy: location.Accuracy.High })).coords;
}

/** The person has allowed to read only roughly where they are. */
export async function isPositionKeptVague(): Promise<boolean> {
  if (browserGeolocation()) return false;
  const { getForegroundPermissionsAsync } = await import('expo-location');
  const { android, ios } = await getForegroundPermissionsAsync();
  return android?.accuracy === 'coarse' || ios?.accuracy === 'reduced';
}

/** What the device's own geocoder knows of a position. Browsers have none. */
export async function readDeviceAddress(at: { latitude: number; longitude: number }): Promise<unknown> {
  if (!isNative()) return undefined;
  const { reverseGeocodeAsync } = await import('expo-location');
  return (await reverseGeocodeAsync(at))[0];
}
