import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildSync } from 'esbuild';
import { iconFaces } from './icon-faces';

const SERVICE_WORKER = fileURLToPath(new URL('./service-worker.ts', import.meta.url));

/** The typeface in which the first screen is drawn: it waits for these. */
const FIRST_FONTS = /\/inter-latin-\d+-normal\./;

/** Makes an exported folder a release that browsers can install: its page, the list of its files, and who keeps them. */
export function finishRelease(folder: string, sources: readonly string[]): void {
  const page = join(folder, 'index.html');
  const icons = iconFaces(folder, filesIn(folder), sources);
  const files = filesIn(folder).filter((path) => !/\.map$|^\/(index\.html|metadata\.json)$/.test(path));
  const fonts = [icons.file, ...files.filter((path) => FIRST_FONTS.test(path))];
  const preloads = fonts.map((path) => `<link rel="preload" as="font" crossorigin href="${path}" />`).join('');
  const head = `${preloads}<style id="expo-generated-fonts">${icons.css}</style></head>`;
  const html = readFileSync(page, 'utf8').replace('</head>', () => head);

  const hashes = Object.fromEntries(files.map((path) => [path, hashOf(readFileSync(join(folder, path)))]));
  const id = createHash('sha256').update(html).update(JSON.stringify(hashes)).digest('hex').slice(0, 16);
  writeFileSync(page, html.replace('<html ', `<html data-release="${id}" `));
  buildSync({
    entryPoints: [SERVICE_WORKER],
    outfile: join(folder, 'service-worker.js'),
    minify: true,
    format: 'iife',
    define: { RELEASE: JSON.stringify({ id, files: hashes }) },
  });
}

const hashOf = (content: Buffer) => `sha256-${createHash('sha256').update(content).digest('base64')}`;

function filesIn(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => `/${relative(folder, join(entry.parentPath, entry.name)).split(sep).join('/')}`)
    .sort();
}
