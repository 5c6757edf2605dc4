// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { answerSheet, registerActionSheet } from '@/components/overlays/alerts';
import { renderOnDevice } from '@/components/testing';
import { loadCashUpSummary } from '@/services/reports/cash-up/summary';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { CountForm } from './CountForm';

// There is no navigator in these tests, so focus is fixed to true. The form drops its outcome when
// it is not in front, and the saved message has to stay to be found.
vi.mock('expo-router', () => ({ useIsFocused: () => true }));

const { storeId, cashier } = TINY;
const server = withOpenTill();
beforeEach(() => {
  // Makes the seller a cashier on the server before each test.
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
});

it('asks whether what is over is yesterday’s uncounted cash, and then counts that too', async () => {
  // Only Date is faked, so timers and promises run as usual while the sale is dated a day back.
  // The real clock returns even if the sale fails, and the next sale is today's.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 86_400_000 });
  await sell(cocoaFor(5000, 'cash')).finally(() => vi.useRealTimers());
  await sell(cocoaFor(12_000, 'cash'));
  await runSyncCycle('manual');
  renderOnDevice(<CountForm summary={await loadCashUpSummary(storeId, cashier.id)} timezone="Africa/Accra" />);
  const type = (value: string) => fireEvent.change(screen.getByLabelText(/^Cash counted/), { target: { value } });
  // Today's sale makes 120.00 expected. 169 is 49.00 over, which is not the older 50.00, so no
  // question comes. 170 is over by exactly 50.00 and brings it; after Yes, 170.00 is expected and
  // the variance is 0.
  type('169');
  expect(screen.queryByText(/from before/)).toBeNull();
  type('170');
  screen.getByText('Is the ₵50.00 from before in it?');
  fireEvent.click(screen.getByRole('button', { name: 'Yes' }));
  screen.getByText('Matches');
  fireEvent.click(screen.getByRole('button', { name: 'Save cash up' }));
  await waitFor(() =>
    expect(server().store.all('cash_ups')).toMatchObject([{ include_older_cash: true, cash_variance_cents: 0 }]),
  );
});

it('asks before it saves a count with a nought too many', async () => {
  await sell(cocoaFor(5000, 'cash'));
  await runSyncCycle('manual');
  renderOnDevice(<CountForm summary={await loadCashUpSummary(storeId, cashier.id)} timezone="Africa/Accra" />);
  const answers = ['Count again', 'Save'];
  onTestFinished(
    registerActionSheet((sheet) => {
      // An answer is used up only when the sheet tells of the 450.00 surplus: 500.00 counted
      // against 50.00 expected. The first is "Count again", so the form has to ask a second time.
      const answer = sheet?.message?.includes('₵450.00 over') && answers.shift();
      const button = sheet?.buttons.find(({ text }) => text === answer);
      if (sheet && button) queueMicrotask(() => answerSheet(sheet, button));
    }),
  );
  const button = screen.getByRole('button', { name: 'Save cash up' });
  fireEvent.change(screen.getByLabelText(/^Cash counted/), { target: { value: '500' } });
  // Clicks until both answers are spent. A click during an open question does nothing, as the form
  // is already saving.
  await waitFor(() => {
    fireEvent.click(button);
    expect(answers).toEqual([]);
  });
  await screen.findByText(/^Saved/);
  // A single row shows that the refused attempt recorded nothing.
  expect(await readRows('SELECT cash_counted_cents FROM cash_ups')).toEqual([{ cash_counted_cents: 50_000 }]);
});
