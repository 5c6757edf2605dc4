/*
 * Loads a typeface in the browser in two parts. The basic Latin files are loaded at once and
 * awaited, while the extended ones are only announced to the document with the characters they
 * cover. Both parts go under the same family name, so the browser picks the file for each
 * character and texts name one family only. The two tables must hold the same typefaces, since the
 * loader refuses one that is missing from either.
 */
import { Asset } from 'expo-asset';
import { loadAsync } from 'expo-font';

/**
 * The keys of both tables here and of the native one: a new weight needs a file for each typeface
 * in all three.
 */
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

/**
 * The cedi and naira signs, and letters such as Ɛ and Ɔ in people's names, lie in a second file of each face. Without
 * it a browser draws them thin, in its own serif type, in the middle of every amount.
 */
const EXTENDED_FACES: Record<string, Record<FaceWeight, () => number>> = {
  inter: {
    regular: () => require('@fontsource/inter/files/inter-latin-ext-400-normal.woff2'),
    medium: () => require('@fontsource/inter/files/inter-latin-ext-500-normal.woff2'),
    semiBold: () => require('@fontsource/inter/files/inter-latin-ext-600-normal.woff2'),
    bold: () => require('@fontsource/inter/files/inter-latin-ext-700-normal.woff2'),
  },
  plex: {
    regular: () => require('@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-ext-400-normal.woff2'),
    medium: () => require('@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-ext-500-normal.woff2'),
    semiBold: () => require('@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-ext-600-normal.woff2'),
    bold: () => require('@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-ext-700-normal.woff2'),
  },
  jakarta: {
    regular: () => require('@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-ext-400-normal.woff2'),
    medium: () => require('@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-ext-500-normal.woff2'),
    semiBold: () => require('@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-ext-600-normal.woff2'),
    bold: () => require('@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-ext-700-normal.woff2'),
  },
  source: {
    regular: () => require('@fontsource/source-sans-3/files/source-sans-3-latin-ext-400-normal.woff2'),
    medium: () => require('@fontsource/source-sans-3/files/source-sans-3-latin-ext-500-normal.woff2'),
    semiBold: () => require('@fontsource/source-sans-3/files/source-sans-3-latin-ext-600-normal.woff2'),
    bold: () => require('@fontsource/source-sans-3/files/source-sans-3-latin-ext-700-normal.woff2'),
  },
};

/**
 * Covers the cedi (U+20B5), the naira (U+20A6), Ɛ (U+0190) and Ɔ (U+0186). The gap at U+20AC is
 * the euro sign, which is so left to the basic face. A character outside these ranges never makes
 * the browser fetch an extended file.
 */
const EXTENDED_RANGE = 'U+0100-02FF, U+1E00-1EFF, U+20A0-20AB, U+20AD-20C0';

/** The browser fetches the file when a page first shows one of its characters. */
function offerExtendedFace(family: string, file: number): void {
  // The bundler gives a `require` of a font as a number; expo-asset turns that into an address the
  // browser can load.
  const source = `url("${Asset.fromModule(file).uri}")`;
  // Adding a second face under a family name doesn't replace the first: the range limits it to its
  // own characters. With 'swap' the text shows in a fallback font until the file has arrived,
  // instead of staying invisible.
  document.fonts.add(new FontFace(family, source, { unicodeRange: EXTENDED_RANGE, display: 'swap' }));
}

/** Loads faces of one typeface, each under the family name given for its weight. */
export async function loadFontFaces(typeface: string, families: Record<string, FaceWeight>): Promise<void> {
  const faces = FACES[typeface];
  const extended = EXTENDED_FACES[typeface];
  // Checked before any loading, so a typeface that lacks one of its two parts registers nothing.
  if (!faces || !extended) throw new Error(`No typeface "${typeface}"`);
  // Calls only the functions of the weights asked for: the picker's samples ask for 'regular'
  // alone, so the other three files aren't touched.
  const wanted = Object.entries(families).map(([family, weight]) => [family, faces[weight]()] as const);
  // The promise settles with the basic faces. If one of them fails to load, the extended faces
  // aren't announced either.
  await loadAsync(Object.fromEntries(wanted));
  // Takes the same families and weights as above; a different name here would leave the cedi sign
  // without its face.
  for (const [family, weight] of Object.entries(families)) offerExtendedFace(family, extended[weight]());
}
