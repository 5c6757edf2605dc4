import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildSync } from 'esbuild';
import { iconFaces } from './icon-faces';

const SERVICE_WORKER = fileURLToPath(new URL('./service-worker.ts', import.meta.url));

/** The typeface in which the first screen is drawn: it waits for these. */
const FIRST_FONTS = /\/inter-latin-\d+-normal\./;

/** Makes an exported folder a release that browsers can install. */
export async function finishRelease(folder: string, sources: readonly string[]): Promise<void> {
  const icons = await iconFaces(folder, filesIn(folder), sources);
  const fonts = [icons.file, ...filesIn(folder).filter((path) => FIRST_FONTS.test(path))];
  const preloads = fonts.map((path) => `<link rel="preload" as="font" crossorigin href="${path}" />`).join('');
  const page = join(folder, 'index.html');
  const head = `${preloads}<style id="expo-generated-fonts">${icons.css}</style></head>`;
  writeFileSync(
    page,
    readFileSync(page, 'utf8').replace('</head>', () => head),
  );
  sealRelease(folder);
}

/** Writes who keeps the release in the browser, with the list of its files, and names the release in its page. */
export function sealRelease(folder: string): void {
  const worker = join(folder, 'service-worker.js');
  rmSync(worker, { force: true });
  const hasCollector = Boolean(process.env.EXPO_PUBLIC_ERROR_REPORT_URL?.trim());
  const paths = filesIn(folder)
    .filter((path) => !/\.map$|^\/(index\.html|metadata\.json|\.sources|product_mock_\w\.html)$/.test(path))
    // Nothing loads it where errors are reported to nobody.
    .filter((path) => hasCollector || !/error-collector-\w+\.js$/.test(path));
  const files = Object.fromEntries(paths.map((path) => [path, hashOf(readFileSync(join(folder, path)))]));
  const page = join(folder, 'index.html');
  const html = readFileSync(page, 'utf8').replace(/ data-release="\w*"/, '');
  const id = createHash('sha256').update(html).update(JSON.stringify(files)).digest('hex').slice(0, 16);
  writeFileSync(page, html.replace('<html', `<html data-release="${id}"`));
  buildSync({
    entryPoints: [SERVICE_WORKER],
    outfile: worker,
    bundle: true,
    minify: true,
    format: 'iife',
    define: { RELEASE: JSON.stringify({ id, files }) },
  });
}

const hashOf = (content: Buffer) => `sha256-${createHash('sha256').update(content).digest('base64')}`;

function filesIn(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => `/${relative(folder, join(entry.parentPath, entry.name)).split(sep).join('/')}`)
    .sort();
}
