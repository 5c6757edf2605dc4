import {
  type Coords,
  captureVisitCoords,
  DEV_GPS_FALLBACK_RETRY_COUNT,
  shouldUseDevGpsFallback,
} from '@/lib/diagnostics/dev-host';
import { isPin } from '@/lib/field/geofence';
import { VisitRefusal } from '@/lib/field/visit-end';
import {
  balancedPosition,
  type Fix,
  isPositionKeptVague,
  lastKnownPosition,
  mayReadPosition,
  precisePosition,
} from '@/platform/location';
import { answerNotice, showNotice } from '@/stores/notices';

// Where the sales rep is: quickly, and without draining the phone.

export type { Coords };

const REQUIRED_ACCURACY_METERS = 100;
const MAX_AGE_MS = 60_000;
const LAST_KNOWN_TIMEOUT_MS = 1500;
/** Where no position comes, nobody stands in the sun for longer than this. */
const FRESH_TIMEOUT_MS = 8000;
/** The satellite receiver may have been off for days. */
const PRECISE_TIMEOUT_MS = 30_000;

export const GPS_REQUIRED_CODE = 'GPS_REQUIRED';
export const BEGIN_VISIT_GPS_REQUIRED = 'A GPS fix is required to begin a visit.';

/** Asks the platform's location service; tests bring their own. */
export interface LocationServices {
  mayReadPosition: typeof mayReadPosition;
  lastKnownPosition: typeof lastKnownPosition;
  balancedPosition: typeof balancedPosition;
  timeoutMs?: number;
}

const PLATFORM: LocationServices = { mayReadPosition, lastKnownPosition, balancedPosition };

let remembered: { fix: Coords; at: number } | null = null;
/** At most one reading at a time: all who wait get its result. */
let reading: Promise<Coords | null> | null = null;
let isWarmingUp = false;

function accept(position: Fix | null | undefined): Coords | null {
  if (!isPin(position)) return null;
  if (Number.isFinite(position.accuracy) && Number(position.accuracy) > REQUIRED_ACCURACY_METERS) return null;
  return { latitude: position.latitude, longitude: position.longitude };
}

function remember(fix: Coords | null): Coords | null {
  if (fix) remembered = { fix, at: Date.now() };
  return fix;
}

function within<T>(ms: number, work: Promise<T>): Promise<T | null> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, ms, null);
    work.then(resolve, () => resolve(null)).finally(() => clearTimeout(timer));
  });
}

async function readFresh({ balancedPosition: read, timeoutMs = FRESH_TIMEOUT_MS }: LocationServices) {
  return remember(accept(await within(timeoutMs, read({ maxAge: MAX_AGE_MS, timeout: timeoutMs }))));
}

function readCommon(timeoutMs?: number): Promise<Coords | null> {
  reading ??= readFresh({ ...PLATFORM, ...(timeoutMs && { timeoutMs }) }).finally(() => {
    reading = null;
  });
  return reading;
}

/** Null when there is none, for whatever reason. */
export async function captureCoords({ timeoutMs, ...given }: Partial<LocationServices> = {}): Promise<Coords | null> {
  const isDefault = Object.keys(given).length === 0;
  const services = { ...PLATFORM, ...given, ...(timeoutMs && { timeoutMs }) };
  try {
    if (!(await services.mayReadPosition({ ask: true }))) return null;
    if (isDefault && remembered && Date.now() - remembered.at <= MAX_AGE_MS) return remembered.fix;
    const asked = services.lastKnownPosition({ maxAge: MAX_AGE_MS, requiredAccuracy: REQUIRED_ACCURACY_METERS });
    const known = accept(await within(LAST_KNOWN_TIMEOUT_MS, asked));
    if (known) return isDefault ? remember(known) : known;
    return await (isDefault ? readCommon(timeoutMs) : readFresh(services));
  } catch {
    return null;
  }
}

/** Has a position at hand before it is needed. Asks the person nothing. */
export async function warmupGps(): Promise<void> {
  if (isWarmingUp || reading) return;
  isWarmingUp = true;
  try {
    if (await mayReadPosition({ ask: false })) await readCommon();
  } catch {
    // The capture that needs a position says so.
  } finally {
    isWarmingUp = false;
  }
}

/** In a village the networks around tell a phone no better than a kilometre where it is. */
async function capturePrecisely(): Promise<Coords | null> {
  if (!(await mayReadPosition({ ask: true }).catch(() => false))) return null;
  let giveUp = () => {};
  const givenUp = new Promise<null>((resolve) => {
    giveUp = () => resolve(null);
  });
  const notice = showNotice({
    title: 'Finding your position',
    message: 'Stay outside for a moment. This can take half a minute.',
    buttons: [{ text: 'Cancel', style: 'cancel', onPress: giveUp }],
    onDismiss: giveUp,
  });
  const reading = within(PRECISE_TIMEOUT_MS, precisePosition({ timeout: PRECISE_TIMEOUT_MS }));
  const found = await Promise.race([reading, givenUp]);
  answerNotice(notice);
  return remember(accept(found));
}

/** The first attempt is quick, each "Retry" thorough. */
export const captureFieldGps = (storeId: string, attempt = 0): Promise<Coords | null> =>
  captureVisitCoords(storeId, attempt > 0 ? capturePrecisely : () => captureCoords(), attempt);

/** How a caller has the position taken. `coords` given, even as null, is used as it is. */
export interface GpsInput {
  coords?: Coords | null;
  captureGps?: boolean;
  /** How often it has failed before. */
  devGpsRetryCount?: number;
}

export async function takeFix(storeId: string, input: GpsInput): Promise<Coords | null> {
  if (input.coords !== undefined) return isPin(input.coords) ? input.coords : null;
  return input.captureGps === false ? null : captureFieldGps(storeId, input.devGpsRetryCount);
}

export function requireBeginCoords(fix: Coords | null | undefined, message = BEGIN_VISIT_GPS_REQUIRED): Coords {
  if (!isPin(fix)) throw new VisitRefusal(GPS_REQUIRED_CODE, message);
  return fix;
}

export const isGpsRequiredError = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && error.code === GPS_REQUIRED_CODE;

export function gpsRequiredUserMessage(message: string): string {
  if (!shouldUseDevGpsFallback()) return message;
  const times = `${DEV_GPS_FALLBACK_RETRY_COUNT} times`;
  return `${message}\n\nOn staging/dev, tap Retry ${times} to use a sample GPS location.`;
}

interface RetryWords {
  title: string;
  message: string;
}

export const BEGIN_VISIT_GPS_RETRY: RetryWords = {
  title: 'GPS required',
  message: 'Turn on location and try again. A GPS fix is required to begin a visit.',
};

export const promptGpsRetryAlert = (title: string, message: string): Promise<boolean> =>
  new Promise((resolve) => {
    showNotice({
      title,
      message: gpsRequiredUserMessage(message),
      buttons: [
        { text: 'Cancel', style: 'cancel', onPress: () => resolve(false) },
        { text: 'Retry', onPress: () => resolve(true) },
      ],
      onDismiss: () => resolve(false),
    });
  });

/** Runs the work again for as long as the rep wants to; null once they give up. */
export async function withGpsRetry<T>(
  run: (attempt: number) => Promise<T>,
  { title, message }: RetryWords,
): Promise<T | null> {
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await run(attempt);
    } catch (error) {
      if (!isGpsRequiredError(error)) throw error;
      const isKeptVague = await isPositionKeptVague().catch(() => false);
      const why = isKeptVague ? `${message}\n\nAllow the precise location for this app in the settings.` : message;
      if (!(await promptGpsRetryAlert(title, why))) return null;
    }
  }
}

export const captureFieldGpsWithRetry = (storeId: string, words: RetryWords): Promise<Coords | null> =>
  withGpsRetry(async (attempt) => requireBeginCoords(await captureFieldGps(storeId, attempt), words.message), words);

export function forgetPositionForTests(): void {
  remembered = null;
}
