// @vitest-environment jsdom
import { fireEvent, screen, within } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { keepIntakeDraft } from '@/services/catalog/intake/kept-draft';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { useOpenDraft, WorkbenchContext } from '../workbench';
import { intakeCsvSelectionFromFile } from '../workbench/adding';
import { createIntakeWorkbench } from '../workbench/workbench';
import { OpenUnits } from './UnitQuestions';

withOpenTill();
const { merchantId, storeId, catalogId } = TINY;

const Prices = () => <OpenUnits rows={useOpenDraft().state.rows} units={['priceUnit']} />;

it('a slip can still be mended when the answer has brought another question', async () => {
  const draft = keepIntakeDraft('slip');
  await vi.waitUntil(() => draft.view().loaded);
  const rights = { canAdjustStock: true, canReadMedia: true, canUploadMedia: true, canManageBusinessProfile: true };
  const given = { storeId, storeName: null, rights };
  const workbench = createIntakeWorkbench({ merchantId, catalogId, wizardMode: false }, draft, given);
  const list = 'Item,Pack Size,Price\nTonic,24 pcs,20\nWhisky,12 pcs,300';
  workbench.setPending(intakeCsvSelectionFromFile(list, undefined, false));
  await workbench.importCsv();
  renderOnDevice(
    <WorkbenchContext value={workbench}>
      <Prices />
    </WorkbenchContext>,
  );
  for (const answer of [/^One item/, /^A whole pack/])
    fireEvent.click(within(screen.getByRole('radiogroup', { name: /^Tonic/ })).getByRole('radio', { name: answer }));
  expect(draft.latest().rows.map(({ packaging }) => packaging?.priceUnitKey)).toEqual(['level-0', 'level-0']);
});
