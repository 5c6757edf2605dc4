/*
 * Checks the functions of `./assignment` and `./book` by what they return, with no mocks. Many
 * cases send a list of inputs through one function and compare the whole list, so an expected
 * value belongs to the input at the same position.
 */
import { expect, it } from 'vitest';
import {
  type AssignmentSource,
  assignmentSourceKey,
  assignmentSummaryLine,
  composeCoverReason,
  destDisplayName,
  destinationOptions,
  durationOptionLabel,
  executeButtonLabel,
  formatAssignmentDate,
  matchesAssignmentSourceSearch,
  parseAssignmentMode,
  parseAssignmentSource,
  parseAssignmentView,
} from './assignment';
import { buildManagerRepBookChips, mobileOwnerCoverSubtitle, parseManagerRepBookFilter } from './book';

/**
 * Mansa stands before Esi on purpose of order: the chips below must come out sorted, which a
 * sorted list here could not show.
 */
const REPS = [
  { userId: 'm', displayName: 'Mansa Appiah' },
  { userId: 'e', displayName: 'Esi Quaye' },
];

it('reads what an address says, and takes anything else for the usual', () => {
  // An unknown word and a missing one both end at 'transfer'; case and outer spaces do not count.
  expect([' Cover ', 'history', 'list', undefined].map(parseAssignmentView)).toEqual([
    'covers',
    'history',
    'transfer',
    'transfer',
  ]);
  expect(['Permanent', 'perm', 'temp', undefined].map(parseAssignmentMode)).toEqual(['perm', 'perm', 'temp', 'temp']);
  // Parses each key and writes it again, so the spaces around the id must be gone.
  expect(['pool', 'all', 'owner: e '].map((key) => assignmentSourceKey(parseAssignmentSource(key)))).toEqual([
    'pool',
    'all',
    'owner:e',
  ]);
  // A blank id must not become an owner filter with an empty id.
  expect(parseAssignmentSource('owner:  ')).toEqual({ kind: 'all' });
  expect(parseManagerRepBookFilter('owner: e ')).toEqual({ kind: 'owner', ownerUserId: 'e' });
});

it('offers everybody but the one who gives, and the pool only for good', () => {
  const source: AssignmentSource = { kind: 'owner', ownerUserId: 'm' };
  const names = (mode: 'temp' | 'perm') =>
    destinationOptions({ source, reps: REPS, mode }).map(({ displayName }) => displayName);
  expect(names('temp')).toEqual(['Esi Quaye']);
  expect(names('perm')).toEqual(['Esi Quaye', 'Store Pool']);
  // Null means the pool, while an id that no rep has gets the general name.
  expect([null, 'left-the-team', 'e'].map((id) => destDisplayName(id, REPS))).toEqual([
    'Store Pool',
    'Sales Rep',
    'Esi Quaye',
  ]);
});

it('says what a move does before it is done', () => {
  // The key '30' reads as '1 Month' for a cover; a transfer leaves the duration out although
  // `move` carries one.
  const move = { durationKey: '30', selectedCount: 3, sourceName: 'Store pool', targetName: 'Esi' };
  expect(assignmentSummaryLine({ ...move, mode: 'temp' })).toBe('3 customers · Store pool → Esi · Cover · 1 Month');
  expect(assignmentSummaryLine({ ...move, mode: 'perm' })).toBe('3 customers · Store pool → Esi · Transfer');
  expect(executeButtonLabel('temp', 1)).toBe('Start Leave Cover for 1 Customer');
  expect(executeButtonLabel('perm', 0)).toBe('Select customers to proceed');
  // A blank reason leaves no stray separator, and 'open' adds no duration, so with no reason
  // either the text is empty.
  expect([
    composeCoverReason('Staff Relocation', '14'),
    composeCoverReason(' ', '7'),
    composeCoverReason('', 'open'),
  ]).toEqual(['Staff Relocation · 2 Weeks', '1 Week', '']);
  // Months count from 0, so this is 26 February 2025, and seven days later is 5 March. The pattern
  // asks only for the 5 and leaves the rest of the date's wording free.
  expect(durationOptionLabel('7', new Date(2025, 1, 26))).toMatch(/^1 Week \(Return .*5.*\)$/);
  expect([formatAssignmentDate('no date'), formatAssignmentDate(new Date().toISOString())]).toEqual(['', 'Just now']);
});

it('finds a source by part of its name', () => {
  // Each source gets the name 'Mansa', yet 'mans' may find only the owner: the name must not count
  // for the other two.
  const found = (query: string) =>
    (['all', 'pool', 'owner:m'] as const).filter((key) =>
      matchesAssignmentSourceSearch({ ...parseAssignmentSource(key), name: 'Mansa' }, query),
    );
  expect([found('rost'), found('unass'), found('my pool'), found('mans')]).toEqual([
    ['all'],
    ['pool'],
    ['pool'],
    ['owner:m'],
  ]);
});

it('names books by first names, and who is away', () => {
  const chips = buildManagerRepBookChips({ reps: REPS, leaveOwnerIds: new Set(['m']), includePool: true });
  expect(chips.map(({ key, label }) => `${key} ${label}`)).toEqual([
    'all All',
    'owner:e Esi',
    'owner:m Mansa (leave)',
    'pool Store pool',
  ]);
  // The cover takes the place of the owner's name, and the empty area leaves no dot at the end.
  expect(mobileOwnerCoverSubtitle({ phone: ' 024 ', ownerName: 'Mansa Appiah', coverRepName: 'Esi Q', area: '' })).toBe(
    '024 · Cover: Esi',
  );
});
