/*
 * Turns the distance between a rep's position and a shop's pin into a badge and the wording built
 * on it. checkinDistanceMeters answers null when the pin is unusable, geofenceBadge passes that
 * null on, and the labels then say nothing of the place. They take their limits from
 * geofenceBadge, so the wordings agree about the same distance.
 */
import { haversineMeters, type Pin } from '@/lib/location/places';

/** How far a position may lie from the shop's pin to count as being there. */
export const GEOFENCE_ON_SITE_METERS = 80;
/** Farther than this the position or the pin is wrong. */
export const IMPLAUSIBLE_DISTANCE_METERS = 5000;

export type GeofenceBadge = 'on_site' | 'away' | 'inaccurate';
type Distance = number | null | undefined;

export const GEOFENCE_PIN_HINT: Readonly<Record<GeofenceBadge, string>> = {
  on_site: 'On site',
  away: 'Not at shop',
  inaccurate: 'Location inaccurate',
};

/** Stored pins may be missing or spoilt. */
export interface MaybePin {
  latitude?: unknown;
  longitude?: unknown;
}

/**
 * Coordinates stored as text fail too, since Number.isFinite does not convert.
 */
export const isPin = (at: MaybePin | null | undefined): at is Pin =>
  Number.isFinite(at?.latitude) && Number.isFinite(at?.longitude);

export const customerNeedsGpsSeed = (latitude: unknown, longitude: unknown): boolean => !isPin({ latitude, longitude });

/**
 * Rounded before it is judged: 80.4 m becomes 80, which geofenceBadge still counts as on site.
 */
export const checkinDistanceMeters = (fix: Pin, pin: MaybePin | null | undefined): number | null =>
  isPin(pin) ? Math.round(haversineMeters(fix, pin)) : null;

export function geofenceBadge(distance: Distance): GeofenceBadge | null {
  if (distance == null || !Number.isFinite(distance)) return null;
  // Tested first, because a distance of 5001 would otherwise end as away; 5000 itself is still
  // away.
  if (distance > IMPLAUSIBLE_DISTANCE_METERS) return 'inaccurate';
  return distance <= GEOFENCE_ON_SITE_METERS ? 'on_site' : 'away';
}

export function geofenceSpokenLabel(badge: GeofenceBadge): string {
  return badge === 'away' ? 'Away' : GEOFENCE_PIN_HINT[badge];
}

export function visitGeoStateLabel(distance: Distance): string | null {
  const badge = geofenceBadge(distance);
  return badge && geofenceSpokenLabel(badge);
}

export const activeVisitGeoLine = (distance: Distance): string =>
  ['Active visit', visitGeoStateLabel(distance)].filter(Boolean).join(' · ');

/** "1.2 km away" */
export function fieldDistanceLabel(distance: Distance): string | null {
  const badge = geofenceBadge(distance);
  // A badge already implies a distance; the second test is there for the type checker.
  if (!badge || distance == null) return null;
  return badge === 'inaccurate' ? GEOFENCE_PIN_HINT.inaccurate : `${(distance / 1000).toFixed(1)} km away`;
}
