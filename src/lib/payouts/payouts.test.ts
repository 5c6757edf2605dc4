/*
 * Follows payout money through the modules that show it: sorting open money into buckets, building
 * ledger rows and cards, matching server events to payments, and wording the results. Most cases
 * feed a few rows or events to the real functions and compare exact sums, labels or order. The
 * sale and event helpers supply the common shape, so each case states just what matters to it, and
 * events pass through the same normalising step before they are used. Times are fixed, because
 * several rules depend on which event came later.
 */
import { expect, test } from 'vitest';
import { escrowActivityDetailPreview, escrowActivityDetailText } from './activity-words';
import {
  batchResultMessage,
  canPayOutAll,
  claimDueCheckpoint,
  confirmItems,
  payoutStatusCountdownLabel,
} from './batch-words';
import { escrowPayoutExportColumns } from './export-columns';
import {
  escrowActivityLabel,
  escrowBatchAllocationSummary,
  normalizeEscrowActivity,
  pickEscrowHistoryRows,
  sentCentsFromActivity,
} from './history';
import {
  buildPayoutCards,
  buildPayoutLedgerRows,
  collectPaymentsToRecords,
  type EscrowLedgerRecord,
  filterLedgerRows,
  latestFailureByItem,
  payoutEventsUnderWay,
  payoutHeaderFigures,
  payoutReadiness,
  payoutRowMatchesSearch,
  rowFailureText,
} from './ledger';
import { payoutOpenBucket, summarizePayoutMoney } from './open-money';
import { groupItemsByStatus } from './status-groups';

const money = (cents: number) => `₵${(cents / 100).toFixed(2)}`;
const ANY_TIME = { start: null, end: null };

/**
 * The numbers fit together: a total of 10,000 less 3000 of credit is the net 7000. A case that
 * changes one of them leaves the others as they are.
 */
const sale = (id: string, changes: Partial<EscrowLedgerRecord> = {}): EscrowLedgerRecord => ({
  id,
  saleChannel: 'pos',
  escrowStatus: 'held_in_escrow',
  payoutStatus: 'held',
  totalCents: 10_000,
  marketplaceNetPayoutCents: 7000,
  creditAppliedCents: 3000,
  orderDate: '2026-12-20T10:00:00.000Z',
  items: [],
  ...changes,
});
const event = (changes: Record<string, unknown>) => normalizeEscrowActivity(changes, 0);

// The padded, capitalised status shows that statuses are normalised before they are compared. A
// hold reason alone can move held money to review, and a payout that is processing counts as open
// even without an escrow status.
test.each([
  [{ escrowStatus: 'held_in_escrow', payoutStatus: 'held' }, 'held'],
  [{ escrowStatus: 'held_in_escrow', payoutStatus: 'queued' }, 'progress'],
  [{ escrowStatus: ' Disputed ' }, 'review'],
  [{ escrowStatus: 'held_in_escrow', escrowHoldReason: 'Waiting for KYC' }, 'review'],
  [{ payoutStatus: 'processing' }, 'progress'],
  [{ escrowStatus: 'released', payoutStatus: 'paid' }, null],
])('money that is %o is %s', (row, bucket) => {
  expect(payoutOpenBucket(row)).toBe(bucket);
});

test('a payment in two lists counts once', () => {
  // The copy differs in its amount to show which one counts: the first row with an id is kept,
  // giving 5000 rather than 7000 or 12,000.
  const held = { id: 'a', escrowStatus: 'held_in_escrow', amountCents: 5000 };
  expect(summarizePayoutMoney({ paidTransferCents: [100], openRows: [held, { ...held, amountCents: 7000 }] })).toEqual({
    sentCents: 100,
    heldCents: 5000,
    inProgressCents: 0,
    reviewCents: 0,
  });
});

test('the ledger shows what the outlet gets, and what came in without the customer’s credit', () => {
  const created_at = '2026-12-20T11:00:00.000Z';
  // The second payment bears the id of a sale in the ledger, so it must not get a row of its own;
  // the four expected rows and the sums would otherwise gain one cent and one payment.
  const collected = collectPaymentsToRecords([
    { payment_ref: 'ref', amount_cents: 2000, created_at },
    { payment_ref: 'sale', amount_cents: 1 },
  ]);
  // A net amount of 0 is a real amount here: the row has to keep 0 and not fall back on the total
  // of 10,000.
  const paid = sale('paid', { escrowStatus: 'released', payoutStatus: 'paid', marketplaceNetPayoutCents: 0 });
  const failed = sale('failed', { escrowStatus: 'release_failed', payoutStatus: 'failed' });
  // The last sale has neither an escrow nor a payout status, and so gives no row.
  const rows = buildPayoutLedgerRows(
    [sale('sale'), paid, failed, sale('till', { escrowStatus: null, payoutStatus: null })],
    collected,
  );
  expect(rows.map(({ id, kind, netCents, stateLabel }) => [id, kind, netCents, stateLabel])).toEqual([
    ['sale', 'goods', 7000, 'Ready'],
    ['paid', 'goods', 0, 'Paid out'],
    ['failed', 'goods', 7000, 'Failed'],
    ['ref', 'collect', 2000, 'Ready'],
  ]);
  // What came in is 7000 + 0 + 7000 + 2000 = 16,000 over four rows. The two rows that are "Ready"
  // make up the 9000 held, and the failed one stands apart with its 7000.
  expect(buildPayoutCards({ rows, range: ANY_TIME })).toMatchObject({
    cameIn: { cents: 16_000, count: 4 },
    held: { cents: 9000 },
    retryableFailed: { cents: 7000 },
    sent: null,
  });
  // This range ends before the sales and the dated collection. The available filter still finds
  // three rows, since open money is shown whatever the period, while "all" obeys the range and
  // finds none.
  const yesterday = { start: null, end: '2026-12-19T00:00:00.000Z' };
  expect(filterLedgerRows(rows, 'available', yesterday)).toHaveLength(3);
  expect(filterLedgerRows(rows, 'all', yesterday)).toHaveLength(0);
  expect(
    escrowPayoutExportColumns({ when: String, money, currency: 'GHS' })
      .map(({ value }) => value(rows[0] as never))
      .slice(4, 7),
  ).toEqual(['₵100.00', '₵70.00', 'Ready']);
});

test('paid-out money counts once, by the events that a search finds', () => {
  // The one-cent event names neither a sale nor a payment and is left out of the sum: 2000 + 500 =
  // 2500.
  const events = [
    event({ event_type: 'payout_released', amount_cents: 2000, sale_id: 'sale' }),
    event({ event_type: 'PAYOUT_RELEASED', amount_cents: 1 }),
    event({ event_type: 'collect_payout_paid', amount_cents: 500, payment_ref: 'ref' }),
  ];
  expect(sentCentsFromActivity(events)).toBe(2500);
  const rows = buildPayoutLedgerRows([sale('sale', { customerName: 'Ama' })], []);
  // The search finds the sale through its customer's name, regardless of case. Paid-out money then
  // follows the rows found: the 2000 of that sale counts, the 500 of the collection doesn't.
  expect(payoutHeaderFigures({ rows, range: ANY_TIME, search: 'ama', activityRows: events })).toEqual({
    accountCents: 7000,
    processingCents: 0,
    cameInCents: 7000,
    paidOutCents: 2000,
  });
});

test('a payment is found by the number on its receipt', () => {
  // A receipt shows the last six characters of the id. The search has to accept them in capitals
  // and with a leading "#".
  const rows = buildPayoutLedgerRows([sale('8387f2f5-0000-4000-8000-0000007c9ab2'), sale('other')], []);
  expect(rows.filter((row) => payoutRowMatchesSearch(row, '#7C9AB2'))).toEqual([rows[0]]);
});

test('a failure is told until the payment goes through', () => {
  const failed = {
    event_type: 'payout_failed',
    sale_id: 'a',
    error_code: 'payout_profile',
    created_at: '2026-12-02T00:00:00Z',
  };
  const paid = { event_type: 'payout_released', sale_id: 'a', created_at: '2026-12-01T00:00:00Z' };
  // The payment is dated a day before the failure, so the failure stands. Below, the list order is
  // the same but the payment is a day later, and nothing is left to tell: the time decides, not
  // the position.
  expect(rowFailureText(latestFailureByItem([event(failed), event(paid)]).get('a'))).toBe('Payout number needed');
  expect(latestFailureByItem([event(failed), event({ ...paid, created_at: '2026-12-03T00:00:00Z' })]).size).toBe(0);
});

test('a payout is under way until an event tells its end', () => {
  const queued = (id: string, at: string) =>
    event({ event_type: 'payout_batch_queued', items: [{ type: 'goods', id }], created_at: at });
  // A batch event names its payments in a list of items, a release names its sale directly; both
  // must lead to the same payment.
  const failed = { event_type: 'payout_batch_failed', items: [{ type: 'goods', id: 'a' }] };
  const paid = { event_type: 'payout_released', sale_id: 'b', created_at: '2026-12-01T09:00:00Z' };
  const again = queued('a', '2026-12-01T11:00:00Z');
  const first = queued('a', '2026-12-01T09:00:00Z');
  const events = [again, event({ ...failed, created_at: '2026-12-01T10:00:00Z' }), first];
  // For "a", the failure at 10:00 ends the attempt of 9:00 but not the one of 11:00. For "b", the
  // release bears the same time as the queueing and still counts as its end.
  expect([...payoutEventsUnderWay([...events, event(paid), queued('b', '2026-12-01T09:00:00Z')])]).toEqual([again]);
});

test('reads what the server sends under any of its names', () => {
  // A list that is present but empty wins over the names after it. When the first name is absent
  // the next one is tried, and entries that aren't objects are dropped.
  expect(pickEscrowHistoryRows({ items: [], events: [{}] }, ['items', 'events'])).toEqual([]);
  expect(pickEscrowHistoryRows({ events: [{}, 'x'] }, ['items', 'events'])).toEqual([{}]);
  const wire = {
    items: [
      { type: 'goods', id: 1, amount_cents: 1000 },
      { type: 'collect', id: 'r', amount_cents: 500 },
      { type: 'other', id: 2 },
    ],
  };
  // The item of an unfamiliar type is dropped, leaving two. The event has no amount of its own, so
  // that stays null and isn't filled in with the 1500 of its items.
  const { items, amountCents, itemCount } = event(wire);
  expect([items.length, amountCents, itemCount]).toEqual([2, null, 2]);
  expect(escrowBatchAllocationSummary(items, money)).toBe('1 goods · ₵10.00 + 1 collect · ₵5.00');
  // An event type without wording of its own keeps its letters, with the underscore turned into a
  // space.
  expect(['release_held_by_staff', 'escrow_opened', 'Some_thing'].map(escrowActivityLabel)).toEqual([
    'Held back',
    'Paid in',
    'Some thing',
  ]);
});

test('an event says each thing once', () => {
  // The provider's error already stands inside the summary, so it isn't repeated; the payment
  // reference is new and is appended.
  const told = event({
    event_type: 'payout_failed',
    summary: 'Refused: no such number. Check it.',
    provider_error: 'no such number',
    payment_ref: 'ref-1',
  });
  expect(escrowActivityDetailText(told, money)).toBe('Refused: no such number. Check it. · ref-1');
  // The point in "2.5" must not end the preview, as no sentence ends there. A "·" separator does
  // end it, as the last case shows.
  expect(escrowActivityDetailPreview('Refused at 2.5 s. Check it.')).toEqual({
    preview: 'Refused at 2.5 s.',
    hasMore: true,
  });
  expect(escrowActivityDetailPreview('one · two')).toEqual({ preview: 'one', hasMore: true });
});

test('a payout says where it stands', () => {
  // Counted from a start at 0, the next checks fall at 20, 120 and 300 seconds: at 60 seconds one
  // minute is left, at 150 seconds two and a half. At 400 seconds no check remains to count down
  // to.
  const labels = [0, 60_000, 150_000, 400_000].map((now) => payoutStatusCountdownLabel(0, now));
  expect(labels).toEqual([
    'Sending. Checking in 0:20',
    'Sending. Checking in 1:00',
    'Still sending. Next check in 2:30',
    'Still sending. We will keep checking.',
  ]);
  const claimed = new Set<number>();
  // Both calls share the set. At 70 seconds the check of 60 is due and gets claimed; at 80 seconds
  // it is taken, and the answer is null rather than the earlier check of 20.
  expect([claimDueCheckpoint(0, 70_000, claimed), claimDueCheckpoint(0, 80_000, claimed)]).toEqual([60, null]);
  expect(
    batchResultMessage({ status: 'failed', amount_cents: 1, error_code: 'payout_hold' }, null, money).text,
  ).toContain('paused');
  const preview = {
    payout_profile_id: 'p',
    amount_cents: 1,
    item_count: 1,
    selected_all: true,
    items: [{ type: 'goods' as const, id: 'all' }],
  };
  // With everything selected the caller has no list of its own to pass, so the items of the
  // preview are what gets confirmed.
  expect(confirmItems(preview, [])).toEqual(preview.items);
});

test('says what keeps an outlet from being paid', () => {
  const sums = { available: { cents: 500, count: 1 }, sending: { cents: 0, count: 0 }, failed: { cents: 0, count: 0 } };
  // Two obstacles at once: the gate asks for verification while the number is pending. The number
  // is told first, and once it is approved the gate's reason comes through.
  const summary = { ...sums, gate: { ok: false, code: 'merchant_kyc_required' }, payout_number: { status: 'pending' } };
  expect(payoutReadiness(summary)?.title).toBe('Payout number is being checked');
  expect(payoutReadiness({ ...summary, payout_number: { status: 'approved' } })?.action).toBe('open_verification');
  // With 500 cents waiting, the button stays visible with its amount, but the closed gate disables
  // it.
  expect(canPayOutAll({ canPayout: true, online: true, summary, formatAmount: money })).toEqual({
    show: true,
    enabled: false,
    label: 'Pay out all ₵5.00',
  });
});

test('what failed stands first, each status in one group', () => {
  const rows = [
    ['Paid', 'b'],
    ['Other', 'x'],
    ['Paid', 'a'],
    ['Ready', 'r'],
    ['Failed', 'c'],
    ['Another', 'y'],
    ['Other', 'z'],
  ] as const;
  const entries = groupItemsByStatus(
    rows,
    ([status]) => status,
    ([, key]) => key,
    () => 1,
  );
  // "Other" and "Another" share the last rank and keep the order in which they first came, while
  // rows inside a group are sorted by key, so "a" precedes "b" under "Paid".
  expect(entries.map((entry) => (entry.type === 'header' ? `${entry.title} ${entry.count}` : entry.key))).toEqual([
    'Failed 1',
    'c',
    'Ready 1',
    'r',
    'Paid 2',
    'a',
    'b',
    'Other 2',
    'x',
    'z',
    'Another 1',
    'y',
  ]);
});
