// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { withLocalDb } from '@/db';
import { readTableReloadsOwed } from '@/db/marks/table-reload-owed';
import { secureStorage } from '@/lib/access/secure-storage';
import { authService } from '@/services/access/auth';
import { readOutletCatalog } from '@/services/catalog/product-service/identifiers';
import { withSignedInCashier } from '@/services/session/testing';
import { storeService } from '@/services/sync/store';
import { TINY } from '../../../server/testing';
import { renderOnDevice } from '../testing';
import { StoreCatalogSetupPrompt } from './StoreCatalogSetupPrompt';

const server = withSignedInCashier();
const { merchantId, storeId, owner } = TINY;

it('gives an outlet a new catalog, and makes only one when the first try fails halfway', async () => {
  server().store.change({}, (write) => write.put('stores', { id: storeId, catalog_id: null }));
  await secureStorage.clear();
  await authService.login({ phone: owner.phone, passcode: owner.passcode });
  await storeService.downloadAndBootstrapStore(storeId);
  expect((await readOutletCatalog(storeId))?.catalog_id).toBeNull();
  const onAssigned = vi.fn();
  renderOnDevice(
    <StoreCatalogSetupPrompt storeId={storeId} merchantId={merchantId} canAssign onAssigned={onAssigned} />,
  );
  fireEvent.click(screen.getByRole('button', { name: 'Create catalog' }));
  fireEvent.change(screen.getByLabelText('Catalog name *'), { target: { value: 'Kiosk goods' } });
  // A button that was disabled is drawn a moment before it takes a press.
  const save = () =>
    waitFor(() => {
      fireEvent.click(screen.getByRole('button', { name: 'Save catalog' }));
      expect(screen.getByRole('button', { name: 'Saving…' })).toBeTruthy();
    });
  server().faults.next(/\/assets$/, { kind: 'status', status: 409, body: { error: 'Busy' } });
  await save();
  await waitFor(() => expect(screen.getByRole('button', { name: 'Save catalog' })).toBeTruthy());
  expect(onAssigned).not.toHaveBeenCalled();
  await save();
  await waitFor(() => expect(onAssigned).toHaveBeenCalledOnce());
  const made = server()
    .store.all('catalogs')
    .filter(({ name }) => name === 'Kiosk goods');
  expect(made).toHaveLength(1);
  expect((await readOutletCatalog(storeId))?.catalog_id).toBe(made[0]?.id);
  const owed = await withLocalDb((db) => readTableReloadsOwed(db, storeId));
  expect(owed).toMatchObject([{ table: 'store_products' }]);
});
