/**
 * Turns a two-letter country code into a latitude and longitude rectangle. One lookup cleans the
 * code, checks it against the table and builds a new object; it answers null for an unlisted
 * country, and the other wraps it and puts Ghana in place of that null. A caller that must tell an
 * unknown country from Ghana therefore needs the first. The rectangles overlap: latitude 6.5,
 * longitude 0.5 lies in both GH and TG, so being inside a box doesn't prove the country.
 */
export interface CountryBox {
  minLatitude: number;
  maxLatitude: number;
  minLongitude: number;
  maxLongitude: number;
}

/** Approximate limits of the countries the system is sold in: latitudes, then longitudes, smallest first. */
const LIMITS = {
  GH: [4.73, 11.17, -3.26, 1.19],
  NG: [4.27, 13.89, 2.67, 14.68],
  CI: [4.34, 10.74, -8.6, -2.49],
  SN: [12.31, 16.69, -17.54, -11.35],
  GM: [13.06, 13.83, -16.83, -13.79],
  SL: [6.92, 10, -13.3, -10.27],
  LR: [4.35, 8.55, -11.49, -7.37],
  BJ: [6.23, 12.42, 0.77, 3.85],
  TG: [6.1, 11.14, -0.15, 1.81],
  BF: [9.4, 15.08, -5.52, 2.41],
  ML: [10.16, 25, -12.24, 4.27],
  NE: [11.69, 23.53, 0.17, 16],
  CM: [1.65, 13.08, 8.5, 16.19],
  CG: [-5.03, 3.7, 11.2, 18.65],
  CD: [-13.46, 5.39, 12.2, 31.31],
  KE: [-4.68, 5.03, 33.91, 41.91],
  UG: [-1.48, 4.23, 29.57, 35],
  TZ: [-11.75, -0.99, 29.33, 40.44],
  RW: [-2.84, -1.05, 28.86, 30.9],
  BI: [-4.47, -2.31, 29, 30.85],
  ET: [3.4, 14.89, 33, 47.99],
  SO: [-1.67, 11.98, 40.99, 51.41],
  ZA: [-34.84, -22.13, 16.45, 32.89],
  ZW: [-22.42, -15.61, 25.24, 33.06],
  ZM: [-18.08, -8.2, 22, 33.71],
  MW: [-17.13, -9.37, 32.67, 35.92],
  MZ: [-26.87, -10.47, 30.21, 40.84],
  NA: [-28.97, -16.96, 11.72, 25.26],
  BW: [-26.91, -17.78, 20, 29.37],
  SZ: [-27.32, -25.72, 30.79, 32.14],
  LS: [-30.68, -28.57, 27.01, 29.46],
  EG: [22, 31.67, 24.7, 36.9],
  SD: [8.68, 22.23, 21.81, 38.61],
  SS: [3.49, 12.24, 23.44, 35.95],
  DZ: [18.97, 37.09, -8.68, 11.98],
  MA: [27.67, 35.93, -13.17, -1],
  TN: [30.23, 37.35, 7.52, 11.6],
  LY: [19.5, 33.17, 9.39, 25.15],
  MR: [14.72, 27.3, -17.07, -4.83],
  GN: [7.19, 12.67, -15.08, -7.64],
  GW: [10.86, 12.69, -16.72, -13.64],
  GA: [-3.98, 2.32, 8.7, 14.5],
  GQ: [0.91, 2.35, 9.3, 11.34],
} as const satisfies Record<string, readonly [number, number, number, number]>;

/**
 * Looks at the table's own keys, where `in` would also accept inherited names such as toString.
 * Keys are upper case, so the code must be too.
 */
const isListed = (code: string): code is keyof typeof LIMITS => Object.hasOwn(LIMITS, code);

export function knownCountryBox(countryCode?: string | null): CountryBox | null {
  const code = countryCode?.trim().toUpperCase() ?? '';
  if (!isListed(code)) return null;
  // The order must follow the table's. All four are numbers, so the compiler wouldn't notice a
  // swapped pair.
  const [minLatitude, maxLatitude, minLongitude, maxLongitude] = LIMITS[code];
  return { minLatitude, maxLatitude, minLongitude, maxLongitude };
}

/** A country that isn't listed takes Ghana's box. */
export const countryBox = (countryCode?: string | null): CountryBox =>
  knownCountryBox(countryCode) ?? (knownCountryBox('GH') as CountryBox);
