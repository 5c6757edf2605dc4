import { expect, test } from 'vitest';
import {
  aggregateCcReportArtifacts,
  ccAvailabilityLabel,
  ccUnavailableReason,
  type OutletReportCatalog,
} from './availability';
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
  expect(reportQueryString({ compare: true, store_ids: 'a,b', preset: 'thisWeek', channel: null, to: '' })).toBe(
    '?preset=thisWeek&store_ids=a%2Cb&compare=prior',
  );
  expect(reportQueryString({ all_dates: false })).toBe('');
  const ranges = [
    { preset: 'all', from: null, to: null },
    { preset: 'all', to: null },
    { preset: 'thisMonth', from: null, to: null },
  ];
  expect(ranges.map((range) => coversAllDates({ range }))).toEqual([true, false, false]);
});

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
const merged = (...outlets: OutletReportCatalog[]) => aggregateCcReportArtifacts({ outlets, source: 'network' })[0];

test('merges what each outlet offers', () => {
  const some = merged(outlet('a', true), outlet('b', false), outlet('c', null));
  expect(some).toMatchObject({ availability: 'available_some', included_store_ids: ['a'], total_count: 3 });
  expect(some && ccAvailabilityLabel(some)).toBe('1 of 3 outlets');
  const none = merged(outlet('a', false), outlet('b', false));
  expect(none).toMatchObject({ availability: 'permission_locked', enabled: false });
  expect(none && ccUnavailableReason(none)).toBe('Ask the owner.');
  expect(merged(outlet('a', false, { code: 'auto_rule', message: '' }))?.availability).toBe('not_applicable');
});

test('keeps favourites and the last eight reports, whatever was stored', () => {
  expect(parseMerchantReportLibraryPrefs('{"favorites":["a","a",3,""],"recent":[{"id":"x"}]}')).toEqual({
    favorites: ['a'],
    recent: [],
  });
  let prefs = parseMerchantReportLibraryPrefs('not json');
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
  expect(parseMerchantReportSavedView(JSON.stringify({ report_id: 'r', updated_at: 't', query }))?.query).toEqual({
    store_id: null,
    channel: null,
    audience: 'b2b',
    row_dims: 'store',
    fields_hidden: true,
  });
  const groups = ['Adom Wholesale, Makola', 'Osu', 'a\\b'];
  expect(splitCollapsedGroups(joinCollapsedGroups(groups))).toEqual(groups);
  expect(joinCollapsedGroups(['Osu', 'Tema'])).toBe('Osu,Tema');
});
