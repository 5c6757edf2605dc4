/*
 * Turns loaded team groups into what a list of them shows: a subtitle for a group, the name of a
 * person, the groups that match a search and a line that counts them. A search gives back groups
 * of the same shape with fewer people in them, so its result can go straight into the subtitle and
 * the count line, which then count what was found.
 */
import { jobLabel } from '@/lib/access/job-roles';
import { phoneSearch } from '@/lib/customers/phone';
import { textSearch } from '@/lib/values/fold';
import type { TeamGroup } from './load-team';

const counted = (count: number, what: string) => `${count} ${what}${count === 1 ? '' : 's'}`;

export const peopleIn = ({ kind, members, unassigned }: TeamGroup): number =>
  kind === 'unassigned' ? unassigned.length : members.length;

export function groupSubtitle(group: TeamGroup): string {
  const count = peopleIn(group);
  if (group.kind === 'unassigned') return `${counted(count, 'person')} waiting for a shop`;
  const { role, storeCode } = group.outlet;
  const members = group.isFromDevice ? 'Only whom this device knows' : counted(count, 'member');
  return [jobLabel(role || 'member'), storeCode, members].filter(Boolean).join(' · ');
}

interface Person {
  displayName: string;
  username?: string | null;
  phone?: string | null;
}

/**
 * Because of ||, an empty string falls through to the next choice just as null does.
 */
export const shownName = ({ displayName, username, phone }: Person): string =>
  displayName || username || phone || 'Staff';

/** An outlet by its name stays whole; found by its people, it lists only those. */
export function searchGroups(groups: readonly TeamGroup[], search: string): TeamGroup[] {
  if (!search.trim()) return [...groups];
  const [hasText, hasNumber] = [textSearch(search), phoneSearch(search)];
  const isFound = ({ displayName, username, phone }: Person) =>
    [displayName, username, phone].some(hasText) || hasNumber(phone);
  return groups.flatMap((group) => {
    if (hasText(group.outlet.name)) return [group];
    const members = group.members.filter(isFound);
    const unassigned = group.unassigned.filter(isFound);
    // The match is a copy, so the caller's group keeps its full lists. A group left with nobody is
    // dropped.
    return members.length + unassigned.length > 0 ? [{ ...group, members, unassigned }] : [];
  });
}

export function countLine(groups: readonly TeamGroup[], isSearching: boolean): string {
  const outlets = groups.filter(({ kind }) => kind === 'outlet').length;
  // Summed over the people and not over the groups: a search that finds one waiting person and no
  // outlet reads "0 OUTLETS · 1 UNASSIGNED FOUND".
  const waiting = groups.reduce((sum, { unassigned }) => sum + unassigned.length, 0);
  const line = `${outlets} OUTLET${outlets === 1 ? '' : 'S'}${waiting > 0 ? ` · ${waiting} UNASSIGNED` : ''}`;
  return isSearching ? `${line} FOUND` : line;
}
