// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { loadCustomerPage } from '@/services/customers/page';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../../server/testing';
import { EditCustomerSheet } from './EditCustomerSheet';

const { storeId, merchantId, customerId, cashier } = TINY;
const server = withOpenTill();

it('names a customer’s department also once it was deleted', async () => {
  const { store } = server();
  const [clinic, ward, office] = ['clinic', 'ward', 'office'];
  store.change({}, (write) => {
    write.put('institutions', {
      id: clinic,
      store_id: storeId,
      merchant_id: merchantId,
      name: 'Hope Clinic',
      slug: clinic,
    });
    write.put('departments', { id: ward, store_id: storeId, institution_id: clinic, name: 'Ward 2' });
    write.put('departments', { id: office, store_id: storeId, institution_id: clinic, name: 'Office' });
    write.put('customers', { id: customerId, employer_institution_id: clinic, department_id: ward });
  });
  await runSyncCycle('manual');
  store.change({}, (write) => write.put('departments', { id: ward, deleted_at: new Date().toISOString() }));
  await runSyncCycle('manual');
  const page = await loadCustomerPage(storeId, customerId, cashier.id);
  if (typeof page === 'string') throw new Error(page);
  renderOnDevice(<EditCustomerSheet page={page} storeId={storeId} mayManageCredit={false} onClose={() => {}} />);
  expect(await screen.findByRole('button', { name: 'Department: Ward 2' })).toBeTruthy();
});
