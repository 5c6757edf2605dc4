/*
 * Checks how header actions and exports are merged into menu rows, how their badge counts add up,
 * and that report times follow a change of the device's time zone. The second test replaces the
 * clock and the TZ variable, and undoes both when it ends.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import {
  collectPageHeaderOverflowItems,
  type PageHeaderAction,
  pageHeaderOverflowBadgeCount,
} from './page-header-actions';

const action = (key: string, more: Partial<PageHeaderAction> = {}): PageHeaderAction => ({
  key,
  label: key,
  icon: 'add',
  onPress: () => {},
  ...more,
});

it('puts actions and exports into one menu', () => {
  // Covers both ways a row changes: a count above 0 is added to the label, and a busy action is
  // disabled though nobody set `disabled`.
  const actions = [action('Filters', { badgeCount: 2 }), action('Sync', { loading: true, badgeCount: 0 })];
  const exportMenu = { items: [{ key: 'csv', label: 'Download CSV' }], isLoading: true };
  expect(
    collectPageHeaderOverflowItems({ actions, exportMenu }).map((item) => [
      item.key,
      item.label,
      item.icon,
      item.disabled,
    ]),
  ).toEqual([
    ['Filters', 'Filters (2)', 'add', false],
    ['Sync', 'Sync', 'add', true],
    ['export:csv', 'Download CSV', 'download-outline', true],
  ]);
  // 2 + 0 + 3 + 0 = 5: the count of -1 is taken as 0 and doesn't lower the sum.
  expect(
    pageHeaderOverflowBadgeCount([...actions, action('New', { badgeCount: 3 }), action('Old', { badgeCount: -1 })]),
  ).toBe(5);
});

it('writes times of reports, soon in the zone that the device was given meanwhile', () => {
  onTestFinished(() => {
    vi.unstubAllEnvs();
    vi.restoreAllMocks();
  });
  const clock = vi.spyOn(Date, 'now').mockReturnValue(0);
  for (const zone of ['Africa/Accra', 'Asia/Tokyo']) {
    vi.stubEnv('TZ', zone);
    // Moves the mocked clock on by two minutes per zone, to 120000 and then 240000, so that a zone
    // remembered for a short while is due to be looked up again.
    clock.mockReturnValue(Date.now() + 2 * 60_000);
    // The date is built from local parts after the zone is set, so both rounds expect 14:07. A
    // formatter still in Accra's zone would write 05:07 in the Tokyo round.
    expect(formatReportDateTime(new Date(2024, 2, 5, 14, 7))).toBe('05 Mar 2024, 14:07');
  }
  expect(formatReportDateTime('soon')).toBe('soon');
  expect(formatReportDateTime(null)).toBe('N/A');
});
