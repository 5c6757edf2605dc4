// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { keepIntakeDraft } from '@/services/catalog/intake/kept-draft';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { goOffline } from '../../../../test/offline';
import { useOpenDraft, WorkbenchContext } from '../workbench';
import { createIntakeWorkbench } from '../workbench/workbench';
import { StockPlace, useStockPlace } from './StockPlace';

withOpenTill();
const { merchantId, storeId, catalogId } = TINY;

const Place = () => <StockPlace {...useStockPlace(useOpenDraft().state.rows)} />;

it('without a network the quantities can go to the floor, so that the list can be prepared to its end', async () => {
  const draft = keepIntakeDraft('offline');
  await vi.waitUntil(() => draft.view().loaded);
  const rights = { canAdjustStock: true, canReadMedia: true, canUploadMedia: true, canManageBusinessProfile: true };
  const given = { storeId, storeName: null, rights };
  const workbench = createIntakeWorkbench({ merchantId, catalogId, wizardMode: true }, draft, given);
  goOffline();
  renderOnDevice(
    <WorkbenchContext value={workbench}>
      <Place />
    </WorkbenchContext>,
  );
  await screen.findByText(/couldn’t be read/);
  fireEvent.click(screen.getByRole('button', { name: 'Floor' }));
  expect(draft.latest().wizard.decisions).toMatchObject({ stockPlace: 'floor', stockOutlet: storeId });
});
