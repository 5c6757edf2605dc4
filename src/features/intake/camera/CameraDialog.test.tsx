// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { keepIntakeDraft } from '@/services/catalog/intake/kept-draft';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { WorkbenchContext } from '../workbench';
import { createIntakeWorkbench } from '../workbench/workbench';
import { CameraDialog } from './CameraDialog';

withOpenTill();
const { merchantId, storeId, catalogId } = TINY;

it('the next photo is another product’s, once the last one was typed and its photo removed', async () => {
  const draft = keepIntakeDraft('typed');
  await vi.waitUntil(() => draft.view().loaded);
  const rights = { canAdjustStock: true, canReadMedia: true, canUploadMedia: true, canManageBusinessProfile: true };
  const given = { storeId, storeName: null, rights };
  const workbench = createIntakeWorkbench({ merchantId, catalogId, wizardMode: false }, draft, given);
  const { capture } = workbench;
  capture.run({ merchantId, storeId, canUploadMedia: true, canReadMedia: true })();
  const photograph = () => capture.savePhoto('data:image/jpeg;base64,/9j/4AAQSkZJRg==', undefined, true);

  const soap = await photograph();
  workbench.editRow(soap, { name: 'Soap', price: '7.5' });
  await capture.removePhoto(soap, draft.latest().rows[0]?.capture?.photos[0]?.id ?? '');
  renderOnDevice(
    <WorkbenchContext value={workbench}>
      <CameraDialog />
    </WorkbenchContext>,
  );
  await screen.findByText('0 products photographed.');
  expect(await photograph()).not.toBe(soap);
});
