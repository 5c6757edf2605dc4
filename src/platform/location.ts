import { isNative } from './runtime';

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

function askBrowser(geolocation: Geolocation): Promise<Fix> {
  return new Promise((resolve, reject) =>
    geolocation.getCurrentPosition(
      ({ coords }) => resolve(coords),
      ({ code, message }) =>
        reject(code === PERMISSION_DENIED ? new LocationPermissionDeniedError() : new LocationCaptureError(message)),
      { enableHighAccuracy: false, timeout: 20_000, maximumAge: 60_000 },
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

export function readPosition(): Promise<Fix> {
  // A device has none.
  const geolocation = globalThis.navigator?.geolocation;
  return typeof geolocation?.getCurrentPosition === 'function' ? askBrowser(geolocation) : askDevice();
}

/** What the device's own geocoder knows of a position. Browsers have none. */
export async function readDeviceAddress(at: { latitude: number; longitude: number }): Promise<unknown> {
  if (!isNative()) return undefined;
  const { reverseGeocodeAsync } = await import('expo-location');
  return (await reverseGeocodeAsync(at))[0];
}
