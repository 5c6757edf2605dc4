/*
 * Checks that the roster's counts, its filter by figure and its search agree on how a day ended.
 */
import { expect, it } from 'vitest';
import {
  filterTodayRosterByKpi,
  filterTodayRosterBySearch,
  type RosterDay,
  todayRosterKpiCounts,
} from './today-roster';

const day = (id: string, status: RosterDay['status'], checkout_kind: RosterDay['checkout_kind']): RosterDay => ({
  ...{ id, status, checkout_kind, agent_name: id === 'nameless' ? ' ' : id },
  ...{ checkin_at: '2025-03-10T08:00:00Z', checkout_at: status === 'open' ? null : '2025-03-10T16:00:00Z' },
});
/**
 * One day of each kind; the blank name tests the fallback to "Sales Rep".
 */
const DAYS = [
  day('Esi', 'open', null),
  day('Kofi', 'checked_out', 'manager_force'),
  day('Yaa', 'checked_out', 'inferred'),
  day('nameless', 'checked_out', 'self'),
];
const ids = (days: RosterDay[]) => days.map(({ id }) => id);

it('counts and lists a day that a manager ended among those that are out', () => {
  expect(todayRosterKpiCounts(DAYS)).toEqual({ all: 4, in: 1, out: 2, inferred: 1 });
  // Kofi was forced out, yet is listed under "out", matching the count of 2.
  expect(ids(filterTodayRosterByKpi(DAYS, 'out'))).toEqual(['Kofi', 'nameless']);
});

// Search goes by the words shown, so "in" also finds Yaa's "Inferred" and "out" finds each day
// that ended. A blank search keeps all.
it.each([
  ['forced', ['Kofi']],
  [' IN ', ['Esi', 'Yaa']],
  ['sales rep', ['nameless']],
  ['out', ['Kofi', 'Yaa', 'nameless']],
  ['  ', ['Esi', 'Kofi', 'Yaa', 'nameless']],
])('finds “%s” in what the rows say', (search, found) => {
  expect(ids(filterTodayRosterBySearch(DAYS, search))).toEqual(found);
});
