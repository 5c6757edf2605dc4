/*
 * Exercises the field rules together, mostly at their edges: visit ends, distances, duty days,
 * counts, typed input, reports, ledger links and the action gate. Each test builds its own data
 * and passes the current time in where a rule needs it, so results do not depend on the day of the
 * run. Expected values are written out in full, so a moved limit shows up as a failure here.
 */
import { expect, it } from 'vitest';
import { fieldActionBeginHref, runFieldActionGate } from './action-gate';
import { buildFeedbackPayload, buildStockCountPayload } from './activities';
import { expandMerchandisingPhotos, expandMerchandisingRow } from './activity-reports';
import {
  canUndoSelfCheckout,
  latestRenderWeekdayOnOrBefore,
  nextStoreLocalMidnightIso,
  renderCountIsDue,
  shouldInferForgottenCheckout,
} from './duty-day';
import { geofenceBadge } from './geofence';
import { maskMoneyGoalInput, maskPlannedTimeInput, parseMoneyGoalInput, shiftMonthKey } from './goal-inputs';
import { fieldLedgerHref, parseFieldLedgerDrill } from './ledger-drill';
import { rankNextStop } from './next-stop';
import { endVisitNeedsReason, formatVisitDuration } from './visit-end';
import { countDutyDays, countPlannedRouteStops, visitsPct } from './workdays';

it('asks for a reason exactly where a visit brought nothing', () => {
  // A visit with all zeros needs a reason; a cheque or a single sale without any amount is enough
  // to lift that. Missing totals ask for nothing either.
  const nothing = { vanSaleCents: 0, bookedCents: 0, collectedCents: 0, fulfilledCount: 0, activityCount: 0 };
  expect([
    endVisitNeedsReason(nothing),
    endVisitNeedsReason(nothing, { blank: true }),
    endVisitNeedsReason({ ...nothing, chequeRecorded: true }),
    endVisitNeedsReason({ ...nothing, saleCount: 1 }),
    endVisitNeedsReason(null),
  ]).toEqual([true, false, false, false, false]);
  // 59 minutes and 59.6 seconds must round up into the hour and not read as 60 minutes.
  expect(formatVisitDuration('2025-03-10T10:00:00.000Z', '2025-03-10T10:59:59.600Z', 0)).toBe('1h 0m');
});

// 80 m still counts as on site and 81 m does not. A distance of 5001 m is treated as a bad
// reading, not as a rep who is away, and no distance gives no badge.
it.each([
  [80, 'on_site'],
  [81, 'away'],
  [5001, 'inaccurate'],
  [null, null],
])('%s m from the pin is %s', (distance, badge) => expect(geofenceBadge(distance)).toBe(badge));

it('sends a rep to who owes most nearby, and by debt alone when the position can’t be right', () => {
  // Dividing metres by the length of a degree of latitude places each shop straight north of the
  // rep, so its distance is known in advance.
  const at = (customerId: string, metresNorth: number, balanceCents: number) => ({
    customerId,
    name: customerId,
    latitude: 5.6 + metresNorth / 111_195,
    longitude: -0.2,
    balanceCents,
  });
  // The shop 3 km off owes the most but comes last: among these, 900 m with a debt of 500 beats
  // both the nearest shop, which owes nothing, and the larger debt further away.
  const candidates = [at('near', 200, 0), at('far', 3000, 900), at('owes', 900, 500)];
  const rank = (latitude: number) => rankNextStop({ candidates, fix: { latitude, longitude: -0.2 } });
  const here = rank(5.6);
  expect(here.shops.map((shop) => [shop.customerId, shop.badge])).toEqual([
    ['owes', null],
    ['near', 'nearest'],
    ['far', 'owing'],
  ]);
  // A tenth of a degree puts the rep over 8 km from all three shops. The distances are then
  // dropped, and the debt of 900 leads.
  expect(rank(5.7)).toMatchObject({ mode: 'carousel', shops: [{ customerId: 'far', distanceMeters: null }, {}, {}] });
});

it('ends a forgotten day at the outlet’s midnight', () => {
  const checkinAt = '2025-03-10T18:20:00.000Z';
  const isForgotten = (now: string, timezone: string) => shouldInferForgottenCheckout({ checkinAt, now, timezone });
  expect(nextStoreLocalMidnightIso(checkinAt, 'Africa/Lagos')).toBe('2025-03-10T23:00:00.000Z');
  expect(nextStoreLocalMidnightIso('soon', 'Africa/Lagos')).toBeNull();
  // Lagos is an hour ahead of UTC, so at 23:00 UTC its next day has begun, while in Accra the same
  // instant still belongs to the day of the check-in.
  expect(isForgotten('2025-03-10T23:00:00.000Z', 'Africa/Lagos')).toBe(true);
  expect(isForgotten('2025-03-10T23:00:00.000Z', 'Africa/Accra')).toBe(false);
});

it('lets End day be taken back once, for five minutes', () => {
  const day = { status: 'checked_out', checkoutKind: 'self', checkoutAt: '2025-03-10T17:00:00.000Z', undoUsed: false };
  // The fifth minute is included to the millisecond. A time before End day, a second undo and a
  // checkout the rep did not make are all refused.
  const at = (now: string, change = {}) => canUndoSelfCheckout({ ...day, now, ...change });
  expect([
    at('2025-03-10T17:05:00.000Z'),
    at('2025-03-10T17:05:00.001Z'),
    at('2025-03-10T16:59:59.000Z'),
    at('2025-03-10T17:01:00.000Z', { undoUsed: true }),
    at('2025-03-10T17:01:00.000Z', { checkoutKind: 'inferred' }),
  ]).toEqual([true, false, false, false, false]);
});

it('asks for the weekly count from the render weekday on', () => {
  // This is a Wednesday. Without a weekday Friday is meant, five days back, which gives 7 March.
  const now = '2025-03-12T10:00:00.000Z';
  expect(latestRenderWeekdayOnOrBefore(now, null)?.toISOString()).toBe('2025-03-07T00:00:00.000Z');
  const confirmed = (confirmedCutoff: string) =>
    renderCountIsDue({ phase: 'confirmed', now, weekday: 5, confirmedCutoff });
  // A cutoff on the Friday itself covers the week; one from the day before belongs to the previous
  // week, so the count is due again.
  expect(confirmed('2025-03-07T15:00:00.000Z')).toBe(false);
  expect(confirmed('2025-03-06T15:00:00.000Z')).toBe(true);
  expect(renderCountIsDue({ phase: 'uploading', now, weekday: 5 })).toBe(false);
});

it('counts days and planned stops', () => {
  // The repeated day counts once and the one in April lies outside the period.
  expect(countDutyDays(['2024-03-05', '2024-03-05', '2024-04-01'], '2024-03-01', '2024-03-31')).toBe(1);
  const planned = {
    weekdayStopCounts: new Map([[3, 5]]),
    dateOverrideStopCounts: new Map([['2024-03-06', 2]]),
  };
  // The two weeks hold two Wednesdays, the 6th and the 13th. The override replaces the usual 5
  // stops on the 6th, so 2 + 5 = 7.
  expect(countPlannedRouteStops('2024-03-04', '2024-03-17', planned)).toBe(7);
  // The second number is the base when it is not 0, so 4 of 5 is 80 although 8 is given too; at 0
  // the third takes over, and without that there is no percentage.
  expect([visitsPct(4, 0, null), visitsPct(4, 0, 8), visitsPct(4, 5, 8)]).toEqual([null, 50, 80]);
});

// A lone 9 can't start a two-digit hour and is padded, while 1 may still become 10 to 19. In '930'
// the hour 93 is held at 23 and the 0 goes on to the minutes; a minute starting with 7 is held at
// 5.
it.each([
  ['0930', '09:30'],
  ['9', '09'],
  ['1', '1'],
  ['930', '23:0'],
  ['12:7', '12:5'],
  ['1:3', '01:3'],
  ['12:', '12:'],
])('shows the typed time %s as %s', (typed, shown) => expect(maskPlannedTimeInput(typed)).toBe(shown));

it('reads typed money', () => {
  // The mask cuts the third decimal and does not round it, and it drops a second point but keeps
  // the digits after it.
  expect(['.5', '12.345', '1,200.', '1.2.3'].map(maskMoneyGoalInput)).toEqual(['0.5', '12.34', '1200.', '1.23']);
  // 1.15 * 100 falls just short of 115 in floating point, so this guards against losing a cent.
  // Text such as '.5' is refused here, though the mask would have made it '0.5'.
  expect(['1.15', '12.', '', '.5', '-3'].map(parseMoneyGoalInput)).toEqual([115, 1200, null, 'invalid', 'invalid']);
  expect([shiftMonthKey('2024-01', -1), shiftMonthKey('2024-12', 1)]).toEqual(['2023-12', '2025-01']);
});

it('takes a count or a feedback only when it says something', () => {
  const line = { product_id: 'p', uom_id: 'u', qty: '2' };
  // A zero quantity rejects the whole count, while a line without a unit is left out and the rest
  // goes through.
  expect(buildStockCountPayload({ lines: [line, { ...line, qty: '0' }] })).toMatchObject({ ok: false });
  expect(buildStockCountPayload({ lines: [line, { ...line, uom_id: null }] })).toEqual({
    ok: true,
    payload: { lines: [{ product_id: 'p', name: 'p', qty: 2, uom_id: 'u', uom_name: 'Unit' }] },
  });
  const coords = { latitude: 5, longitude: 0 };
  // Coordinates alone are not enough for a closed customer; 'other' passes with a note of two
  // letters.
  expect(buildFeedbackPayload({ outcome: 'customer_closed', coords })).toMatchObject({ ok: false });
  expect(buildFeedbackPayload({ outcome: 'other', coords, notes: 'ab' })).toEqual({
    ok: true,
    payload: { outcome: 'other', ...coords, notes: 'ab' },
  });
});

it('shows only photos that every device can open', () => {
  // The payload is JSON text here, so this also covers stored records that were not parsed
  // beforehand.
  const source = {
    ...{ id: '42', agentUserId: 'a', agentName: 'A', customerId: null, customerName: '', recordedAt: '' },
    ...{ businessDate: '', activityType: 'merchandising' },
    payload: JSON.stringify({ photo_urls: ['content://x', '', ' https://a/1 ', 'HTTPS://a/2'] }),
  };
  expect(expandMerchandisingPhotos(source).map((tile) => [tile.photoId, tile.photoUrl])).toEqual([
    ['42:0', 'https://a/1'],
    ['42:1', 'HTTPS://a/2'],
  ]);
  // The blank entry is gone, but the device's own photo still counts beside the two web ones.
  expect(expandMerchandisingRow(source).photoCount).toBe(3);
});

it('reads a link into the ledger as it was written', () => {
  // The & in the id would split the query if it were not encoded.
  const drill = { visitId: null, agentUserId: 'rep&1', dateYmd: '2025-03-11', kind: 'collection' };
  const href = fieldLedgerHref(drill);
  expect(parseFieldLedgerDrill(Object.fromEntries(new URLSearchParams(href.split('?')[1])))).toEqual(drill);
  // A date without leading zeros is left out, and 'all' needs no parameter, so the plain path
  // remains.
  expect(fieldLedgerHref({ kind: 'all', dateYmd: '2025-3-1' })).toBe('/store/field-ledger');
});

it('opens the gate only on a started day and a running visit', async () => {
  const asked: string[] = [];
  const walk = (visitIntent: 'require_existing' | 'will_begin', agrees = true) => {
    const state = { hasOpenDuty: false, hasActiveVisit: false };
    const ask = (what: string) => async () => {
      asked.push(what);
      return agrees;
    };
    return runFieldActionGate({
      applies: true,
      visitIntent,
      // A copy, so the gate can learn that a day or visit has started only by loading the state
      // again.
      loadState: async () => ({ ...state }),
      promptStartDay: ask('day'),
      // The assignment opens the day and also resolves to true.
      startDay: async () => (state.hasOpenDuty = true),
      promptBeginVisit: ask('visit'),
      beginVisit: async () => (state.hasActiveVisit = true),
    });
  };
  // The walks run one after another, which gives the log below its order: day and visit, then a
  // day alone because that action begins the visit itself, then a refused day after which no visit
  // is asked for.
  expect([await walk('require_existing'), await walk('will_begin'), await walk('require_existing', false)]).toEqual([
    'ready',
    'ready',
    'cancelled',
  ]);
  expect(asked).toEqual(['day', 'visit', 'day', 'day']);
  expect(fieldActionBeginHref({ customerId: ' ', action: 'van_sale' })).toBe('/(tabs)/customers?action=van_sale');
  expect(fieldActionBeginHref({ customerId: 'c' })).toBe('/(tabs)/agents?startSale=1&customerId=c');
});
