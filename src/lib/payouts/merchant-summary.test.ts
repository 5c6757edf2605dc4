/*
 * Pins down the organisation's payouts card and the row of a single outlet, using small hand-built
 * summaries and a cedi formatter, so that the expected texts are exact. The cases go from results
 * that give no card, through the neutral and warning tones, to the note a row shows while its
 * payout number is pending or missing.
 */
import { expect, it } from 'vitest';
import type { PayoutSummary } from './batch-words';
import { merchantPayoutsCardView, outletPayoutRowView } from './merchant-summary';

const money = (cents: number) => `₵${(cents / 100).toFixed(2)}`;

const outlet = (availableCents: number, failedCount = 0, isOpen = true) => ({
  store_id: 'shop',
  store_name: 'Shop',
  summary: {
    available: { cents: availableCents },
    sending: { cents: 0 },
    failed: { cents: 100 * failedCount, count: failedCount },
    gate: { ok: isOpen, code: null },
    payout_number: { status: 'verified' },
  } as unknown as PayoutSummary,
});

const view = (outlets_not_shown: number, ...outlets: ReturnType<typeof outlet>[]) =>
  merchantPayoutsCardView({ success: true, data: { outlets, outlets_not_shown } }, money);

it('tells the organisation’s payouts in a few lines', () => {
  expect(merchantPayoutsCardView({ success: false, message: 'No' }, money)).toBeNull();
  expect(view(3)).toBeNull();
  expect(view(2, outlet(500))).toEqual({
    title: 'Payouts',
    headline: '₵5.00 ready to pay out',
    lines: ['2 outlets not shown'],
    tone: 'neutral',
  });
  // The single failure gives both lines: it is counted itself, and it makes its outlet need
  // attention although the gate there is open.
  expect(view(0, outlet(500), outlet(200, 1))).toMatchObject({
    lines: ['1 failed', '1 outlet needs attention'],
    tone: 'warning',
  });
  expect(view(0, outlet(500, 0, false))).toMatchObject({ lines: ['1 outlet needs attention'] });
  // Nothing waits there, so nobody has to open its gate.
  expect(view(0, outlet(0, 0, false))).toMatchObject({ lines: [], tone: 'neutral' });
});

it.each([
  ['pending', 'Payout number being checked'],
  ['missing', 'Payout number needs attention'],
])('says of a number that is %s “%s”', (status, note) => {
  const { summary, ...shop } = outlet(500);
  // The gate code is the same in both cases, so the number's status decides the note: "pending"
  // sets the code aside before the notes are looked up.
  const held = { ...summary, gate: { ok: false, code: 'payout_profile' }, payout_number: { status } };
  expect(outletPayoutRowView({ ...shop, summary: held as unknown as PayoutSummary }, money).note).toBe(note);
});
