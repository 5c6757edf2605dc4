import { expect, it } from 'vitest';
import { businessDatesForPreset } from '../business-range';
import { previousDates } from '../dashboard';
import { buildMoneyIn } from './build';
import { mapAllocation, mapLedgerRow, mapLegacy, mapSale } from './stored-rows';

const [TODAY, EARLIER] = ['2026-03-10T12:00:00.000Z', '2026-03-01T12:00:00.000Z'];
const SENT = new Set<string>();

const sale = (row = {}) =>
  mapSale(
    { id: 's', placed_at: TODAY, total_cents: 100, payment_method: 'cash', store_funds_status: 'received', ...row },
    SENT,
  );
const paid = (cents: number, row = {}) =>
  mapLedgerRow({ id: 'p', type: 'payment', amount_cents: -cents, created_at: TODAY, ...row }, SENT);
const share = (cents: number, row = {}) =>
  mapAllocation({ credit_transaction_id: 'p', amount_cents: cents, status: 'applied', ...row });
const cheque = (details: object) => paid(70, { type: 'cheque', created_at: EARLIER, cheque_details: details });
const owed = sale({ payment_method: 'on_account' });
const order = (escrow_status: string) =>
  mapLegacy(
    {
      id: 'o',
      created_at: TODAY,
      total_cents: 100,
      payment_method: 'card',
      payment_status: 'completed',
      metadata: { order_id: 'o', escrow_status },
    },
    SENT,
  );
const refund = (row: object) => sale({ total_cents: -50, ...row });
const legs = [
  { kind: 'refund', method: 'cash', amountCents: 20 },
  { kind: 'refund', method: 'momo', amountCents: 30 },
];

const brought = { kind: 'refund', method: 'brought_cash', amountCents: 40 };
const undone = { undoLegs: { money: [...legs, brought] } };
const cancelled = sale({ lifecycle_status: 'cancelled', cancelled_at: TODAY, source: { undo: undone } });

// biome-ignore format: a table
it.each([
  ['a payment is split by its shares', { sales: [owed], ledger: [paid(100)], allocations: [share(60, { sale_id: 's' }), share(5, { sale_id: 's', status: 'pending' })], balanceAllocations: [share(30)] }, ['cash todays_sales 60', 'cash old_debts 30', 'cash credit_topup 10']],
  ['shares never exceed their payment', { ledger: [paid(50)], allocations: [share(40, { sale_id: 'a' }), share(40, { sale_id: 'b' })] }, ['cash old_debts 40', 'cash old_debts 10']],
  ['credit that was added', { ledger: [paid(100, { notes: ' Added_to_credit x' })] }, ['cash credit_topup 100']],
  ['a reversal', { ledger: [paid(-30)] }, ['cash old_debts -30']],
  ['a debt is no money', { ledger: [paid(30, { type: 'adjustment' })] }, []],
  ['a visit', { sales: [owed], ledger: [paid(60, { type: 'mobile_money', visit_id: 'v' })], allocations: [share(60, { sale_id: 's' })] }, ['momo van_field 60']],
  ['a payment on a paid sale', { sales: [sale()], ledger: [paid(40, { transaction_id: 's' })] }, ['cash todays_sales 60', 'cash todays_sales 40']],
  ['more than the sale cost', { sales: [sale()], ledger: [paid(150, { transaction_id: 's' })] }, ['cash todays_sales 100', 'cash credit_topup 50']],
  ['a deposited cheque', { ledger: [cheque({ status: 'deposited' })] }, []],
  ['a cheque that cleared today', { ledger: [cheque({ status: 'cleared', cleared_at: TODAY })] }, ['cheque old_debts 70']],
  ['store credit', { sales: [sale({ source: { creditApplied: 30 } })] }, ['cash todays_sales 70']],
  ['a payment that looks like a sale', { sales: [sale({ source: { payment_only: '1' } })] }, []],
  ['escrow', { sales: [order('held_in_escrow')] }, []],
  ['released escrow', { sales: [order('released')] }, ['card todays_sales 100']],
  ['a refund by its legs', { sales: [refund({ source: { undoLegs: { money: legs } } })] }, ['cash refund 20']],
  ['cash that was brought for a cancelled order', { sales: [cancelled] }, ['cash todays_sales 100', 'cash refund 60']],
  ['a refund without legs', { sales: [refund({ payment_method: 'cheque' }), refund({ id: 'r', payment_method: 'on_account' })] }, ['cheque refund 50']],
  ['nobody’s own money', { sales: [sale()], scope: 'own' }, []],
])('%s', (_name, books, lines) => {
  const nothing = { sales: [], ledger: [], allocations: [], balanceAllocations: [], scope: 'shop' };
  const { events, refunds } = buildMoneyIn({ ...nothing, businessDates: ['2026-03-10'], allDates: false, ...books });
  const told = [...events, ...refunds].map((line) => `${line.method} ${line.kind === 'refund' ? 'refund' : line.source} ${line.amountCents}`);
  expect(told).toEqual(lines);
});

// biome-ignore format: a table
it.each([
  [{ preset: 'thisWeek' },   '2024-03-04 2024-03-10', '2024-02-26 2024-03-03'],
  [{ preset: 'yesterday' },  '2024-03-09 2024-03-09', '2024-03-08 2024-03-08'],
  [{ preset: 'thisMonth' },  '2024-03-01 2024-03-10', '2024-02-01 2024-02-29'],
  [{ preset: 'lastMonth' },  '2024-02-01 2024-02-29', '2024-01-01 2024-01-31'],
  [{ preset: 'last30Days' }, '2024-02-10 2024-03-10', '2024-01-11 2024-02-09'],
  [{ preset: 'custom', customStart: '2024-01-07', customEnd: '2024-01-05' }, '2024-01-05 2024-01-07', '2024-01-02 2024-01-04'],
  [{ preset: 'custom', customStart: '2024-1-5', customEnd: '2024-01-07' }, ' ', ' '],
])('%o covers %s and is compared with %s', (period, current, previous) => {
  const dates = businessDatesForPreset({ ...period, timezone: 'America/New_York', now: new Date('2024-03-11T00:30:00Z') });
  const ends = (days: string[]) => [days[0], days.at(-1)].join(' ');
  expect([ends(dates), ends(previousDates(period.preset, dates))]).toEqual([current, previous]);
});
