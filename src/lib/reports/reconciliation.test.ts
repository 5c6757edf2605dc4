/*
 * Checks which issues become cards, how long a dismissed phone stays hidden, and how titles and
 * times are worded. Small builders make the issues, and a fixed time is passed in as now, so no
 * result hangs on when the tests run.
 */
import { expect, it } from 'vitest';
import {
  deviceIssueDismissed,
  issueHeadline,
  plainTime,
  type ReconciliationIssue,
  type ReviewArea,
  reconciliationCards,
} from './reconciliation';

const NOW = Date.parse('2025-03-10T12:00:00Z');
/**
 * `more` is spread last and so replaces the defaults. The title is the key as well.
 */
const issue = (area: ReviewArea, title: string, more: Partial<ReconciliationIssue> = {}): ReconciliationIssue => ({
  ...{ key: title, area, title, kind: 'unknown', detail: 'Soap: as counted.', difference: null, evidence: [] },
  ...more,
});
const waiting = issue('devices', 'Device has uploads waiting');
const unclear = issue('devices', 'Device information is incomplete');
const short = issue('money', 'Cash count differs from expected', { kind: 'difference' });
const marked = (status: string, changed = false): ReconciliationIssue => ({
  ...short,
  review: { status, changed, reason: 'Change for the market woman', at: '2025-03-04T12:00:00Z' },
});
/**
 * A negative number of minutes puts the review after `NOW`. `more` comes after the time, so a case
 * can replace that too.
 */
const looked = (minutesAgo: number, more = {}): ReconciliationIssue => ({
  ...waiting,
  review: {
    ...{ status: 'explained', reason: 'Dismissed for now', changed: false },
    ...{ at: new Date(NOW - minutesAgo * 60_000).toISOString(), ...more },
  },
});

// Each expected text is "label: count, line", and an empty list means that no issue is left open.
// In "a difference among checks" the count takes in both issues, but the line speaks of the one
// difference.
it.each<[string, ReconciliationIssue[], string[]]>([
  ['phones that hold sales', [waiting, waiting], ['Sales not sent: 2, Still on 2 phones']],
  ['phones of both kinds', [waiting, waiting, unclear], ['Check the phones: 3, 3 phones need a look']],
  ['a difference among checks', [short, issue('money', 'x')], ['Cash: 2, The cash counted does not match']],
  ['cash that nobody confirmed', [issue('money', 'Cash custody is not fully documented')], []],
  ['a phone looked at just now', [looked(5)], []],
  ['differences that are noted or fixed', [marked('explained'), marked('corrected')], []],
  [
    'one that is still open, and one that has changed since',
    [marked('unresolved'), marked('corrected', true)],
    ['Cash: 2, 2 cash counts do not match'],
  ],
  ['shelves not counted', [issue('stock', 'Physical stock not checked')], ['Stock: 1, 1 item not counted']],
])('makes cards of %s', (_name, issues, cards) => {
  expect(reconciliationCards(issues, NOW).map(({ label, count, line }) => `${label}: ${count}, ${line}`)).toEqual(
    cards,
  );
});

it('leaves a phone in peace for half an hour, unless something changed', () => {
  // At 29 minutes the phone is still hidden, at exactly 30 it is back. A review from the future or
  // with an unreadable time hides nothing.
  const dismissed = [looked(29), looked(30), looked(5, { changed: true }), looked(-1), looked(5, { at: '?' })];
  expect(dismissed.map((one) => deviceIssueDismissed(one, NOW))).toEqual([true, false, false, false, false]);
});

it('names an issue in few words', () => {
  const counted = issueHeadline({ title: 'Physical count differs from recorded stock', detail: 'Soap: two fewer.' });
  expect(counted).toEqual({ title: 'Soap', line: 'The count does not match' });
  // A title without an entry takes its line from the first sentence: 120 letters are cut to 87 and
  // an ellipsis, and "More" is dropped.
  const other = issueHeadline({ title: 'New check', detail: `${'x'.repeat(120)}. More.` });
  expect(other.line).toBe(`${'x'.repeat(87)}…`);
  expect(plainTime('2024-05-01T10:11:12.345Z')).toBe('2024-05-01 10:11:12 UTC');
});
