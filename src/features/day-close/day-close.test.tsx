// @vitest-environment jsdom
import { render, renderHook, screen, within } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { TillReportGate } from '@/components/report/use-till-report-gate';
import { newId } from '@/lib/ids';
import { tillBusinessRange } from '@/lib/reports/business-range';
import { buildDayCloseHtml } from '@/lib/reports/day-close/print';
import { printHtmlDocument } from '@/services/documents/print-html';
import { loadCashUpSummary } from '@/services/reports/cash-up/summary';
import { type DayClose, loadDayClose } from '@/services/reports/day-close';
import { loadMoneyIn } from '@/services/reports/money-in';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../server/testing';
import { undo } from '../../../test/undo';
import { DayCloseSheets } from './DayCloseSheets';
import { useDayCloseOutputs } from './use-day-close-outputs';

/**
 * A queue of exported files: the mock below adds to it and fileOf takes from it. It has to be
 * hoisted because vi.mock factories are moved above the imports, where an ordinary constant
 * wouldn't exist yet.
 */
const files = vi.hoisted((): { fileName: string; content: string }[] => []);
vi.mock('@/platform/files/export-file', () => ({
  exportTextFile: async (file: (typeof files)[number]) => void files.push(file),
}));
// Only the print call is replaced. The module's other exports stay real, for the code that imports
// them.
vi.mock('@/services/documents/print-html', async (load) => ({
  ...(await load<object>()),
  printHtmlDocument: vi.fn(async () => ({ ok: true })),
}));

const { storeId, walkInId, cashier } = TINY;
const server = withOpenTill();
// Also brings the real clock back when a test fails while the date is still faked, so the next
// test doesn't run a day in the past.
afterEach(() => void vi.useRealTimers());

/**
 * Leaves out trailing zeros, so 3000 is ₵30 here. The expected texts below are written for this
 * form.
 */
const money = (cents: number) => `₵${cents / 100}`;
/**
 * Holds just the gate fields these tests need, which is why it is cast where a whole
 * TillReportGate is asked for.
 */
const GATE = { storeId, storeName: 'Tiny', generatedBy: 'Ama', canExport: true, money, average: String };

/**
 * Runs the hook, presses its CSV entry and hands back what was exported. The press returns before
 * the file is there, so waitFor repeats while the queue is empty. Taking the file off the queue
 * keeps it from being returned again by the next call.
 */
async function fileOf(day: DayClose) {
  const { result } = renderHook(() => useDayCloseOutputs(GATE as unknown as TillReportGate, day));
  result.current.exportMenu?.items.find(({ label }) => /CSV/.test(label))?.onPress?.();
  return vi.waitFor(() => files.shift() ?? Promise.reject(new Error('There is no file.')));
}

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();

// The older sale of 10000 is returned when the drawer holds only the 3000 sold since the last
// count. So 3000 leaves the drawer and the other 7000 is brought by a manager. The drawer should
// then hold 3000 − 3000 = 0, not −7000.
it('tells of the cash that a manager brings for a refund, and misses none of it in the drawer', async () => {
  // Sets the clock back 24 hours. Only Date is faked, so timers still run and awaited work can
  // finish.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 86_400_000 });
  const saleId = await sell(cocoaFor(10_000, 'cash', 10_000, { customer_id: walkInId }));
  vi.useRealTimers();
  const count = { id: newId(), store_id: storeId, seller_user_id: cashier.id, cash_expected_cents: 10_000 };
  // The sale was made 24 hours ago, which lies between 25 and 23.5, so this count covers it. All
  // 10000 was counted, and the new period starts without that cash.
  const period = { period_start: hoursAgo(25), period_end: hoursAgo(23.5), cash_counted_cents: 10_000 };
  server().store.change({}, (write) => write.put('cash_ups', { ...count, ...period }));
  // The count was put straight into the server's store, so a sync cycle has to run before the new
  // sale and the return for the till to learn of it.
  await runSyncCycle('manual');
  await sell(cocoaFor(3000, 'cash'));
  await undo('return_everything', saleId, 'cash');

  const today = { storeId, preset: 'today', scope: 'shop' };
  // For the whole shop the refund is the full 10000, wherever the cash came from.
  expect((await loadMoneyIn(today)).refundsCents).toBe(10_000);
  // On their own Home a seller reads what left their drawer.
  const own = { ...today, scope: 'own', actorId: cashier.id };
  expect((await loadMoneyIn(own)).refundsCents).toBe(3000);
  const day = await loadDayClose(storeId, today);
  expect(day.drawer.expectedCents).toBe(0);
  // Syncs the sale and the return, so that the summary below can come from the server. It has to
  // reach the same 0 as the till did by itself.
  await runSyncCycle('manual');
  expect(await loadCashUpSummary(storeId, cashier.id)).toMatchObject({ cashExpectedCents: 0, isFromDevice: false });

  render(<DayCloseSheets day={day} money={money} average={String} />);
  // Two parents up from the label is the whole Line, hint included. Its text runs together without
  // spaces, as in the expected strings.
  const lineOf = (label: string) => screen.getByText(label).parentElement?.parentElement?.textContent;
  expect([lineOf('Cash refunds'), lineOf('Paid back from elsewhere')]).toEqual([
    'Cash refunds−₵30For returns and cancelled orders',
    'Paid back from elsewhere₵70Brought by a manager, as the drawer had too little',
  ]);
  expect(buildDayCloseHtml({ ...GATE, ...day, ...day.drawer, title: 'Day close' })).toMatch(/from elsewhere<.*₵70</);
  expect((await fileOf(day)).content).toContain('"paid_back_from_elsewhere_cents","7000"');
});

// A month gives a name with its first and last day. For a single day the two are equal, and the
// date stands there once.
it('has both ends of a month in the name of its file', async () => {
  const { start, end } = tillBusinessRange('lastMonth', 'Africa/Accra', new Date());
  const { fileName } = await fileOf(await loadDayClose(storeId, { preset: 'lastMonth' }));
  expect(fileName).toBe(`day_close_${start}_${end}.csv`);
  const day = await loadDayClose(storeId, { preset: 'today' });
  expect((await fileOf(day)).fileName).toBe(`day_close_${day.totals.businessDates[0]}.csv`);
});

it('says in its file, as on its page, what each figure counts and leaves out', async () => {
  const { totals, ...rest } = await loadDayClose(storeId, { preset: 'today' });
  // Nothing was left unsupplied in the real totals, so amounts are put in by hand to bring out the
  // notes that speak of them.
  const day = { ...rest, totals: { ...totals, notSuppliedCents: 4600, notSuppliedTaxCents: 767 } };
  const { content } = await fileOf(day);
  const { container } = render(<DayCloseSheets day={day} money={money} average={String} />);
  // Each pattern has to match exactly one element on the page, as getByText throws on none or
  // several. The whole text of that element must then be in the file, not just the matched words.
  for (const said of [/before tax/, /ordered and not supplied/, /of what wasn’t supplied/, /without debts paid/])
    expect(content).toContain(within(container).getByText(said).textContent);
});

it('is printed by whoever may see it, and saved as a file only by whoever may export', async () => {
  const denyExport = vi.fn();
  const gate = { ...GATE, canExport: false, denyExport } as unknown as TillReportGate;
  const day = await loadDayClose(storeId, { preset: 'today' });
  const { result } = renderHook(() => useDayCloseOutputs(gate, day));
  const press = (entry: string) => result.current.exportMenu?.items.find(({ label }) => label === entry)?.onPress?.();
  press('Print (A4)');
  // Printing goes on after the press returns, so the call is waited for. Only then does it mean
  // something that denyExport wasn't called.
  await vi.waitFor(() => expect(printHtmlDocument).toHaveBeenCalled());
  expect(denyExport).not.toHaveBeenCalled();
  press('Download CSV');
  expect(denyExport).toHaveBeenCalled();
});
