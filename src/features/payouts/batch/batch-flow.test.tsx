// @vitest-environment jsdom
import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { InFrontContext } from '@/components/data/in-front';
import { useToastStore } from '@/components/overlays/toast';
import { authService } from '@/services/access/auth';
import { holdPayment } from '../../../../server/books/money/escrow';
import { startTestServer, type TestServer, TINY } from '../../../../server/testing';
import { goOnline } from '../../../../test/offline';
import { usePayoutActivity } from '../activity/use-payout-activity';
import { usePayoutBatchFlow } from './use-payout-batch-flow';
import { usePayoutCountdown } from './use-payout-checks';

const { storeId, merchantId, owner } = TINY;
/**
 * Names the held payment both where it is stored and where `openFlow` selects it, so the two must
 * stay the same.
 */
const ID = '4fb0b6f3-7f3e-4a53-8b0e-5d0f5d0c9e11';

let server: TestServer;
// Each test starts with its own server, a login and one held payment of 7000 cents. The server
// comes first because its URL is needed to go online, and the login follows that. The approved
// merchant and the verified payout number are set up before any payout is tried.
beforeEach(async () => {
  server = await startTestServer();
  goOnline(server.url);
  await authService.login({ phone: owner.phone, passcode: owner.passcode, storeId });
  server.store.change({}, (write) => {
    write.put('merchants', { id: merchantId, kyc_status: 'approved' });
    const number = { account_number: '0244009992', account_name: 'Tiny', mobile_network: 'mtn-gh' };
    write.put('payout_profiles', { store_id: storeId, ...number, verification_status: 'verified' });
    holdPayment(write, server.store, { id: ID, store_id: storeId, amount_cents: 7000 });
  });
});
// Rendered hooks are unmounted before their server stops. The result of `stop` is returned so that
// Vitest can wait for it.
afterEach(() => {
  cleanup();
  return server.stop();
});

function openFlow(refresh = vi.fn(async () => {})) {
  const selectedItems = [{ type: 'collect', id: ID }] as const;
  const flow = renderHook(() =>
    usePayoutBatchFlow({ storeId, currencyCode: 'GHS', canPayout: true, selectedItems, refresh }),
  );
  // Looks the step up at the time of the press, because each render makes new functions over new
  // state. A kept `confirmPayout` from before the review would still see no review and do nothing.
  const press = (step: 'reviewPayout' | 'confirmPayout') => act(async () => void (await flow.result.current[step]()));
  return { flow, press, refresh };
}

const batches = () => server.store.all('escrow_batches');

test('sends one payout when the answer to the first press was lost', async () => {
  const { flow, press, refresh } = openFlow();
  await press('reviewPayout');
  expect(flow.result.current.preview).toMatchObject({ amount_cents: 7000, item_count: 1 });
  // Loses the answer to the submit, so the flow can't know whether the batch was taken. It must
  // show a warning toast and no result, and keep the review for the next press.
  server.faults.next(/payout-batches$/, { kind: 'answer-lost' });
  await press('confirmPayout');
  expect(flow.result.current.result).toBeNull();
  expect(useToastStore.getState().visible).toBe(true);
  await press('confirmPayout');
  expect(flow.result.current.result?.title).toBe('Still checking');
  expect(renderHook(() => usePayoutCountdown(true)).result.current).toMatch('Sending. Checking in');
  // One batch after two confirms shows that the second press repeated the first instead of paying
  // again. One refresh shows that only the answered press read the list again.
  expect([batches().length, refresh.mock.calls.length]).toEqual([1, 1]);
});

test('a list that can’t be read again leaves the payout what it is', async () => {
  // The payout is accepted and only the reading afterwards fails, so the result must stand and the
  // toast must not speak of submitting.
  const { flow, press } = openFlow(vi.fn(() => Promise.reject(new Error('The list is gone'))));
  await press('reviewPayout');
  await press('confirmPayout');
  expect(flow.result.current.result?.title).toBe('Still checking');
  expect(useToastStore.getState().message).not.toContain('submit');
});

test('the activity that was open before has the payout when somebody comes back to it', async () => {
  // The wrapper reads this variable when it renders, so each change needs a `rerender` to reach
  // the hook.
  let isInFront = true;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <InFrontContext value={isInFront}>{children}</InFrontContext>
  );
  // Stays mounted through the whole test, so the payout has to show up in a list that was read
  // before it was made.
  const activity = renderHook(() => usePayoutActivity(storeId, { start: null, end: null }, false), { wrapper });
  const events = () => activity.result.current.data?.events.map(({ eventType }) => eventType);
  await waitFor(() => expect(events()).toEqual(['collect_hold_opened']));
  isInFront = false;
  activity.rerender();
  const { press } = openFlow();
  await press('reviewPayout');
  await press('confirmPayout');
  isInFront = true;
  activity.rerender();
  // Nothing calls `retry` by hand: coming back to the front must be enough to bring the new event.
  await waitFor(() => expect(events()).toContain('payout_batch_queued'));
});
