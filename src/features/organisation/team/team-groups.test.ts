/*
 * Checks the subtitles, the count line and the search of team groups against one shared list: a
 * group of unassigned people, an outlet with two members and an outlet with none.
 */
import { expect, it } from 'vitest';
import type { TeamGroup } from './load-team';
import { countLine, groupSubtitle, searchGroups } from './team-groups';

/**
 * Everybody gets the same phone number, so a search by number finds each group that has people in
 * it.
 */
const person = (displayName: string) => ({ displayName, username: null, phone: '+233240000012' });
const group = (kind: TeamGroup['kind'], name: string, people: string[]) =>
  ({
    kind,
    outlet: { id: name, name, role: 'member', storeCode: null },
    members: kind === 'outlet' ? people.map(person) : [],
    unassigned: kind === 'unassigned' ? people.map(person) : [],
  }) as unknown as TeamGroup;

const groups = [
  group('unassigned', 'Unassigned', ['Nii Tagoe']),
  group('outlet', 'Adom Wholesale', ['Ama Owusu', 'Kofi Boateng']),
  group('outlet', 'Adom Corner', []),
];

it('says how many people each group has', () => {
  expect(groups.map(groupSubtitle)).toEqual([
    '1 person waiting for a shop',
    'Member · 2 members',
    'Member · 0 members',
  ]);
  // The default is evaluated only if the second group is missing, and then fails the test instead
  // of handing on undefined.
  const [, wholesale = expect.unreachable()] = groups;
  expect(groupSubtitle({ ...wholesale, isFromDevice: true })).toBe('Member · Only whom this device knows');
  expect(countLine(groups, false)).toBe('2 OUTLETS · 1 UNASSIGNED');
});

it('finds an outlet by its name, and anybody by theirs', () => {
  expect(searchGroups(groups, 'corner').map(({ outlet }) => outlet.name)).toEqual(['Adom Corner']);
  const found = searchGroups(groups, 'boateng');
  expect(found.map(({ members }) => members.length)).toEqual([1]);
  expect(countLine(found, true)).toBe('1 OUTLET FOUND');
  expect(searchGroups(groups, 'tagoe')[0]?.kind).toBe('unassigned');
  // The number typed in its local form, with spaces, matches +233240000012. Two groups come back,
  // since Adom Corner has nobody to match.
  expect(searchGroups(groups, '0240 000 012')).toHaveLength(2);
});
