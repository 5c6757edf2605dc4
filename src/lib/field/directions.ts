/**
 * Builds a route link from points written as encoded "latitude,longitude" text. The platform 'ios'
 * gets Apple Maps and anything else Google Maps.
 */
interface Point {
  latitude: number;
  longitude: number;
}

const pointText = ({ latitude, longitude }: Point) => encodeURIComponent(`${latitude},${longitude}`);

/** A link that opens the device's maps with the way to a place. */
export function shopDirectionsUrl({
  origin,
  platform,
  ...destination
}: Point & { origin?: Point | null; platform?: string }): string {
  // An origin with a missing or non-finite coordinate is left out of the link.
  const from = origin && Number.isFinite(origin.latitude) && Number.isFinite(origin.longitude) && pointText(origin);
  const to = pointText(destination);
  if (platform === 'ios') return `https://maps.apple.com/?${from ? `saddr=${from}&` : ''}daddr=${to}`;
  return `https://www.google.com/maps/dir/?api=1&${from ? `origin=${from}&` : ''}destination=${to}`;
}
