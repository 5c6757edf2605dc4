/*
 * Checks a rep's own report, the adding up of field money and the rights that open field reports.
 * The report cases start from one shared input and override single fields.
 */
import { expect, it } from 'vitest';
import { fieldReportAccess } from '@/lib/access/field-report-access';
import { broughtCentsOf, fieldTakingsOf } from './ledger-lines';
import {
  assembleFieldOwnReport,
  type FieldOwnReportInput,
  ownFieldworkDutyCells,
  ownFieldworkScoreCells,
} from './own-report';

/**
 * Holds entries that must not count: a repeated Start day, one from before the range and a visit
 * ended a day after it.
 */
const INPUT: FieldOwnReportInput = {
  agentUserId: 'yaw',
  fromDate: '2024-05-01',
  toDate: '2024-05-28',
  startDayDateKeys: ['2024-05-02', '2024-05-02', '2024-05-03', '2024-05-06', '2024-05-07', '2024-05-08', '2024-04-30'],
  endedVisits: [
    ...Array.from({ length: 9 }, () => ({ endedDate: '2024-05-28', productive: true })),
    { endedDate: '2024-05-28', productive: false },
    { endedDate: '2024-05-29', productive: true },
  ],
  plannedStops: 0,
  visitCountTarget: 40,
  attendanceGoalPct: 20.9,
  visitsGoalPct: -1,
  productiveGoalPct: 90,
  vanSaleCents: 100_000,
  bookedCents: 50_000,
  collectedCents: 25_000,
};
/**
 * String stands in as the money formatter, so the labels show plain cents.
 */
const report = (over: Partial<FieldOwnReportInput> = {}) => assembleFieldOwnReport({ ...INPUT, ...over }, String);

it('measures a rep against the days, stops and goals of the range', () => {
  const { metrics, ...own } = report();
  // Seven Start day keys leave 5 distinct days in range. The range is four full weeks, so 4 × 6 =
  // 24 workdays, and 10 stops against a target of 40 give 25%.
  expect(own).toMatchObject({ stops: 10, productiveStops: 9, startDayCount: 5, workdayCount: 24, visitsPct: 25 });
  // 5 / 24 is 20.83, shown as 20.8%. The visits goal of -1 is no valid goal and gives no label.
  expect(metrics.map(({ actualLabel, goalLabel }) => [actualLabel, goalLabel])).toEqual([
    ['10', null],
    ['9 productive · 1 unproductive', 'Goal 90%'],
    ['20.8% (5 Start day / 24 workdays)', 'Goal 20.9%'],
    ['25%', null],
    ['Van 100000 · Booked 50000 · Collected 25000', null],
  ]);
  // 9 of 10 stops meets the goal of 90 exactly, which is a success; 20.8 stays under 20.9 and
  // warns.
  expect(ownFieldworkScoreCells(report()).map(({ tone }) => tone)).toEqual(['neutral', 'success', 'warning']);
  // With neither planned stops nor a target there is nothing to divide by, so the tone stays
  // neutral although a goal is set.
  const [visits] = ownFieldworkDutyCells(report({ visitCountTarget: null, visitsGoalPct: 80 }));
  expect(visits).toMatchObject({ value: '—', tone: 'neutral', goalLabel: 'Goal 80%' });
  expect(() => report({ agentUserId: ' ' })).toThrow('OWN_REPORT_AGENT_REQUIRED');
});

it('counts the money for a sale with the sale, whichever visit took it', () => {
  const line = (kind: 'van_sale' | 'booked_order' | 'collection', saleId: string | null, chequePending = false) => ({
    ...{ kind, saleId, chequePending },
    amountCents: 100,
  });
  const lines = [
    line('van_sale', 'a'),
    line('collection', 'a'),
    line('collection', null),
    line('collection', 'b', true),
  ];
  // Only the collection without a sale is counted as collected: the one for "a" belongs to its van
  // sale, and the pending cheque adds nothing.
  expect(fieldTakingsOf(lines)).toEqual({ vanSaleCents: 100, bookedCents: 0, collectedCents: 100 });
  // Van sale, booked order and the collection without a sale give 100 each; the collection for "c"
  // is not added to its order.
  expect(broughtCentsOf([...lines, line('booked_order', 'c'), line('collection', 'c')])).toBe(300);
});

it.each([
  [['reports:view_staff', 'visits:create'], { storeWide: true, ownOnly: false }],
  [['visits:create'], { storeWide: false, ownOnly: true }],
  [['sales:create'], { storeWide: false, ownOnly: false }],
])('opens field reports to %j', (rights, access) => {
  expect(fieldReportAccess((resource, action) => rights.includes(`${resource}:${action}`))).toEqual(access);
});
