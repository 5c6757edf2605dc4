// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { newId } from '@/lib/ids';
import { createCustomer } from '@/services/customers/create';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { insertRow, readRow } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { useCartStore } from '@/stores/cart';
import { TINY } from '../../../server/testing';
import { StopHubScreen } from './StopHubScreen';

vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {} }), useRouter: () => ({}), router: {} },
}));

const { storeId: store_id, cashier } = TINY;
const server = withOpenTill();
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }));

it('keeps the money that is being typed on a visit when its customer is merged into another', async () => {
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(store_id) });
  const { id: customer_id } = await createCustomer({ store_id, name: 'Esi', phone: '0240000777' });
  const kept = { id: newId(), store_id, name: 'Esi Mensah', phone: '0240000777', is_active: true };
  const debt = { id: newId(), store_id, customer_id: kept.id, type: 'debit', amount_cents: 5000 };
  server().store.change({}, (write) => {
    write.put('customers', { ...kept, credit_balance_cents: 5000 });
    write.put('credit_transactions', debt);
  });
  const visit = { store_id, customer_id, agent_user_id: cashier.id, started_at: new Date().toISOString() };
  await insertRow('agent_visits', { id: 'visit', ...visit, status: 'active' });
  useCartStore.getState().startActiveVisit({ visitId: 'visit', customerId: customer_id, startedAt: visit.started_at });

  renderOnDevice(<StopHubScreen />);
  await press(/^Collect/);
  fireEvent.change(await screen.findByLabelText('Payment amount'), { target: { value: '10' } });
  await runSyncCycle('manual');
  await screen.findByText('Esi Mensah owes');
  await press('Continue');
  await screen.findByText('₵40.00');
  await press('Confirm payment');
  const paid = () => readRow('credit_transactions', `customer_id = '${kept.id}' AND type = 'payment'`);
  await waitFor(async () => expect(await paid()).toMatchObject({ amount_cents: -1000, visit_id: 'visit' }));
});
