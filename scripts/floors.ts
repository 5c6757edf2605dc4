/**
 * The half of `npm run lint` that knows the house: an import runs down these lists, never up, a route holds no
 * screen of its own, screens write dates and counts in one way, an unread list is no empty one, the map of the house
 * names nothing that is gone, and the server's page tells of each call.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { posix, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { mistoldCalls } from './mistold-calls';

/** Names on one line stand on one floor. */
const HOUSE = [
  ['features'],
  ['components'],
  ['theme'],
  ['services'],
  ['stores'],
  ['db'],
  ['lib'],
  ['platform', 'constants'],
];

const SERVICES = [
  'device',
  'session',
  'sync',
  'reports',
  'organisation',
  'payouts',
  'field',
  'orders',
  'printing',
  'sales',
  'receivables',
  'customers',
  'stock',
  'catalog',
  'settings',
  'messages',
  'documents',
  'local-write',
  'access',
  'api',
];

const IMPORT = /(?:\bfrom|\bimport\(?|\brequire\()\s*'((?:@\/|\.)[^']*)'/g;

/** Tests stand outside the house: they put together what they check. */
const isTest = (file: string) => /\.test\.tsx?$|(^|[/-])testing(\.tsx?$|\/)/.test(file);

/** Why `file` may not import `target`, or null when it may. Both are paths below `src/`. */
export function objection(file: string, target: string): string | null {
  const [fromTop = '', fromFolder = ''] = file.split('/');
  const [toTop = '', toFolder = ''] = target.split('/');
  const floorOf = (name: string) => HOUSE.findIndex((floor) => floor.includes(name));
  if (floorOf(toTop) < 0) return 'the application imports nothing from outside its floors';
  if (floorOf(toTop) < floorOf(fromTop)) return `${toTop}/ stands above ${fromTop}/`;
  if (fromTop !== toTop || fromFolder === toFolder) return null;
  // The shell is the frame that holds the other features.
  if (fromTop === 'features' && fromFolder !== 'shell')
    return 'a feature reaches another only through a service or a store';
  if (fromTop !== 'services') return null;
  const unknown = [fromFolder, toFolder].find((folder) => !SERVICES.includes(folder));
  if (unknown) return `services/${unknown} has no floor in scripts/floors.ts`;
  return SERVICES.indexOf(toFolder) < SERVICES.indexOf(fromFolder)
    ? `services/${toFolder} stands above services/${fromFolder}`
    : null;
}

export function upwardImports(file: string, code: string): string[] {
  if (isTest(file)) return [];
  return [...code.matchAll(IMPORT)].flatMap(([, path = '']) => {
    const target = path.startsWith('@/') ? path.slice(2) : posix.join(posix.dirname(file), path);
    const why = /\.(png|jpg|svg|ttf|woff2|json)$|app\.config$/.test(path) ? null : objection(file, target);
    return why ? [`src/${file} imports '${path}': ${why}`] : [];
  });
}

const OWN_WAY_TO_WRITE = /\.toLocale(?:Date|Time)?String\(|new Intl\.DateTimeFormat\(/;

export function ownDates(file: string, code: string): string[] {
  if (isTest(file) || !/^(features|components)\//.test(file)) return [];
  return code
    .split('\n')
    .flatMap((line, at) =>
      OWN_WAY_TO_WRITE.test(line)
        ? [
            `src/${file}:${at + 1} writes a date or a count its own way: take formatStoreDateTime (lib/dates/store-instant) or formatCount (lib/text/count)`,
          ]
        : [],
    );
}

/** A date that is read while drawing stays yesterday's over midnight. Where it isn't drawn, the line above says so. */
export function ownToday(file: string, code: string): string[] {
  if (isTest(file) || !/^(features|components)\//.test(file)) return [];
  const lines = code.split('\n');
  return lines.flatMap((line, at) =>
    /businessDateInTimezone\(.*(new Date\(\)|Date\.now\(\))/.test(line) && !lines[at - 1]?.trim().startsWith('//')
      ? [`src/${file}:${at + 1} asks for today once: take useBusinessToday (components/dates), which moves on`]
      : [],
  );
}

const IS_SAMPLE = /^features\/(gallery\/|.*\/sample\.ts$)/;

/** A shop in Lagos doesn't sell in cedis. The signs that a price list may have are known to the reader of its cells. */
export function fixedCurrency(file: string, code: string): string[] {
  const isAsked = /^(features|components|lib\/intake|lib\/pricing)\//.test(file) && file !== 'lib/intake/cells.ts';
  if (isTest(file) || !isAsked || IS_SAMPLE.test(file)) return [];
  const lines = code.split('\n');
  const isComment = (line = '') => /^\s*(\/\/|\/?\*)/.test(line);
  return lines.flatMap((line, at) =>
    line.includes('₵') && !isComment(line) && !isComment(lines[at - 1])
      ? [`src/${file}:${at + 1} writes the cedi's sign: take formatCurrency or editorCurrencySign (lib/money)`]
      : [],
  );
}

/** A page may be about another outlet than the open one, and the Control Centre has none open. */
export function openOutletsPlace(file: string, code: string): string[] {
  if (isTest(file) || !/^(features|components)\//.test(file) || file.startsWith('components/place/')) return [];
  return code
    .split('\n')
    .flatMap((line, at) =>
      /selectedStore\??\.(currency_code|country_code|timezone)/.test(line)
        ? [`src/${file}:${at + 1} takes the open outlet for the page's: take usePlace (components/place)`]
        : [],
    );
}

/** Where an empty list does no harm, the line above says why. */
export function emptyForUnread(file: string, code: string): string[] {
  if (isTest(file) || !file.startsWith('features/')) return [];
  const lines = code.split('\n');
  return lines.flatMap((line, at) =>
    line.includes('.catch(() => [])') && !lines[at - 1]?.trim().startsWith('//')
      ? [`src/${file}:${at + 1} takes a list that couldn't be read for an empty one: say "not read" (null, Loaded)`]
      : [],
  );
}

const LIST = /(?<!\w)<(?:ScrollView|FlatList|SectionList)\b/g;

/** On Android a list spends the first tap on closing the keyboard, also where only a scanner types. */
export function lostTaps(file: string, code: string): string[] {
  if (isTest(file)) return [];
  const lists = code.match(LIST)?.length ?? 0;
  return lists > (code.match(/\bkeyboardShouldPersistTaps=/g)?.length ?? 0)
    ? [`src/${file} has a list that loses the first tap: give it keyboardShouldPersistTaps="handled"`]
    : [];
}

/** What tests share asks for Vitest, and a benchmark runs without. */
export function benchmarkOnTests(file: string, code: string): string[] {
  const isOfTests = (path: string) => path.startsWith('../test/') || (path.startsWith('@/') && isTest(`${path}.ts`));
  return [...code.matchAll(IMPORT)].flatMap(([, path = '']) =>
    isOfTests(path) ? [`bench/${file} imports '${path}', which only tests can load`] : [],
  );
}

const LONGEST_ROUTE = 20;

/** A route names a screen; what it does stands in the feature. */
export const thickRoutes = (file: string, code: string): string[] =>
  code.split('\n').length > LONGEST_ROUTE ? [`routes/${file} is no thin file: its screen belongs in features/`] : [];

interface Text {
  file: string;
  code: string;
}

/**
 * What stands in backticks is a path, from any folder on, an address of the server, or a name from the code. A command or
 * an example is none of them.
 */
export function goneNames(pages: readonly Text[], paths: readonly string[], code: string): string[] {
  const places = new Set(
    paths.flatMap((path) => {
      const parts = path.split('/');
      return parts.flatMap((_, from) => parts.slice(from).map((__, at) => parts.slice(from, from + at + 1).join('/')));
    }),
  );
  const words = new Set(code.match(/\w+/g));
  const isGone = (text: string) => {
    if (places.has(text.replace(/\/$/, ''))) return false;
    // The code puts addresses together from parts.
    const isPath = /\/|\.tsx?$/.test(text) && !text.startsWith('/');
    return isPath || text.match(/\w+/g)?.some((word) => !words.has(word));
  };
  return pages.flatMap(({ file, code: page }) => {
    const named = [...page.replace(/^```.*?^```/gms, '').matchAll(/`([^`\n]+)`|\]\(([\w./-]+)\)/g)]
      .map(([, text, link = '']) => (text ?? link).replace(/\(.*\)$|<\w>$/, ''))
      .filter((text) => !/[\s…*<=]/.test(text));
    return [...new Set(named)].filter(isGone).map((text) => `${file} names ${text}, which is gone`);
  });
}

/** A page says where a name is to be found: `name` (`its/place`), or in a list of steps `its/place.ts`: `name`. */
const PLACED = /`(?<name>\w+)` \(`(?<place>[^`\s]+)`\)|^\d+\. `(?<file>[^`\s]+)`: `(?<step>\w+)`/gm;

export function movedNames(pages: readonly Text[], code: readonly Text[]): string[] {
  return pages.flatMap((page) =>
    [...page.code.matchAll(PLACED)].flatMap(({ groups = {} }) => {
      const { name = groups.step, place = groups.file } = groups;
      const there = code.filter(({ file }) => `/${file}`.includes(`/${place}`));
      const isThere = there.length === 0 || there.some((text) => new RegExp(`\\b${name}\\b`).test(text.code));
      return isThere ? [] : [`${page.file} looks for ${name} in ${place}, where it isn't`];
    }),
  );
}

/** Settings and files, also in commands, and what to press, as in **Sync → Quick Fix**. */
export function goneFromGuide(page: string, code: string, isThere: (file: string) => boolean): string[] {
  const files = page.match(/\b[\w/.-]+\.(?:ts|md)\b/g) ?? [];
  const settings = page.match(/\b(?:EXPO_PUBLIC|VESK)_\w+/g) ?? [];
  const pressed = [...page.matchAll(/\*\*([^*]+)\*\*/g)].flatMap(([, path = '']) =>
    path.includes(' → ') ? path.split(' → ') : [],
  );
  const gone = [
    ...files.filter((file) => !isThere(file)),
    ...[...settings, ...pressed].filter((name) => !code.includes(name)),
  ];
  return [...new Set(gone)].map((name) => `docs/running-it.md names ${name}, which is gone`);
}

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((path) => path.replaceAll(sep, '/'));

const read = (folder: string, kind: RegExp): Text[] =>
  filesIn(folder)
    .filter((file) => kind.test(file))
    .map((file) => ({ file, code: readFileSync(`${folder}/${file}`, 'utf8') }));

const sources = (folder: string) => read(folder, /\.tsx?$/);

const TOLD_OF = ['src', 'routes', 'server', 'test', 'e2e', 'bench', 'scripts'];
const WITHOUT_CODE = ['plugins', 'docs', 'assets', 'public', '.ci'];

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  // The whole server: only who runs this file waits for it.
  const { allCalls } = await import('../server/testing');
  const within = (folder: string, texts: readonly Text[]) =>
    texts.map(({ file, code }) => ({ file: `${folder}/${file}`, code }));
  const code = TOLD_OF.flatMap((folder) => within(folder, sources(folder)));
  const pages = [
    { file: 'ARCHITECTURE.md', code: readFileSync('ARCHITECTURE.md', 'utf8') },
    ...['src', 'server', 'test', 'e2e'].flatMap((folder) => within(folder, read(folder, /(^|\/)README\.md$/))),
  ];
  const found = [
    ...mistoldCalls(readFileSync('server/README.md', 'utf8'), allCalls()),
    ...goneNames(
      pages,
      [
        ...readdirSync('.'),
        ...[...TOLD_OF, ...WITHOUT_CODE].flatMap((folder) => filesIn(folder).map((file) => `${folder}/${file}`)),
      ],
      code.map((source) => source.code).join('\n'),
    ),
    ...movedNames(pages, code),
    ...goneFromGuide(
      readFileSync('docs/running-it.md', 'utf8'),
      ['app.config.ts', 'plugins/release-key.gradle']
        .map((file) => readFileSync(file, 'utf8'))
        .concat(sources('src').map(({ code }) => code))
        .join('\n'),
      existsSync,
    ),
    ...sources('src').flatMap(({ file, code }) => [
      ...upwardImports(file, code),
      ...ownDates(file, code),
      ...ownToday(file, code),
      ...fixedCurrency(file, code),
      ...openOutletsPlace(file, code),
      ...emptyForUnread(file, code),
      ...lostTaps(file, code),
    ]),
    ...sources('routes').flatMap(({ file, code }) => thickRoutes(file, code)),
    ...sources('bench').flatMap(({ file, code }) => benchmarkOnTests(file, code)),
  ];
  for (const line of found) console.error(line);
  process.exit(found.length > 0 ? 1 : 0);
}
