/*
 * Pins down how the report helpers behave together: merging the catalogs of outlets, building
 * queries, reading stored preferences and views, and listing the library. The helpers run on plain
 * values, with `outlet` and `merged` building small catalogs and `savedView` passing views through
 * the real parser. Several cases feed in broken or outdated stored text on purpose, since the
 * parsers must give something usable for it. No state is shared between the tests, so they can run
 * in any order.
 */
import { expect, test } from 'vitest';
import {
  aggregateCcReportArtifacts,
  ccAvailabilityLabel,
  ccUnavailableReason,
  type OutletReportCatalog,
  withOwnLocks,
  withoutRepeats,
} from './availability';
import { openingChoices } from './choices';
import { reportLibraryEntries, reportSearchHaystack } from './library';
import {
  joinCollapsedGroups,
  parseMerchantReportLibraryPrefs,
  parseMerchantReportSavedView,
  recordRecentReport,
  splitCollapsedGroups,
  toggleFavoriteReport,
} from './preferences';
import { coversAllDates, reportQueryString } from './query';

test('asks only for what was chosen, in one order', () => {
  // Null and empty values are left out, `compare: true` is written as 'prior', and the order is
  // that of the query and not of the object. With nothing left there is no lone '?'.
  expect(reportQueryString({ compare: true, store_ids: 'a,b', preset: 'thisWeek', channel: null, to: '' })).toBe(
    '?preset=thisWeek&store_ids=a%2Cb&compare=prior',
  );
  expect(reportQueryString({ all_dates: false })).toBe('');
  // Covering all dates takes the preset 'all' and both ends set to null. In the second range
  // `from` is missing, which does not count as null.
  const ranges = [
    { preset: 'all', from: null, to: null },
    { preset: 'all', to: null },
    { preset: 'thisMonth', from: null, to: null },
  ];
  expect(ranges.map((range) => coversAllDates({ range }))).toEqual([true, false, false]);
});

/**
 * `enabled` has three states: true offers the report, false excludes it with `reason`, and null
 * means that the outlet does not mention it at all.
 */
const outlet = (
  store_id: string,
  enabled: boolean | null,
  reason = { code: 'permission', message: 'Ask the owner.' },
): OutletReportCatalog => {
  const report = { id: 'debtors', domain: 'customers', surfaces: ['cc'] };
  return {
    store_id,
    audiences: [],
    artifacts: enabled ? [{ ...report, enabled }] : [],
    exclusions: enabled === false ? [{ ...report, reasons: [reason] }] : [],
  };
};
/**
 * These catalogs hold at most one report, so the first merged entry is the whole result; it is
 * undefined when no outlet mentions the report.
 */
const merged = (...outlets: OutletReportCatalog[]) => aggregateCcReportArtifacts({ outlets, source: 'network' })[0];

test('merges what each outlet offers', () => {
  // The outlet that says nothing still counts in the total, hence 1 of 3 and not 1 of 2.
  const some = merged(outlet('a', true), outlet('b', false), outlet('c', null));
  expect(some).toMatchObject({ availability: 'available_some', included_store_ids: ['a'], total_count: 3 });
  expect(some && ccAvailabilityLabel(some)).toBe('1 of 3 outlets');
  const none = merged(outlet('a', false), outlet('b', false));
  expect(none).toMatchObject({ availability: 'permission_locked', enabled: false });
  expect(none && ccUnavailableReason(none)).toBe('Ask the owner.');
  expect(merged(outlet('a', false, { code: 'auto_rule', message: '' }))?.availability).toBe('not_applicable');
});

test('a kept catalog describes each report once, and says the same', () => {
  // Of the 50 outlets 17 say nothing, 17 offer the report and 16 exclude it, so the full catalog
  // spells out 'customers' 33 times and the kept one must do so once.
  const outlets = Array.from({ length: 50 }, (_, at) => outlet(`outlet-${at}`, at % 3 === 0 ? null : at % 3 === 1));
  const catalog = { outlets, source: 'network' as const };
  const kept = withoutRepeats(catalog);
  expect(aggregateCcReportArtifacts(kept)).toEqual(aggregateCcReportArtifacts(catalog));
  expect(JSON.stringify(kept).match(/"customers"/g)).toHaveLength(1);
});

test('a kept catalog is locked by the rights of whoever reads it, not of whoever fetched it', () => {
  const outlets = [outlet('a', false), outlet('b', true), outlet('c', false, { code: 'auto_rule', message: '' })];
  const resolved_artifacts = [
    { id: 'debtors', domain: 'customers', surfaces: ['cc'], permission: 'reports:view_sales' },
  ];
  // `may` is the reader's own right. True opens outlet a, which was locked for permission alone,
  // but not c, whose reason is a rule; false closes b too; undefined leaves the locks as they were
  // fetched.
  const openTo = (may: boolean | undefined) =>
    aggregateCcReportArtifacts(withOwnLocks({ resolved_artifacts, outlets, source: 'cache' }, () => may))[0]
      ?.included_store_ids;
  expect([true, false, undefined].map(openTo)).toEqual([['a', 'b'], [], ['b']]);
});

test('keeps favourites and the last eight reports, whatever was stored', () => {
  expect(parseMerchantReportLibraryPrefs('{"favorites":["a","a",3,""],"recent":[{"id":"x"}]}')).toEqual({
    favorites: ['a'],
    recent: [],
  });
  let prefs = parseMerchantReportLibraryPrefs('not json');
  // Nine reports push out '1', the oldest. Opening '5' again moves it to the front and does not
  // list it twice, so eight remain.
  for (const id of ['1', '2', '3', '4', '5', '6', '7', '8', '9', '5']) prefs = recordRecentReport(prefs, id, id);
  expect(prefs.recent.map(({ id }) => id)).toEqual(['5', '9', '8', '7', '6', '4', '3', '2']);
  prefs = toggleFavoriteReport(toggleFavoriteReport(prefs, 'a'), 'b');
  expect([prefs.favorites, toggleFavoriteReport(prefs, 'b').favorites]).toEqual([['b', 'a'], ['a']]);
});

test('restores a view as far as it makes sense, with its folded groups', () => {
  const query = {
    preset: 'yesterday',
    channel: 'x',
    audience: 'b2b',
    all_dates: 'true',
    row_dims: 'store',
    fields_hidden: true,
  };
  // An unknown channel becomes null, and neither the preset nor the text 'true' for `all_dates`
  // comes through. `toEqual` does not tell a missing key from an undefined one.
  expect(parseMerchantReportSavedView(JSON.stringify({ report_id: 'r', updated_at: 't', query }))?.query).toEqual({
    store_id: null,
    channel: null,
    audience: 'b2b',
    row_dims: 'store',
    fields_hidden: true,
  });
  // Names are joined by commas, so a comma or a backslash inside a name must survive the round
  // trip, while plain names stay readable.
  const groups = ['Adom Wholesale, Makola', 'Osu', 'a\\b'];
  expect(splitCollapsedGroups(joinCollapsedGroups(groups))).toEqual(groups);
  expect(joinCollapsedGroups(['Osu', 'Tema'])).toBe('Osu,Tema');
});

const savedView = (report_id: string, query: object) =>
  parseMerchantReportSavedView(JSON.stringify({ report_id, updated_at: 't', query }));

// In turn: outlet ids are trimmed, with blanks and repeats dropped; an empty list falls back on
// the single `store_id`; this report does not take over `all_dates` but keeps the saved agent.
test.each([
  [{ store_ids: ' a,, b,a' }, { outletIds: ['a', 'b'], preset: 'thisMonth' }],
  [
    { store_ids: '', store_id: 'x' },
    { outletIds: ['x'], outletId: null },
  ],
  [
    { all_dates: true, agent_id: 'saved' },
    { allDates: false, agentId: 'saved' },
  ],
])('opens a report as %o left it', (query, choices) => {
  expect(openingChoices({ reportId: 'field_agent_run' }, savedView('field_agent_run', query))).toMatchObject(choices);
});

test('opens a report without a view of its own as it is at first', () => {
  const opened = { reportId: 'field_agent_run', initialAgentId: 'p1', isLocked: true, sessionOutletId: 's' };
  // The view belongs to 'debtors', so nothing of it may reach this report.
  expect(openingChoices(opened, savedView('debtors', { compare: true }))).toMatchObject({
    preset: 'today',
    compare: false,
    outletIds: null,
  });
  // The agent asked for on opening wins over the saved one, and a locked session keeps to its own
  // outlet whatever outlets were saved.
  const view = savedView('field_agent_run', { agent_id: 'p2', store_ids: 'a,b' });
  expect(openingChoices(opened, view)).toMatchObject({ agentId: 'p1', outletIds: ['s'] });
});

test('lists the reports with the two of a single outlet ahead, and finds them by other words', () => {
  const reports = aggregateCcReportArtifacts({
    source: 'network',
    outlets: [outlet('a', true)],
    resolved_artifacts: [{ id: 'command_dashboard', surfaces: ['cc'] }],
  });
  const entries = reportLibraryEntries(reports, 1);
  expect(entries.map(({ id }) => id)).toEqual(['outlet_day_close', 'outlet_sales_history', 'debtors']);
  expect(entries.filter((entry) => reportSearchHaystack(entry).includes('who owes'))).toHaveLength(1);
  // 'earn' is no alias itself; it is found inside 'earnings'.
  const costs = { id: 'cogs_estimated', title: 'Cost of goods sold', description: '' };
  expect(['profit', 'earn', 'margin'].filter((word) => !reportSearchHaystack(costs).includes(word))).toEqual([]);
  expect(reportLibraryEntries([], 0)).toEqual([]);
});
