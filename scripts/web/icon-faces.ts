import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import subsetFont from 'subset-font';

const GLYPHS = '@expo/vector-icons/build/vendor/react-native-vector-icons/glyphmaps/Ionicons.json';

/**
 * Writes a small font with the icons that the sources name, so that no screen waits for the 1,300 others. The browser
 * fetches the whole font only when a page shows one of those.
 */
export async function iconFaces(folder: string, files: readonly string[], sources: readonly string[]) {
  const whole = files.find((path) => /\/Ionicons\.[^/]+\.ttf$/.test(path));
  if (!whole) throw new Error('The export holds no icon font.');
  const characters = namedIcons(sources);
  const font = await subsetFont(readFileSync(join(folder, whole)), String.fromCodePoint(...characters), {
    targetFormat: 'woff2',
  });
  const file = `/assets/icons.${createHash('sha256').update(font).digest('hex').slice(0, 32)}.woff2`;
  writeFileSync(join(folder, file), font);
  const face = (path: string, rest = '') => `@font-face{font-family:ionicons;src:url("${path}")${rest}}`;
  const range = characters.map((character) => `U+${character.toString(16)}`).join();
  return { file, css: face(whole) + face(file, `;unicode-range:${range}`) };
}

/** Every text in the sources that is an icon's name, with its counterpart: screens switch between filled and outline. */
function namedIcons(sources: readonly string[]): number[] {
  const glyphs: Record<string, number> = createRequire(import.meta.url)(GLYPHS);
  const names = new Set<string>();
  for (const source of sources) {
    for (const [, name = ''] of source.matchAll(/['"`]([a-z\d-]+)['"`]/g)) {
      const filled = name.replace(/-outline$/, '');
      names.add(filled).add(`${filled}-outline`);
    }
  }
  return [...names].flatMap((name) => (Object.hasOwn(glyphs, name) ? (glyphs[name] ?? []) : [])).sort((a, b) => a - b);
}
