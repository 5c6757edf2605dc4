// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { openUpload } from '../testing';
import { WorkbenchContext } from '../workbench';
import { CameraDialog } from './CameraDialog';

withOpenTill();
const { merchantId, storeId } = TINY;

it('the next photo is another product’s, once the last one was typed and its photo removed', async () => {
  const { draft, workbench } = await openUpload('typed');
  const { capture } = workbench;
  capture.run({ merchantId, storeId, canUploadMedia: true, canReadMedia: true })();
  // Resolves to the id of the row that took the photo, which the test uses to tell products apart.
  const photograph = () => capture.savePhoto('data:image/jpeg;base64,/9j/4AAQSkZJRg==', undefined, true);

  const soap = await photograph();
  workbench.editRow(soap, { name: 'Soap', price: '7.5' });
  // The row keeps its name and price but has no photo left, which is the state the dialog looks
  // for when it mounts.
  await capture.removePhoto(soap, draft.latest().rows[0]?.capture?.photos[0]?.id ?? '');
  renderOnDevice(
    <WorkbenchContext value={workbench}>
      <CameraDialog />
    </WorkbenchContext>,
  );
  // The count is zero because the typed row no longer has a photo; waiting for the text also makes
  // sure the dialog is on screen.
  await screen.findByText('0 products photographed.');
  // A new id shows that mounting the dialog finished the typed product.
  expect(await photograph()).not.toBe(soap);
});
