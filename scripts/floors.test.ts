/*
 * Tables of cases for the checks in floors, which take paths and code as plain strings, so no
 * source file is read. A flag in each row says whether the check should object, and the test turns
 * it into exactly one message or none. The last test also looks at which names the messages carry,
 * and in what order.
 */
import { expect, test } from 'vitest';
import {
  benchmarkOnTests,
  emptyForUnread,
  fixedCurrency,
  goneFromGuide,
  goneNames,
  lostTaps,
  movedNames,
  ownDates,
  upwardImports,
} from './floors';

// Sales may import stock because it comes earlier in SERVICES, and not the other way round.
// `stray` is refused for having no place in that list, and `../../../server/testing` resolves to
// `../server/testing`, whose first part is no floor.
test.each([
  ['services/sales/a.ts', "import { x } from '@/services/stock';", false],
  ['services/sales/a.ts', "import { x } from '@/services/sync/outbox';", true],
  ['services/stock/a.ts', "import type { X } from '../sales/b';", true],
  ['services/stock/a.ts', "const later = () => import('@/services/sales');", true],
  ['services/stray/a.ts', "import '@/services/api';", true],
  ['lib/money/a.ts', "export { x } from '@/db';", true],
  ['features/register/a.tsx', "import { X } from '@/features/checkout/X';", true],
  ['features/shell/a.tsx', "import { X } from '@/features/register/X';", false],
  ['services/api/a.ts', "import { x } from '../../../server/testing';", true],
  ['services/api/a.test.ts', "import '@/services/session';", false],
])('%s with %s is refused: %s', (file, code, isRefused) => {
  expect(upwardImports(file, code)).toHaveLength(isRefused ? 1 : 0);
});

// Asking for the time zone passes because the check looks for `new Intl.DateTimeFormat(`, with the
// `new`.
test.each([
  ['features/a.tsx', 'new Date(at).toLocaleString()', true],
  ['components/a.ts', 'const FORMAT = new Intl.DateTimeFormat(undefined, STYLE);', true],
  ['features/a.ts', 'Intl.DateTimeFormat().resolvedOptions().timeZone', false],
  ['lib/dates/a.ts', 'time.toLocaleTimeString()', false],
])('a date in %s written by %s is refused: %s', (file, code, isRefused) => {
  expect(ownDates(file, code)).toHaveLength(isRefused ? 1 : 0);
});

test.each([
  ['features/a.tsx', '<Hint>Cost (GH₵)</Hint>', true],
  ['lib/intake/a.ts', '// "₵9.50" is typed.', false],
  ['lib/money/index.ts', "GHS: '₵',", false],
])('a sign in %s written by %s is refused: %s', (file, code, isRefused) => {
  expect(fixedCurrency(file, code)).toHaveLength(isRefused ? 1 : 0);
});

// The comment has to stand on the line directly above the catch to excuse it.
test.each([
  ['features/staff/a.ts', 'await read().catch(() => []);', true],
  ['features/staff/a.ts', '// Only words hang on them.\nawait read().catch(() => []);', false],
  ['services/staff/a.ts', 'await read().catch(() => []);', false],
])('an unread list in %s written by %s is refused: %s', (file, code, isRefused) => {
  expect(emptyForUnread(file, code)).toHaveLength(isRefused ? 1 : 0);
});

// Lists and attributes are counted over the whole file: the second row has two lists and one
// attribute, so it is refused. In `useRef<FlatList>` a word character precedes the bracket, so it
// isn't taken for a tag.
test.each([
  ['<ScrollView>{children}</ScrollView>', true],
  [
    '<FlatList keyboardShouldPersistTaps="handled" data={rows} ListHeaderComponent={<ScrollView horizontal />} />',
    true,
  ],
  ['<FlatList\n  data={rows}\n  keyboardShouldPersistTaps="handled"\n/>', false],
  ['const list = useRef<FlatList>(null);', false],
])('a list written %s is refused: %s', (code, isRefused) => {
  expect(lostTaps('features/a.tsx', code)).toHaveLength(isRefused ? 1 : 0);
});

test.each([
  ["import { readRows } from '@/services/sync/background-sync/pull/testing';", true],
  ["import { openTill } from '../test/tills';", true],
  ["import { startTestServer } from '../server/testing';", false],
])('a benchmark with %s is refused: %s', (code, isRefused) => {
  expect(benchmarkOnTests('a.ts', code)).toHaveLength(isRefused ? 1 : 0);
});

// A trailing slash and call arguments are cut off before the lookup, while text with spaces or
// `<job>` and fenced blocks are skipped. Addresses are checked word by word: `sales` occurs in the
// code, `debts` doesn't.
test.each([
  ['`lib/money/`', false],
  ['`money/total.ts`', false],
  ['`total.ts`', false],
  ['`lib/sales/total.ts`', true],
  ['[the total](src/lib/sales/total.ts)', true],
  ['`payableCents(cents)`', false],
  ['`roundCents`', true],
  ['`app.config.ts`', false],
  ['`/stores/:storeId/sales`', false],
  ['`/stores/:storeId/debts`', true],
  ['`npm run lint`', false],
  ['`src/features/<job>/SomethingScreen.tsx`', false],
  ['```\n`roundCents`\n```', false],
])('the map of the house with %s names something that is gone: %s', (page, isGone) => {
  const code = "const payableCents = 0; const AT = '/stores/:storeId'; routes.get(AT + '/sales');";
  const pages = [{ file: 'README.md', code: page }];
  expect(goneNames(pages, ['app.config.ts', 'src/lib/money/total.ts'], code)).toHaveLength(isGone ? 1 : 0);
});

// A place may be a folder or the tail of a path. `lib/money/` covers both sources, and it is
// enough that one of them has the name.
test.each([
  ['`payableCents` (`lib/money/total.ts`)', false],
  ['`payableCents` (`lib/money/`)', false],
  ['`payableCents` (`lib/money/line.ts`)', true],
  ['2. `money/total.ts`: `payableCents` rounds.', false],
  ['2. `money/line.ts`: `payableCents` rounds.', true],
])('the map of the house with %s looks in the wrong place: %s', (code, isWrong) => {
  const sources = [
    { file: 'src/lib/money/total.ts', code: 'const payableCents = 0;' },
    { file: 'src/lib/money/line.ts', code: 'const lineCents = 0;' },
  ];
  expect(movedNames([{ file: 'README.md', code }], sources)).toHaveLength(isWrong ? 1 : 0);
});

test('a guide may name no setting, file or button that is gone', () => {
  // `VESK_KEY` and `Sync` occur in the code and both server files count as present, which leaves
  // one missing name of each kind.
  const page = '`VESK_KEY=a VESK_OLD=b npx tsx server/main.ts old.ts`, [more](../server/README.md), **Sync → Mend**';
  const gone = goneFromGuide(page, "process.env.VESK_KEY; title='Sync'", (file) => file.startsWith('server/'));
  // The third word of a message is the name with its comma; files come first, then settings, then
  // buttons.
  expect(gone.map((line) => line.split(' ')[2])).toEqual(['old.ts,', 'VESK_OLD,', 'Mend,']);
});
