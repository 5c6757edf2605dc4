// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, it, onTestFinished, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { type CustomerPage, loadCustomerPage } from '@/services/customers/page';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { useAccountHistory } from '../page/use-account-history';
import { PeriodPicker } from './PeriodPicker';

const { storeId, customerId, cashier } = TINY;
withOpenTill();

/**
 * Joins the hook and the picker through period and setPeriod, and prints the statement's dates as
 * text for the test to read.
 */
function Statement({ page }: { page: CustomerPage }) {
  const { period, setPeriod, statement } = useAccountHistory(page, storeId, cashier.id, 'GHS');
  return (
    <>
      <PeriodPicker period={period} timeZone={page.timeZone} onChange={setPeriod} />
      <Text>{`From ${statement?.from} to ${statement?.to}`}</Text>
    </>
  );
}

it('a statement on “Today” is tomorrow’s on the next day', async () => {
  const page = await loadCustomerPage(storeId, customerId, cashier.id);
  // A string in place of a page fails the test with that string as the message, and narrows the
  // type for the lines below.
  if (typeof page === 'string') throw new Error(page);
  const day = (offset: number) => new Date(Date.now() + offset * 86_400_000).toISOString().slice(0, 10);
  const [today, tomorrow] = [day(0), day(1)];
  const view = renderOnDevice(<Statement page={page} />);
  fireEvent.click(await screen.findByRole('button', { name: /Period/ }));
  fireEvent.click(await screen.findByText('Today'));
  await screen.findByText(`From ${today} to ${today}`);
  // Just Date is faked, one day ahead; real timers keep running, which waitFor needs for its
  // polling.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 });
  // Registered before the assertion, so the real clock comes back even if the test fails.
  onTestFinished(() => void vi.useRealTimers());
  // A rerender keeps the state, so the chosen preset survives while its days are worked out
  // afresh.
  view.rerender(<Statement page={page} />);
  await waitFor(() => expect(screen.getByText(/^From/).textContent).toBe(`From ${tomorrow} to ${tomorrow}`));
});
