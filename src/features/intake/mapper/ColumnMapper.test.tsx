// @vitest-environment jsdom
import { screen, within } from '@testing-library/react';
import { expect, it } from 'vitest';
import { press, renderOnDevice } from '@/components/testing';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../../server/testing';
import { openUpload } from '../testing';
import { useWorkbenchState, WorkbenchContext } from '../workbench';
import { intakeCsvSelectionFromFile } from '../workbench/adding';
import type { IntakeWorkbench } from '../workbench/workbench';
import { ColumnMapper } from './ColumnMapper';

const server = withOpenTill();
const { storeId } = TINY;

/**
 * Follows the list that waits in the workbench, so the mapper redraws with each change a test
 * makes there and goes away when nothing waits.
 */
const Waiting = () => {
  const selection = useWorkbenchState(({ pending }) => pending);
  return selection && <ColumnMapper selection={selection} />;
};

/**
 * `upload` makes a list wait as a chosen file would, without adding it.
 */
async function openDraft(name: string) {
  const { draft, workbench } = await openUpload(name);
  const upload = (list: string) => workbench.setPending(intakeCsvSelectionFromFile(list, undefined, false));
  return { draft, workbench, upload };
}

/**
 * Looks only within the samples of the till, so a product name elsewhere on the screen doesn't
 * count.
 */
async function samplesOf(workbench: IntakeWorkbench) {
  renderOnDevice(
    <WorkbenchContext value={workbench}>
      <Waiting />
    </WorkbenchContext>,
  );
  return within(await screen.findByRole('region', { name: 'On your till' }));
}

it('shows only what is added as the till will sell it', async () => {
  const { draft, workbench, upload } = await openDraft('known-products');
  upload('Item,Price\nMalta,9');
  await workbench.importCsv();
  // Marks the first list's rows as imported and published, with a product id to be known by.
  draft.rememberImported(draft.latest().rows.map((row) => ({ ...row, publishedProductId: 'malta' })));
  // With the draft emptied, Malta can be recognised only by what was imported before. Its new
  // price of 9.50 doesn't make it a sample either.
  draft.setRows(() => []);
  upload('Item,Price\nMalta,9.50\nSprite,7');
  const samples = await samplesOf(workbench);
  expect(samples.getByText('Sprite')).toBeTruthy();
  expect(samples.queryByText('Malta')).toBeNull();
});

it('says which goods come in with tax, for as long as the outlet collects taxes', async () => {
  const collect = async (taxes_enabled: boolean) => {
    // The setting is changed on the server, and the till learns of it with the sync at the end.
    const { store } = server();
    const settings = store.all('store_settings').find((row) => row.store_id === storeId);
    const tax_configuration = { taxes_enabled, tax_included: taxes_enabled, components: [] };
    store.change({}, (write) =>
      write.put('store_settings', { ...settings, id: settings?.id ?? storeId, tax_configuration }),
    );
    await runSyncCycle('manual');
  };
  // Taxes are on before the list is read. Soap, with nothing under VAT, comes in with tax, and
  // Amoxicillin, marked exempt, without.
  await collect(true);
  const { workbench, upload } = await openDraft('taxed');
  upload('Item,Price,VAT\nSoap,8,\nAmoxicillin,131,Exempt');
  const samples = await samplesOf(workbench);
  await samples.findByText('none in stock · with tax');
  expect(samples.getByText('none in stock · no tax')).toBeTruthy();
  // The list stays as it is. The samples have to follow the setting alone.
  await collect(false);
  await samples.findByText('none in stock');
});

it('a list that waits is read by how the business sells, also where that comes to be known later', async () => {
  const { draft, workbench } = await openDraft('late profile');
  workbench.readPaste('Item,Price per box\nGloves 100 pcs,50');
  const samples = await samplesOf(workbench);
  await samples.findByText('₵50.00, for which unit?');
  // Nobody answers the question about the unit here: the profile arrives late, and the waiting
  // list is read again with it.
  workbench.store.setState({ businessProfile: 'single' });
  await samples.findByText('Box ₵50.00');
  await press(/^Add 1 new/);
  // The unit from the heading has to reach the draft's row too, not just the sample.
  await expect.poll(() => draft.latest().rows).toMatchObject([{ packaging: { singleUnit: 'Box' } }]);
});
