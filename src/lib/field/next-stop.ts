/*
 * Ranks shops around a rep's position and gives them badges for the list of stops. Each candidate
 * is first given a distance, or null where the rep or the shop has no usable pin. With a plausible
 * nearest shop, debtors within a ring around the rep lead, then farther shops by distance, then
 * those without a pin. Otherwise distances are dropped and debt, then name, decides. Badges are
 * worked out from the finished order, and the input array is never reordered.
 */
import type { Pin } from '@/lib/location/places';
import { haversineMeters } from '@/lib/location/places';
import { trimmedText } from '@/lib/values/words';
import { IMPLAUSIBLE_DISTANCE_METERS, isPin, type MaybePin } from './geofence';

// Which shop a sales rep goes to next: those nearby that owe most, then by distance.

export const NEXT_STOP_LIMIT = 24;
export const NEARBY_FLOOR_METERS = 1000;
const RING_FACTOR = 3;

export type NextStopBadge = 'nearest' | 'owing' | 'today';
export type NextStopSource = 'today' | 'book';

export interface NextStopCandidate extends MaybePin {
  customerId: string;
  name: string;
  balanceCents?: number | null;
  /** Set for the stops of today's route. */
  routeSequence?: number | null;
}

/**
 * Any distance or badge that the incoming shop carries is dropped from the type, since the ranking
 * sets its own.
 */
export type RankedStop<Shop> = Omit<Shop, 'distanceMeters' | 'badge'> & {
  distanceMeters: number | null;
  badge: NextStopBadge | null;
};

/**
 * A missing or non-finite balance and a credit below 0 all count as owing nothing, so a credit of
 * -500 ranks level with 0.
 */
const owedBy = (shop: NextStopCandidate) =>
  Number.isFinite(shop.balanceCents) ? Math.max(0, Number(shop.balanceCents)) : 0;

const byOwed = (a: NextStopCandidate, b: NextStopCandidate) => owedBy(b) - owedBy(a);
const byOwedThenName = (a: NextStopCandidate, b: NextStopCandidate) =>
  byOwed(a, b) || a.name.localeCompare(b.name, undefined, { sensitivity: 'base' });

type Placed<Shop> = Shop & { distanceMeters: number | null };

/** "nearest" when the shops are ordered by distance. */
export function rankNextStop<Shop extends NextStopCandidate>({
  candidates,
  fix,
  source = 'book',
  limit = source === 'today' ? candidates.length : NEXT_STOP_LIMIT,
}: {
  candidates: readonly Shop[];
  fix?: MaybePin | null;
  source?: NextStopSource;
  limit?: number;
}): { mode: 'nearest' | 'carousel'; source: NextStopSource; shops: RankedStop<Shop>[] } {
  // A negative limit becomes 0, because slice(0, -1) would drop the last shop instead of returning
  // none.
  const size = Math.max(0, limit);
  const placed = candidates.map((shop): Placed<Shop> => ({ ...shop, distanceMeters: distanceTo(shop, fix) }));
  const near = placed.filter((shop) => shop.distanceMeters !== null).sort(byDistance);
  // With no measurable shop this is infinity, so the check below falls to the carousel as it does
  // for an implausible fix.
  const nearest = near[0]?.distanceMeters ?? Number.POSITIVE_INFINITY;
  if (nearest > IMPLAUSIBLE_DISTANCE_METERS) {
    // Distances are cleared here, so no shop can get the "nearest" badge from a position that is
    // not believed.
    const shops = placed.map((shop) => ({ ...shop, distanceMeters: null })).sort(byOwedThenName);
    return { mode: 'carousel', source, shops: withBadges(shops.slice(0, size)) };
  }
  // A nearest shop at 200 m gives 600, raised to 1000 m; one at 500 m gives 1500 m. The nearest
  // shop is thus always inside its own ring.
  const radius = Math.max(NEARBY_FLOOR_METERS, RING_FACTOR * nearest);
  const isInRing = (shop: Placed<Shop>) => (shop.distanceMeters ?? 0) <= radius;
  const ordered = [
    ...near.filter(isInRing).sort((a, b) => byOwed(a, b) || byDistance(a, b)),
    ...near.filter((shop) => !isInRing(shop)).sort((a, b) => byDistance(a, b) || byOwed(a, b)),
    ...placed.filter((shop) => shop.distanceMeters === null).sort(byOwedThenName),
  ];
  return { mode: 'nearest', source, shops: withBadges(ordered).slice(0, size) };
}

const distanceTo = (shop: MaybePin, fix: MaybePin | null | undefined): number | null =>
  isPin(fix) && isPin(shop) ? Math.round(haversineMeters(fix, shop)) : null;

/**
 * The zeros only satisfy the type: callers filter out null distances first, otherwise unplaced
 * shops would sort as the closest.
 */
const byDistance = (a: { distanceMeters: number | null }, b: { distanceMeters: number | null }) =>
  (a.distanceMeters ?? 0) - (b.distanceMeters ?? 0);

function withBadges<Shop extends NextStopCandidate>(shops: readonly Placed<Shop>[]): RankedStop<Shop>[] {
  // Filtering makes a copy, so sorting here leaves the display order alone. Equal distances go to
  // the shop that comes first in that order.
  const nearest = shops.filter((shop) => shop.distanceMeters !== null).sort(byDistance)[0];
  const owing = shops.filter((shop) => owedBy(shop) > 0).sort(byOwed)[0];
  const badgeOf = (shop: Shop): NextStopBadge | null => {
    // A shop that is both nearest and the largest debtor shows "nearest", and "owing" does not
    // pass on to the next debtor.
    if (shop.customerId === nearest?.customerId) return 'nearest';
    if (shop.customerId === owing?.customerId) return 'owing';
    return shop.routeSequence == null ? null : 'today';
  };
  return shops.map((shop) => ({ ...shop, badge: badgeOf(shop) }));
}

/** Nobody can visit a shop without one. */
export const nextStopVisitCustomerId = (shop: { customerId?: string | null } | null | undefined): string | null =>
  trimmedText(shop?.customerId);

export const shopHasMapPin = (shop: MaybePin): shop is Pin => isPin(shop);

export const beginVisitButtonLabel = (): string => 'Begin visit';

export const beginVisitAccessibilityLabel = (name: string | null | undefined): string =>
  name?.trim() ? `Begin visit with ${name.trim()}` : beginVisitButtonLabel();

export function clientCarouselBadgeLabel(badge: NextStopBadge | null): string {
  if (badge === 'nearest') return 'Nearest';
  return badge === 'owing' ? 'Owing' : 'Today';
}
