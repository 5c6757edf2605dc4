// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { goOffline } from '../../../../test/offline';
import { openUpload } from '../testing';
import { useOpenDraft, WorkbenchContext } from '../workbench';
import { StockPlace, useStockPlace } from './StockPlace';

withOpenTill();

/**
 * The hook needs the workbench context, so it is called in a component below the provider.
 */
const Place = () => <StockPlace {...useStockPlace(useOpenDraft().state.rows)} />;

it('without a network the quantities can go to the floor, so that the list can be prepared to its end', async () => {
  const { draft, workbench } = await openUpload('offline', { wizardMode: true });
  // Comes after the upload is opened and before the first drawing, so it is the reading of places
  // that fails.
  goOffline();
  renderOnDevice(
    <WorkbenchContext value={workbench}>
      <Place />
    </WorkbenchContext>,
  );
  await screen.findByText(/couldn’t be read/);
  fireEvent.click(screen.getByRole('button', { name: 'Floor' }));
  // The outlet is kept with the place, because a choice counts only for the outlet it was made at.
  expect(draft.latest().wizard.decisions).toMatchObject({ stockPlace: 'floor', stockOutlet: TINY.storeId });
});
