// @vitest-environment jsdom
import { screen, within } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { keepIntakeDraft } from '@/services/catalog/intake/kept-draft';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { useWorkbenchState, WorkbenchContext } from '../workbench';
import { intakeCsvSelectionFromFile } from '../workbench/adding';
import { createIntakeWorkbench } from '../workbench/workbench';
import { ColumnMapper } from './ColumnMapper';

withOpenTill();
const { merchantId, storeId, catalogId } = TINY;

const Waiting = () => {
  const selection = useWorkbenchState(({ pending }) => pending);
  return selection && <ColumnMapper selection={selection} />;
};

it('shows only what is added as the till will sell it', async () => {
  const draft = keepIntakeDraft('known-products');
  await vi.waitUntil(() => draft.view().loaded);
  const rights = { canAdjustStock: true, canReadMedia: true, canUploadMedia: true, canManageBusinessProfile: true };
  const given = { storeId, storeName: null, rights };
  const workbench = createIntakeWorkbench({ merchantId, catalogId, wizardMode: false }, draft, given);
  const upload = (list: string) => workbench.setPending(intakeCsvSelectionFromFile(list, undefined, false));
  upload('Item,Price\nMalta,9');
  await workbench.importCsv();
  draft.rememberImported(draft.latest().rows.map((row) => ({ ...row, publishedProductId: 'malta' })));
  draft.setRows(() => []);
  upload('Item,Price\nMalta,9.50\nSprite,7');
  renderOnDevice(
    <WorkbenchContext value={workbench}>
      <Waiting />
    </WorkbenchContext>,
  );
  const samples = await screen.findByRole('region', { name: 'On your till' });
  expect(within(samples).getByText('Sprite')).toBeTruthy();
  expect(within(samples).queryByText('Malta')).toBeNull();
});
