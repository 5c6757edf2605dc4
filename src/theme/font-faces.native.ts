/*
 * Loads the font files of one typeface from the bundled packages and registers them under family
 * names that the caller chooses. The table maps typeface and weight to a file, and the loader
 * joins it with the caller's map of family to weight. `font-faces.ts` exports a function of the
 * same name and signature, so callers needn't know which one they got.
 */
import { loadAsync } from 'expo-font';
import type { FaceWeight } from './font-faces';

export type { FaceWeight } from './font-faces';

/**
 * Each `require` names its file in full, because the bundler resolves these calls at build time
 * and can't follow a path put together at run time. The function around it delays the lookup until
 * the face is wanted.
 */
const FACES: Record<string, Record<FaceWeight, () => number>> = {
  inter: {
    regular: () => require('@expo-google-fonts/inter/400Regular/Inter_400Regular.ttf'),
    medium: () => require('@expo-google-fonts/inter/500Medium/Inter_500Medium.ttf'),
    semiBold: () => require('@expo-google-fonts/inter/600SemiBold/Inter_600SemiBold.ttf'),
    bold: () => require('@expo-google-fonts/inter/700Bold/Inter_700Bold.ttf'),
  },
  plex: {
    regular: () => require('@expo-google-fonts/ibm-plex-sans/400Regular/IBMPlexSans_400Regular.ttf'),
    medium: () => require('@expo-google-fonts/ibm-plex-sans/500Medium/IBMPlexSans_500Medium.ttf'),
    semiBold: () => require('@expo-google-fonts/ibm-plex-sans/600SemiBold/IBMPlexSans_600SemiBold.ttf'),
    bold: () => require('@expo-google-fonts/ibm-plex-sans/700Bold/IBMPlexSans_700Bold.ttf'),
  },
  jakarta: {
    regular: () => require('@expo-google-fonts/plus-jakarta-sans/400Regular/PlusJakartaSans_400Regular.ttf'),
    medium: () => require('@expo-google-fonts/plus-jakarta-sans/500Medium/PlusJakartaSans_500Medium.ttf'),
    semiBold: () => require('@expo-google-fonts/plus-jakarta-sans/600SemiBold/PlusJakartaSans_600SemiBold.ttf'),
    bold: () => require('@expo-google-fonts/plus-jakarta-sans/700Bold/PlusJakartaSans_700Bold.ttf'),
  },
  source: {
    regular: () => require('@expo-google-fonts/source-sans-3/400Regular/SourceSans3_400Regular.ttf'),
    medium: () => require('@expo-google-fonts/source-sans-3/500Medium/SourceSans3_500Medium.ttf'),
    semiBold: () => require('@expo-google-fonts/source-sans-3/600SemiBold/SourceSans3_600SemiBold.ttf'),
    bold: () => require('@expo-google-fonts/source-sans-3/700Bold/SourceSans3_700Bold.ttf'),
  },
};

/** Loads faces of one typeface, each under the family name given for its weight. */
export async function loadFontFaces(typeface: string, families: Record<string, FaceWeight>): Promise<void> {
  const faces = FACES[typeface];
  // An unknown typeface rejects the promise before any face is loaded.
  if (!faces) throw new Error(`No typeface "${typeface}"`);
  // Turns family to weight into family to file: `{ Inter_700Bold: 'bold' }` with 'plex' registers
  // the bold Plex file as Inter_700Bold.
  const wanted = Object.entries(families).map(([family, weight]) => [family, faces[weight]()] as const);
  await loadAsync(Object.fromEntries(wanted));
}
