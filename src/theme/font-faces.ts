import { loadAsync } from 'expo-font';

export type FaceWeight = 'regular' | 'medium' | 'semiBold' | 'bold';

/** Each typeface is imported when it is chosen, so that the first screen fetches one of them only. */
const FACES: Record<string, Record<FaceWeight, () => number>> = {
  inter: {
    regular: () => require('@fontsource/inter/files/inter-latin-400-normal.woff2'),
    medium: () => require('@fontsource/inter/files/inter-latin-500-normal.woff2'),
    semiBold: () => require('@fontsource/inter/files/inter-latin-600-normal.woff2'),
    bold: () => require('@fontsource/inter/files/inter-latin-700-normal.woff2'),
  },
  plex: {
    regular: () => require('@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-400-normal.woff2'),
    medium: () => require('@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-500-normal.woff2'),
    semiBold: () => require('@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-600-normal.woff2'),
    bold: () => require('@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-700-normal.woff2'),
  },
  jakarta: {
    regular: () => require('@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-400-normal.woff2'),
    medium: () => require('@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-500-normal.woff2'),
    semiBold: () => require('@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-600-normal.woff2'),
    bold: () => require('@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-700-normal.woff2'),
  },
  source: {
    regular: () => require('@fontsource/source-sans-3/files/source-sans-3-latin-400-normal.woff2'),
    medium: () => require('@fontsource/source-sans-3/files/source-sans-3-latin-500-normal.woff2'),
    semiBold: () => require('@fontsource/source-sans-3/files/source-sans-3-latin-600-normal.woff2'),
    bold: () => require('@fontsource/source-sans-3/files/source-sans-3-latin-700-normal.woff2'),
  },
};

/** Loads faces of one typeface, each under the family name given for its weight. */
export async function loadFontFaces(typeface: string, families: Record<string, FaceWeight>): Promise<void> {
  const faces = FACES[typeface];
  if (!faces) throw new Error(`No typeface "${typeface}"`);
  const wanted = Object.entries(families).map(([family, weight]) => [family, faces[weight]()] as const);
  await loadAsync(Object.fromEntries(wanted));
}
