/*
 * Checks the rules around partners: amounts, price books, delivery schedules, coupons, invitation
 * texts and the till preview. The functions are called directly with plain objects. INN is the
 * base record, without a price book, and the book cases spread over it just the fields they are
 * about, so what changes in the result comes from those fields.
 */
import { expect, it } from 'vitest';
import { editedMinimumOrderCents, formatMajorUnitsFromCents, parseMajorUnitsToCents } from './amounts';
import { isShownAtTill, partnerBookOutletWarning, partnerBookSummary } from './books';
import { readCouponForm } from './coupon-form';
import { partnerDeliveryDraft, partnerDeliverySummary, validatePartnerDelivery } from './delivery';
import { inviteSummary, parseOptionalWholeNumber } from './invites';
import type { PartnerRecord } from './record';
import { gridToPreviewRows } from './till-preview';

// Only whole amounts are read. A comma or a full stop before three digits groups thousands, so
// "10.000" is ten thousand, or 1,000,000 cents, while "12.50" is refused with null. An empty text
// is 0 and no error.
it.each([
  ['', 0],
  [' 25 ', 2500],
  ['1,250', 125_000],
  ['10.000', 1_000_000],
  ['12.50', null],
  ['-3', null],
  ['lots', null],
])('reads the whole amount %j as %j', (text, cents) => expect(parseMajorUnitsToCents(text)).toBe(cents));

// 1250 cents show as "13", for the field has whole units only. Reading that back as typed would
// store 1300, so a text equal to the one shown must return the old 1250. "14" differs from it and
// becomes 1400.
it('keeps the cents of a minimum order that nobody touched', () => {
  const shown = formatMajorUnitsFromCents(1250);
  expect(shown).toBe('13');
  expect(editedMinimumOrderCents(shown, 1250)).toBe(1250);
  expect(editedMinimumOrderCents('14', 1250)).toBe(1400);
});

const INN: PartnerRecord = {
  id: 'inn',
  name: 'The Inn',
  kind: 'hotel',
  is_active: true,
  active_at_outlet: true,
  member_count: 1,
  sub_partner_count: 0,
};
/**
 * A partner with no price_book_id of its own, which gets book "a" through its parent.
 */
const SUB = {
  parent_partner_id: 'club',
  parent_name: 'The Club',
  uses_parent_book: true,
  effective_price_book_id: 'a',
};
/**
 * The differing catalog ids matter: a book that is unusable without them reads as "not enabled at
 * this outlet" instead.
 */
const OTHER_CATALOG = { book_usable_at_outlet: false, price_book_catalog_id: 'x', outlet_catalog_id: 'y' };

// The second row has an effective book, but neither one of its own nor a parent's, and still reads
// "No price book". The map names only book "a"; "b" appears just in rows whose wording holds no
// book name.
it.each<[Partial<PartnerRecord>, string]>([
  [{}, 'No price book'],
  [{ effective_price_book_id: 'a' }, 'No price book'],
  [{ effective_price_book_id: 'a', price_book_id: 'a', book_usable_at_outlet: true }, 'Own book: Hotels'],
  [{ price_book_id: 'b', book_usable_at_outlet: true, price_book_state: 'expired' }, 'Book expired, not used here'],
  [{ price_book_id: 'b', book_usable_at_outlet: false }, 'Book not enabled at this outlet, not used here'],
  [{ ...SUB, book_usable_at_outlet: true }, "Uses The Club's book (Hotels)"],
  [{ ...SUB, ...OTHER_CATALOG }, 'Book on another catalog, not used here (via The Club)'],
])('says what the book of %j does', (fields, summary) =>
  expect(partnerBookSummary({ ...INN, ...fields }, new Map([['a', 'Hotels']]))).toBe(summary),
);

it('warns while a book prices nothing here', () => {
  const names = { price_book_catalog_name: 'Food', outlet_catalog_name: 'Drinks' };
  const warn = (fields: Partial<PartnerRecord>) =>
    partnerBookOutletWarning({ ...INN, effective_price_book_id: 'a', ...names, ...fields });
  expect(warn(OTHER_CATALOG)).toMatch('This book is on catalog Food. This outlet uses Drinks');
  // The catalogs agree here and the book is still unusable. The outlet's reason has to win over
  // the state "not_started", which is set as well.
  const isOff = { ...OTHER_CATALOG, outlet_catalog_id: 'x', price_book_state: 'not_started' } as const;
  expect(warn(isOff)).toMatch('not enabled at this outlet');
  expect(warn({ book_usable_at_outlet: true, price_book_state: 'not_started' })).toMatch(
    'until its first day, or until you assign another.',
  );
  expect(warn({ book_usable_at_outlet: true })).toBeNull();
  // A partner without a book is hidden. A book that says nothing about being usable is shown, and
  // only an explicit false hides it.
  const books = [{}, { effective_price_book_id: 'a' }, { effective_price_book_id: 'a', ...OTHER_CATALOG }];
  expect(books.map((book) => isShownAtTill({ ...INN, ...book }))).toEqual([false, true, false]);
});

// The untouched draft delivers on Mondays, weekly, with the cutoff a day before at 5:00 pm.
// Weekdays given as [4, 1] are told in week order. With one delivery day the text can name the
// cutoff day, with two it counts days. Eight days before a Monday is a Sunday again, so the count
// is added to tell it from the day before.
it.each([
  [{}, 'Every Monday · Weekly', 'For Monday delivery, order by Sunday at 5:00 pm.'],
  [
    { weekdays: [4, 1], intervalWeeks: '2', cutoffDays: '0', cutoffTime: '09:30' },
    'Every Monday, Thursday · Every 2 weeks',
    'Order 0 days before each delivery, by 9:30 am.',
  ],
  [
    { cutoffDays: '8', cutoffTime: '12:00' },
    'Every Monday · Weekly',
    'For Monday delivery, order by Sunday at 12:00 pm (8 days before).',
  ],
])('tells the schedule of %j', (fields, schedule, cutoff) =>
  expect(partnerDeliverySummary({ ...partnerDeliveryDraft(), ...fields })).toEqual({ schedule, cutoff }),
);

// The first date doesn't exist, the second is a Tuesday, and the third falls on Monday, the
// draft's only delivery day.
it.each([
  ['2025-02-30', 'Choose a valid date for this schedule.'],
  ['2025-02-04', 'Choose a date matching a selected delivery day.'],
  ['2025-02-03', undefined],
])('checks that a delivery can fall on %s', (anchorDate, anchor) =>
  expect(validatePartnerDelivery({ ...partnerDeliveryDraft(), anchorDate })).toEqual(
    anchor ? { anchorDate: anchor } : {},
  ),
);

it('reads a coupon, or says what is wrong with it', () => {
  // A fixed clock makes the end exact: one day of validity ends 24 hours later.
  const now = new Date('2025-01-01T00:00:00Z');
  const form = { code: ' term-15 ', percent: '12,5', limit: '', days: '1' };
  expect(readCouponForm(form, now).coupon).toMatchObject({
    code: 'TERM-15',
    percent_off: 12.5,
    max_redemptions: null,
    ends_at: '2025-01-02T00:00:00.000Z',
  });
  // Each entry spoils a single field of the valid form, so a missing coupon can be put down to
  // that field.
  for (const wrong of [{ code: 'a.b' }, { percent: '100' }, { percent: '' }, { limit: '2.5' }, { days: '' }])
    expect(readCouponForm({ ...form, ...wrong }, now).coupon).toBeUndefined();
});

it('sums a link up', () => {
  expect(['', '365', '366', '0', '1.5'].map((text) => parseOptionalWholeNumber(text, 365))).toEqual([
    null,
    365,
    undefined,
    undefined,
    undefined,
  ]);
  // "as const" keeps the status a literal; as a plain string it wouldn't fit the type that
  // inviteSummary takes.
  const link = { use_count: 3, max_uses: null, expires_at: null, status: 'active', requires_approval: true } as const;
  expect(inviteSummary({ ...link, pending_requests: 2 })).toBe('3 used · no expiry · needs approval · 2 waiting');
  // The hour is well away from midnight UTC, where the printed day would depend more easily on the
  // machine's time zone.
  const old = { ...link, status: 'expired', expires_at: '2026-03-05T10:00:00Z', max_uses: 9 } as const;
  expect(inviteSummary({ ...old, pending_requests: 0 })).toBe('3 of 9 used · expired 5 Mar 2026 · needs approval');
});

it('previews a price of nothing as nothing', () => {
  const unit = { product_id: 'p', uom_id: 'u', name: 'Tea', unit_label: 'Box', public_price_cents: 900 };
  // A book price of 0 is a real price, so the first row must not fall back to 900. The second unit
  // has no book price and pays the public one.
  expect(gridToPreviewRows([{ ...unit, book_price_cents: 0 }, unit])).toMatchObject([
    { key: 'p:u', partnerCents: 0, publicCents: 900, fromBook: true },
    { partnerCents: 900, fromBook: false },
  ]);
});
