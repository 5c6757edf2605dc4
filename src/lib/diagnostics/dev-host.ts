import { API_BASE_URL } from '@/constants/api';
import { LIVE_WEB_DOMAINS } from '@/constants/deployment';
import { countryBox } from '@/lib/countries/country-boxes';
import { localServerUrl } from '@/platform/local-server';
import { isDevEnvironment } from './version-label';

/**
 * Field visits are proven by a position. On staging, on developer environments and against a local server a sample place
 * steps in when no position comes; on the live hosts never.
 */
export interface Coords {
  latitude: number;
  longitude: number;
}

export interface GpsPreset extends Coords {
  id: string;
  label: string;
}

/** Failed attempts after which the sample place may step in. */
export const DEV_GPS_FALLBACK_RETRY_COUNT = 2;

const DEFAULT_PRESET: GpsPreset = {
  id: 'accra-independence',
  label: 'Accra — Independence Square',
  latitude: 5.550186,
  longitude: -0.217758,
};

export const DEV_GPS_PRESETS: readonly GpsPreset[] = [
  DEFAULT_PRESET,
  { id: 'accra-airport-city', label: 'Accra — Airport City', latitude: 5.603717, longitude: -0.186964 },
  { id: 'kumasi-kejetia', label: 'Kumasi — Kejetia', latitude: 6.690881, longitude: -1.624429 },
  { id: 'tema-harbour', label: 'Tema — Harbour', latitude: 5.669818, longitude: -0.016573 },
];

const PRESET_STORAGE_KEY = 'qivo.pos.devGpsPreset';

const pageAddress = () => (typeof window === 'undefined' ? undefined : window.location);

export function isLiveWebHost(): boolean {
  const host = pageAddress()?.hostname?.trim().toLowerCase();
  if (!host) return false;
  return LIVE_WEB_DOMAINS.some((domain) => host === domain || host.endsWith(`.${domain}`));
}

const PRIVATE_ADDRESS =
  /^https?:\/\/(localhost|\[::1\]|(127|10)(\.\d+){3}|192\.168(\.\d+){2}|172\.(1[6-9]|2\d|3[01])(\.\d+){2})(:\d+)?$/;

/**
 * Many computers know no position at all, and browsers tell none to a page on plain http: the local server allows it too.
 * A shop's own server may share the page's address as well, but that is a public one.
 */
export function shouldUseDevGpsFallback(): boolean {
  const isLocalServer = API_BASE_URL === localServerUrl() && PRIVATE_ADDRESS.test(API_BASE_URL);
  return !isLiveWebHost() && (isDevEnvironment() || isLocalServer);
}

function clampIndex(index: number): number {
  return Number.isFinite(index) ? Math.min(Math.max(Math.trunc(index), 0), DEV_GPS_PRESETS.length - 1) : 0;
}

function readIndex(text: string | null | undefined): number | null {
  const index = Number.parseInt(text ?? '', 10);
  return Number.isNaN(index) ? null : clampIndex(index);
}

/** The choice of the page address is remembered for later visits without one. */
export function getDevGpsPresetIndex(): number {
  const address = pageAddress();
  if (!address) return 0;
  const query = new URLSearchParams(address.search);
  const asked = readIndex(query.get('devGps') ?? query.get('devGpsPreset'));
  try {
    if (asked === null) return readIndex(localStorage.getItem(PRESET_STORAGE_KEY)) ?? 0;
    localStorage.setItem(PRESET_STORAGE_KEY, String(asked));
  } catch {
    // Without storage the choice holds for this address only.
  }
  return asked ?? 0;
}

export function getDevGpsPresetCoords(index = getDevGpsPresetIndex()): GpsPreset {
  return DEV_GPS_PRESETS[clampIndex(index)] ?? DEFAULT_PRESET;
}

/** The real position, or from the third failed attempt on the sample place where that is allowed. */
export async function captureVisitCoords(
  _context: unknown,
  capture: () => Promise<Coords | null | undefined>,
  attempt = 0,
): Promise<Coords | null> {
  const position = await capture();
  if (position) return position;
  if (attempt < DEV_GPS_FALLBACK_RETRY_COUNT || !shouldUseDevGpsFallback()) return null;
  const { latitude, longitude } = getDevGpsPresetCoords();
  return { latitude, longitude };
}

/** For demo data: anywhere within the country's limits. */
export function generateRandomCoordsInCountry(countryCode?: string | null): Coords {
  const box = countryBox(countryCode);
  const between = (min: number, max: number) => Number((min + Math.random() * (max - min)).toFixed(6));
  return {
    latitude: between(box.minLatitude, box.maxLatitude),
    longitude: between(box.minLongitude, box.maxLongitude),
  };
}
