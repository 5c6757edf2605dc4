/**
 * Works with points in decimal degrees: the distance between two, a rough test of the country, the
 * centres of towns, and the reading and rounding of coordinates. The functions are independent of
 * each other and keep no state; the town table is built once, when the module loads.
 */
export interface Pin {
  latitude: number;
  longitude: number;
}

/**
 * The formula needs twice the radius, so the diameter saves a factor.
 */
const EARTH_DIAMETER_METERS = 12_742_000;

export function haversineMeters(from: Pin, to: Pin): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const haversine = (degrees: number) => Math.sin(radians(degrees) / 2) ** 2;
  const eastward =
    Math.cos(radians(from.latitude)) * Math.cos(radians(to.latitude)) * haversine(to.longitude - from.longitude);
  // Rounding can lift the root just above 1 for points on opposite sides of the globe, and
  // `Math.asin` would then give NaN.
  return EARTH_DIAMETER_METERS * Math.asin(Math.min(1, Math.sqrt(haversine(to.latitude - from.latitude) + eastward)));
}

/**
 * A rectangle around the country, edges included, so points just across a border can pass as well.
 * NaN fails.
 */
export const isInsideGhana = (latitude: number, longitude: number): boolean =>
  latitude >= 4.5 && latitude <= 11.3 && longitude >= -3.4 && longitude <= 1.4;

/**
 * Alternative names need rows of their own, as "sekondi" and "sekondi-takoradi" have with the same
 * centre.
 */
const CENTRES: [town: string, latitude: number, longitude: number][] = [
  ['accra', 5.6037, -0.187],
  ['tema', 5.6698, -0.0166],
  ['madina', 5.6833, -0.1667],
  ['kasoa', 5.5345, -0.4168],
  ['kumasi', 6.6885, -1.6244],
  ['obuasi', 6.2023, -1.6641],
  ['tamale', 9.4008, -0.8393],
  ['takoradi', 4.8986, -1.7554],
  ['sekondi-takoradi', 4.9344, -1.7133],
  ['sekondi', 4.9344, -1.7133],
  ['cape coast', 5.1053, -1.2466],
  ['koforidua', 6.0941, -0.2591],
  ['ho', 6.6008, 0.4713],
  ['sunyani', 7.3349, -2.3123],
  ['techiman', 7.5833, -1.9333],
  ['bolgatanga', 10.7856, -0.8514],
  ['wa', 10.0607, -2.5019],
  ['winneba', 5.3511, -0.6231],
  ['nkawkaw', 6.5511, -0.7667],
  ['tarkwa', 5.3018, -1.9931],
  ['hohoe', 7.1519, 0.4736],
  ['yendi', 9.4428, -0.0099],
  ['dambai', 8.0667, 0.1833],
  ['sefwi wiawso', 6.2, -2.4833],
  ['nalerigu', 10.5273, -0.3698],
  ['damongo', 9.0833, -1.8167],
  ['goaso', 6.8036, -2.5172],
];

/** By the town's name in lower case. */
export const TOWN_CENTRES: ReadonlyMap<string, Pin> = new Map(
  CENTRES.map(([town, latitude, longitude]) => [town, { latitude, longitude }]),
);

/** The number that the text begins with, if it lies on that axis. */
export function parseCoordinateInput(text: string, axis: keyof Pin): number | null {
  // Text behind the number is ignored: "5.6 N" gives 5.6. Without a number this is NaN, which
  // fails the comparison below and so ends as null, as 91 does for a latitude.
  const degrees = Number.parseFloat(text);
  return Math.abs(degrees) <= (axis === 'latitude' ? 90 : 180) ? degrees : null;
}

/** Six decimals are a hand's breadth. */
export const roundPin = ({ latitude, longitude }: Pin): Pin => ({
  latitude: Number(latitude.toFixed(6)),
  longitude: Number(longitude.toFixed(6)),
});
